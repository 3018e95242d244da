import type { StoredItem } from "../../loading/storedItem";
import { ITEM_KIND_NAMES, ITEM_KINDS } from "../itemKinds";
import type { SceneLibrary } from "../sceneLibrary";

/** The ids of all nodes that aren't removed. An item that is in use counts even when its collection has lost it. */
export function collectActiveNodeIds(library: SceneLibrary): Set<string> {
  const items = ITEM_KIND_NAMES.flatMap((kind): readonly StoredItem[] => {
    const { getCollection, getUsed } = ITEM_KINDS[kind];
    // A data set stays out while it has no table yet.
    return kind === "DataSet" ? getUsed(library) : [...getCollection(library).getAll(), ...getUsed(library)];
  });
  const nodes = [...library.getAllRecursive(), ...library.uiLibrary.getAllRecursive(), ...items];
  const { hdrOptions } = library.rendererSettings.background;
  return new Set([...nodes, hdrOptions].map(({ databaseId }) => databaseId).filter(Boolean));
}

export function isLiveResolvableNodeId(library: SceneLibrary, id: string): boolean {
  if (!id) return false;
  if (library.getById(id)) return true;
  // The saver asks this of every node, and the last kinds look up by index.
  const itemKind = ITEM_KIND_NAMES.findLast((kind) => ITEM_KINDS[kind].getCollection(library).getById(id));
  const environmentId = library.rendererSettings.background.hdrOptions.databaseId;
  return itemKind !== undefined || library.uiLibrary.getById(id) !== null || id === environmentId;
}

/** Keeps the persisted ids that are still active, in their order, and appends the saved ones. */
export function reconcilePersistedNodeIds(
  library: SceneLibrary,
  savedIds: Iterable<string>,
  activeIds: ReadonlySet<string>,
): void {
  const saved = [...savedIds];
  library.forgetPersistedNodeIds([...library.getPersistedNodeIds()].filter((id) => !activeIds.has(id)));
  library.markNodesPersisted(saved);
}
