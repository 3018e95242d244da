export type Json = Readonly<Record<string, unknown>>;

/** An object that is neither null nor a list. */
export function isRecord(value: unknown): value is Json {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export function isNonEmptyText(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}

/**
 * The first of the candidates that is a list naming any id. References are positions in this list, so what is
 * no text keeps its place as an empty one.
 */
export function nodeIdList(...candidates: readonly unknown[]): string[] {
  const lists: unknown[][] = candidates.filter(Array.isArray);
  const list = lists.find((ids) => ids.some(isNonEmptyText)) ?? lists[0] ?? [];
  return list.map((id) => (typeof id === "string" ? id : ""));
}

export type DependencyField = "nodeDependencies" | "referenceDependencies";

/** A node's dependencies: its own list or, when that names nothing, the one in its data. */
export function nodeGraphIds(node: Json, field: DependencyField): string[] {
  return nodeIdList(node[field], isRecord(node.data) ? node.data[field] : undefined);
}
