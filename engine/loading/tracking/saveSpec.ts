type Question = (id: string) => boolean;
type Hook = (id: string) => void;

/** Decides, by database id, which nodes and binaries a save writes. */
export interface SaveSpec {
  /** Also asked for user-interface elements. */
  readonly shouldSaveModelNode: Question;
  readonly shouldSaveAnimationNode: Question;
  readonly shouldSaveTransformationStateNode: Question;
  readonly shouldSaveInteractionNode: Question;
  readonly shouldSaveInteractionGroupNode: Question;
  readonly shouldSavePluginSelectionNode: Question;
  readonly shouldSaveSoundNode: Question;
  readonly shouldSaveQeltEventNode: Question;
  readonly shouldSaveVariableNode: Question;
  readonly shouldSaveGeometryUV1DataNode: Question;
  readonly isNodeGeometryDirty: Question;
  readonly onNodeGeometrySaved: Hook;
  readonly isNodeUserInterfaceDirty: Question;
  readonly onNodeUserInterfaceSaved: Hook;
  readonly shouldSaveMaterialNode: Question;
  readonly shouldSaveDataSetNode: Question;
  readonly shouldSaveTextureNode: Question;
  readonly isTextureBinaryDirty: Question;
  readonly onTextureBinarySaved: Hook;
  /** Whether textures are written at their set resolution instead of their source's. */
  readonly saveResizedTextures: boolean;
}

function createSaveSpec(question: Question): SaveSpec {
  const ignore = () => {};
  return {
    shouldSaveModelNode: question,
    shouldSaveAnimationNode: question,
    shouldSaveTransformationStateNode: question,
    shouldSaveInteractionNode: question,
    shouldSaveInteractionGroupNode: question,
    shouldSavePluginSelectionNode: question,
    shouldSaveSoundNode: question,
    shouldSaveQeltEventNode: question,
    shouldSaveVariableNode: question,
    shouldSaveGeometryUV1DataNode: question,
    isNodeGeometryDirty: question,
    onNodeGeometrySaved: ignore,
    isNodeUserInterfaceDirty: question,
    onNodeUserInterfaceSaved: ignore,
    shouldSaveMaterialNode: question,
    shouldSaveDataSetNode: question,
    shouldSaveTextureNode: question,
    isTextureBinaryDirty: question,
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
