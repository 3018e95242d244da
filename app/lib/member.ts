import { isRecord } from "../../shared/qelt3/ids";

/** The value at a property path; undefined if any step is missing. */
export function member(value: unknown, ...path: string[]): unknown {
  return path.reduce((owner, name) => (isRecord(owner) ? owner[name] : undefined), value);
}
