import { ITEM_KIND_NAMES, type ItemKind } from "../../library/itemKinds";

type IdPredicate = (id: string) => boolean;
type Hook = (id: string) => void;
/** One question for each kind, such as `shouldSaveAnimationNode`. */
type ItemQuestions = { readonly [Kind in ItemKind as `shouldSave${Kind}Node`]: IdPredicate };

/** Decides, by database id, which nodes and binaries a save writes. */
export interface SaveSpec extends ItemQuestions {
  /** Also used for user-interface elements. */
  readonly shouldSaveModelNode: IdPredicate;
  readonly isNodeGeometryDirty: IdPredicate;
  readonly onNodeGeometrySaved: Hook;
  readonly isNodeUserInterfaceDirty: IdPredicate;
  readonly onNodeUserInterfaceSaved: Hook;
  readonly isTextureBinaryDirty: IdPredicate;
  readonly onTextureBinarySaved: Hook;
  /** Whether textures are written at their set resolution instead of their source's. */
  readonly saveResizedTextures: boolean;
}

function createSaveSpec(predicate: IdPredicate): SaveSpec {
  const ignore = () => {};
  const questions = ITEM_KIND_NAMES.map((kind) => [`shouldSave${kind}Node`, predicate]);
  return {
    ...(Object.fromEntries(questions) as ItemQuestions),
    shouldSaveModelNode: predicate,
    isNodeGeometryDirty: predicate,
    onNodeGeometrySaved: ignore,
    isNodeUserInterfaceDirty: predicate,
    onNodeUserInterfaceSaved: ignore,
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
