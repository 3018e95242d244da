import { isRecord } from "../../shared/qelt3/ids";

/** What stands at a path of members, or undefined where it ends early. */
export function member(value: unknown, ...path: string[]): unknown {
  return path.reduce((owner, name) => (isRecord(owner) ? owner[name] : undefined), value);
}
