import type { SceneLibrary } from "../sceneLibrary";

/** The ids of all nodes that a save keeps. An entry that is in use counts even when its library has lost it. */
export function collectActiveNodeIds(library: SceneLibrary): Set<string> {
  const nodes: readonly (readonly { getDatabaseId(): string }[])[] = [
    library.getAllRecursive(),
    library.uiLibrary.getAllRecursive(),
    library.animations.getAll(),
    library.interactions.getAllGroups(),
    library.interactions.getAll(),
    library.pluginSelections.getAll(),
    library.transformationStates.getAll(),
    library.getAllUsedTransformationStates(),
    library.materials.getAll(),
    library.getAllUsedMaterials(),
    library.textures.getAll(),
    library.getAllUsedTextures(),
    library.uv1Library.getAll(),
    library.getAllUsedGeometryUV1Data(),
    library.soundLibrary.getAll(),
    library.getAllUsedSounds(),
    library.qeltEventLibrary.getAll(),
    library.getAllUsedAPIEvents(),
    library.variableLibrary.getAll(),
    library.getAllUsedDataSets(),
    [library.rendererSettings.background.hdrOptions],
  ];
  return new Set(
    nodes
      .flat()
      .map((node) => node.getDatabaseId())
      .filter(Boolean),
  );
}

export function isLiveResolvableNodeId(library: SceneLibrary, id: string): boolean {
  if (!id) return false;
  // The libraries that look up by index come first: the saver asks this of every node.
  const libraries = [
    library,
    library.materials,
    library.textures,
    library.pluginSelections,
    library.soundLibrary,
    library.qeltEventLibrary,
    library.variableLibrary,
    library.dataSetLibrary,
    library.transformationStates,
    library.animations,
    library.interactions,
    library.uiLibrary,
  ];
  return (
    libraries.some((candidate) => candidate.getById(id)) ||
    !!library.interactions.getGroup(id) ||
    library.uv1Library.hasDatabaseId(id) ||
    id === library.rendererSettings.background.hdrOptions.getDatabaseId()
  );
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
