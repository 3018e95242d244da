type IdPredicate = (id: string) => boolean;
type Hook = (id: string) => void;

/** Decides, by database id, which nodes and binaries a save writes. */
export interface SaveSpec {
  /** Also used for user-interface elements. */
  readonly shouldSaveModelNode: IdPredicate;
  readonly shouldSaveAnimationNode: IdPredicate;
  readonly shouldSaveTransformationStateNode: IdPredicate;
  readonly shouldSaveInteractionNode: IdPredicate;
  readonly shouldSaveInteractionGroupNode: IdPredicate;
  readonly shouldSavePluginSelectionNode: IdPredicate;
  readonly shouldSaveSoundNode: IdPredicate;
  readonly shouldSaveQeltEventNode: IdPredicate;
  readonly shouldSaveVariableNode: IdPredicate;
  readonly shouldSaveGeometryUV1DataNode: IdPredicate;
  readonly isNodeGeometryDirty: IdPredicate;
  readonly onNodeGeometrySaved: Hook;
  readonly isNodeUserInterfaceDirty: IdPredicate;
  readonly onNodeUserInterfaceSaved: Hook;
  readonly shouldSaveMaterialNode: IdPredicate;
  readonly shouldSaveDataSetNode: IdPredicate;
  readonly shouldSaveTextureNode: IdPredicate;
  readonly isTextureBinaryDirty: IdPredicate;
  readonly onTextureBinarySaved: Hook;
  /** Whether textures are written at their set resolution instead of their source's. */
  readonly saveResizedTextures: boolean;
}

function createSaveSpec(predicate: IdPredicate): SaveSpec {
  const ignore = () => {};
  return {
    shouldSaveModelNode: predicate,
    shouldSaveAnimationNode: predicate,
    shouldSaveTransformationStateNode: predicate,
    shouldSaveInteractionNode: predicate,
    shouldSaveInteractionGroupNode: predicate,
    shouldSavePluginSelectionNode: predicate,
    shouldSaveSoundNode: predicate,
    shouldSaveQeltEventNode: predicate,
    shouldSaveVariableNode: predicate,
    shouldSaveGeometryUV1DataNode: predicate,
    isNodeGeometryDirty: predicate,
    onNodeGeometrySaved: ignore,
    isNodeUserInterfaceDirty: predicate,
    onNodeUserInterfaceSaved: ignore,
    shouldSaveMaterialNode: predicate,
    shouldSaveDataSetNode: predicate,
    shouldSaveTextureNode: predicate,
    isTextureBinaryDirty: predicate,
    onTextureBinarySaved: ignore,
    saveResizedTextures: false,
  };
}

/** Saves everything. */
export const EmptySaveAllSpec = createSaveSpec(() => true);

/** Saves exactly these nodes, with their binaries. */
export function saveSpecFromIdSet(ids: ReadonlySet<string>): SaveSpec {
  return createSaveSpec((id) => ids.has(id));
}
