/*
 * Reads from a scene the state of what its interactions can change, and gives it as plain records.
 * It goes through the aims, each an action with its target, and lets the type of the action decide
 * what is written about the target. What no action aims at is therefore not recorded. Uploaded
 * images are told from authored ones by comparison with the base state, and interface elements are
 * handled apart because their records also name the object beside which they are placed.
 */
import {
  InteractionMaterialSwitcherActionType,
  InteractionObjectNodeActionType,
  InteractionObjectSwitcherActionType,
  isOneOf,
} from "../../interactions/model/interactionTypes";
import { getObjects, isObjectOrSelection, type ObjectOrSelection } from "../../interactions/objectLists";
import { MaterialPBR } from "../../materials/materialPbr";
import { STATE_CONFIGS } from "../../materials/materialPbrStates";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { UserInterface } from "../../ui/model/userInterface";
import type { SceneLibrary } from "../sceneLibrary";
import { type Aim, getAims, getLookAts, getTransformationState, toLookAtRecord } from "./actionTargets";
import { toVariantRecord } from "./configuratorState";
import {
  type ProjectState,
  type UploadedImageRecord,
  type VisibilityRecord,
  withoutRecords,
  withoutRepeats,
} from "./stateRecords";

/** The scene object at which each floating element is placed. */
export type Placements = ReadonlyMap<UserInterface, Plugin | null>;

/**
 * Without a scope everything is in it. A selection used as the target matches only itself. A
 * selection used as the scope reaches down through all levels, while an object used as the scope
 * covers itself and its direct children.
 */
function isInScope(target: ObjectOrSelection, scope: ObjectOrSelection | null): boolean {
  if (!scope || target === scope) return true;
  if (!(target instanceof Plugin)) return false;
  return scope instanceof PluginSelection
    ? scope.containsRecursively(target)
    : scope.canHaveChildren() && target.parent === scope;
}

/** The current state of all that the scene's interactions can change. */
export function getSceneState(
  library: SceneLibrary,
  scope: ObjectOrSelection | null,
  visibleOnly: boolean,
): ProjectState[] {
  const records: ProjectState[][] = [];
  for (const aim of getAims(library)) {
    const { action, target } = aim;
    // This comes before the checks below, so records of images are written whatever the scope and
    // visibleOnly say.
    if (action.type === "UPLOAD_IMAGE" && target instanceof MaterialPBR) records.push(describeUpload(target));
    if (!isObjectOrSelection(target) || !isInScope(target, scope)) continue;
    // Only single objects are tested for visibility. A selection is described even when some of
    // its objects are in hidden variants.
    if (!(visibleOnly && target instanceof Plugin) || library.isLoEffectivelyVisibleInObjectswitcher(target))
      records.push(describeTarget(library, aim, target));
  }
  // Several interactions may aim at one target, for example one to show it and one to hide it, and
  // each yields the same record.
  return withoutRepeats(records.flat());
}

function describeUpload(material: MaterialPBR): UploadedImageRecord[] {
  const slots = Object.entries({
    color_texture: material.colorConfig,
    opacity_texture: material.opacityConfig,
    emission_texture: material.emissionConfig,
  });
  // Only slots that hold a texture are named, and an authored texture counts like an uploaded one.
  // A material with just a color texture "logo" gives { material: "Print", color_texture: "logo"
  // }, and one without textures gives no record.
  const names = slots.flatMap(([key, { texture }]) => (texture ? [[key, texture.getName()]] : []));
  return names.length > 0 ? [{ material: material.getName(), ...Object.fromEntries(names) }] : [];
}

/** The uploaded images that are shown, each with the authored texture that it hides. */
export function getUploads(library: SceneLibrary) {
  // A material at which two upload actions aim appears twice, so callers can't take the entries to
  // be distinct.
  return [...getAims(library)].flatMap(({ action, target: material }) => {
    if (action.type !== "UPLOAD_IMAGE" || !(material instanceof MaterialPBR)) return [];
    return [...STATE_CONFIGS].flatMap(([field, name]) => {
      const { texture } = material[name];
      // The base state holds the id of the authored texture. A slot that still shows this texture,
      // or none at all, isn't an upload.
      const authoredId = library.getBaseValue(material, field) as string | null;
      if (!texture || texture.getDatabaseId() === authoredId) return [];
      return [{ material, texture, authored: library.textures.getById(authoredId ?? "") }];
    });
  });
}

/**
 * The materials whose uploaded images are shown exactly as the records list them. Records hold names only, so the name
 * of the authored texture always stands for that texture.
 */
export function findListedUploads(library: SceneLibrary, records: readonly ProjectState[]): MaterialPBR[] {
  // If an upload has the same name as the authored texture, a record can't tell them apart, and
  // the material is left out. The others stay only if their whole record is among the given ones.
  return getUploads(library)
    .filter(({ texture, authored }) => texture.getName() !== authored?.getName())
    .map(({ material }) => material)
    .filter((material) => withoutRecords(describeUpload(material), records).length === 0);
}

/**
 * An action type that none of the branches knows gives an empty list, so such actions leave no
 * trace in the state.
 */
function describeTarget(library: SceneLibrary, aim: Aim, target: ObjectOrSelection): ProjectState[] {
  const { type } = aim.action;
  // A switcher action can aim at something that isn't a switcher, and there is no variant to
  // record then.
  if (isOneOf(InteractionObjectSwitcherActionType, type))
    return target instanceof ObjectSwitcher ? [toVariantRecord(target)] : [];
  if (isOneOf(InteractionMaterialSwitcherActionType, type)) return library.getMaterialState(target);

  const objects = getObjects(target);
  if (isOneOf(InteractionObjectNodeActionType, type)) {
    return objects.map((object) => ({
      name: object.getName(),
      visible: object.isVisible(),
      object_instanceId: object.instanceId,
    }));
  }
  if (type === "LOOK_AT") {
    // One action can offer several targets to look at. Only those that an object is following now
    // are recorded, so an object that follows none has no record.
    const lookAts = getLookAts(library, aim);
    return objects.flatMap((object) =>
      lookAts
        .filter((lookAt) => library.lookAtController.isObjectInState(object, lookAt.target))
        .map((lookAt) => toLookAtRecord(object, lookAt)),
    );
  }
  // For other action types state is false, so the next line covers both a wrong type and an action
  // without a state. Only objects that are in the state now are recorded; a missing record means
  // that the object isn't in it.
  const state = type === "TRANSFORMATION_STATE" && getTransformationState(aim.action);
  if (!state) return [];
  return objects
    .filter((object) => library.transformationStates.isObjectInState(object, state))
    .map((object) => ({
      object: object.getName(),
      object_instanceId: object.instanceId,
      transformation: state.getName(),
      transformation_instanceId: state.instanceId,
    }));
}

/** The elements that enabled interactions show or hide. Those with the same name are distinguished by order. */
export function getFUIVisibilityState(library: SceneLibrary, placements: Placements): VisibilityRecord[] {
  // The map is keyed by the element and not by its name, so two panels called "Panel" keep
  // separate records, in the order in which the aims first reach them.
  const records = new Map<UserInterface, VisibilityRecord>();
  for (const { interaction, action, target } of getAims(library)) {
    // A disabled interaction doesn't count here, but another enabled one that aims at the same
    // element still brings it in.
    if (!(target instanceof UserInterface) || interaction.isDisabled()) continue;
    if (!isOneOf(InteractionObjectNodeActionType, action.type) || records.has(target)) continue;
    // An element without an anchor gets an empty relativeTo and no relative_to_instanceId key at
    // all.
    const anchor = placements.get(target);
    records.set(target, {
      name: target.getName(),
      object_instanceId: target.instanceId,
      visible: target.isVisible(),
      relativeTo: anchor?.getName() ?? "",
      ...(anchor && { relative_to_instanceId: anchor.instanceId }),
    });
  }
  return [...records.values()];
}
