export type Json = Readonly<Record<string, unknown>>;

/** An object that is neither null nor an array. */
export function isRecord(value: unknown): value is Json {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export function isNonEmptyString(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}

/**
 * The first candidate that is an array with any id in it. References are indices into it, so non-strings become
 * empty strings and keep their position.
 */
export function nodeIdList(...candidates: readonly unknown[]): string[] {
  const lists: unknown[][] = candidates.filter(Array.isArray);
  const list = lists.find((ids) => ids.some(isNonEmptyString)) ?? lists[0] ?? [];
  return list.map((id) => (typeof id === "string" ? id : ""));
}

export type DependencyField = "nodeDependencies" | "referenceDependencies";

/** A node's dependencies: its own array or, if that has no ids, the one in its data. */
export function nodeGraphIds(node: Json, field: DependencyField): string[] {
  return nodeIdList(node[field], isRecord(node.data) ? node.data[field] : undefined);
}
