import type { Cloud } from "../core/platform/cloud";

/** The base of the API facades, which pass their environment to every operation. */
export class ClientApi {
  constructor(readonly cloud?: Cloud) {}
}
