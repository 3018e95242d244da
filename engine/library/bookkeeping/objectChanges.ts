/*
 * Carries out what a change to one object entails elsewhere in the scene, inside the follow-up
 * that `runFollowUp` opens. A baked transformation adjusts the other objects that share the
 * geometry, a material change goes to the material sweeper, and a settings change matters only for
 * an object that is turned off. Other change types have no follow-up.
 */
import { Quaternion, Vector3 } from "../../core/math";
import { type Recorder, runEdit, runFollowUp } from "../../core/undoRedo";
import type { Plugin, PluginChange } from "../../scene/plugin/plugin";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import type { BakedTransformation } from "../../scene/plugin/pluginPivot";
import { recordTransform, restoreTransform } from "../../scene/plugin/pluginTransform";
import type { SceneLibrary } from "../sceneLibrary";

const UNIT_SCALE = new Vector3(1, 1, 1);
const NO_ROTATION = new Quaternion();

export function onLibraryObjectChange(library: SceneLibrary, change: PluginChange, undoredo: Recorder): void {
  runFollowUp(undoredo, (recorder) => followUp(library, change, recorder));
}

function followUp(
  library: SceneLibrary,
  { self: object, type, data }: PluginChange,
  undoredo: Recorder,
): void {
  if (type === PluginChangeType.BAKE_TRANSFORMATION) {
    for (const linked of library.getLinkedGeometryObjects(object)) {
      if (linked !== object) followMovedPivot(linked, data as BakedTransformation, undoredo);
    }
  } else if (type === PluginChangeType.MATERIAL) {
    library.materialSweeper.onMaterialChange(object, undoredo);
  } else if (type === PluginChangeType.SETTINGS && object.canBeTurnedOff() && !object.isTurnedOn()) {
    library.toggleObjectsTurnedOn([object], undoredo, true);
  }
}

/** Keeps an object in place whose geometry was moved along with the pivot of another object that shares it. */
function followMovedPivot(
  object: Plugin,
  { translation, rotation, scale }: BakedTransformation,
  undoredo: Recorder,
): void {
  if (!object.getScale().equals(UNIT_SCALE) && !NO_ROTATION.equals(rotation)) {
    console.error(
      "Baking orientation when linked object has non-uniform scaling. The results will be unexpected.",
    );
  }
  // The baked translation is in local space, so the local matrix takes it to the parent's. With
  // the object at x = 10, scale 2 and no rotation, a translation of 1 along x gives 12. The clone
  // leaves the translation unchanged for the next linked object.
  const newPosition = translation.clone().applyMatrix4(object.getLocalMatrix());
  const newOrientation = object.getQuaternion().multiply(rotation);
  const newScale = object.getScale().multiply(scale);
  const transform = recordTransform(object);
  runEdit(
    undoredo,
    () => {
      // These are absolute values worked out beforehand, so repeating the step can't apply the
      // baked transformation twice.
      object.setPosition(newPosition);
      object.setOrientation(newOrientation);
      object.setScale(newScale);
    },
    () => restoreTransform(object, transform),
  );
}
