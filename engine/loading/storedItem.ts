/** Anything of a scene that is stored as a node of its own. */
export interface StoredItem {
  readonly databaseId: string;
  readonly instanceId: string | null;
}
