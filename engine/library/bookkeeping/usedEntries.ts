/*
 * Works out what the scene actually uses, as opposed to what its collections store, by walking the
 * objects, interface elements and interactions and gathering what they refer to. The material
 * functions are the base: the used textures and UV data are derived from the used materials. Where
 * `visibleOnly` is offered, it narrows the walk to visible objects and elements. These functions
 * only read the library.
 */
import { QeltEvent } from "../../core/model/qeltEvent";
import type { Credits } from "../../core/settings/credits";
import type { Animation } from "../../interactions/animation/animation";
import { InteractionDataHelper } from "../../interactions/interactionDataHelper";
import type { Interaction } from "../../interactions/model/interaction";
import { InteractionPart } from "../../interactions/model/interactionTypes";
import { BackgroundType } from "../../materials/environment/bgOptions";
import type { MaterialInterface } from "../../materials/materialInterface";
import { MaterialPBR } from "../../materials/materialPbr";
import { BufferObject } from "../../scene/meshes/bufferObject";
import type { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import type { QeltTexture } from "../../textures/qeltTexture";
import type { UserInterface } from "../../ui/model/userInterface";
import { userInterfaceObjects } from "../../ui/model/vocabulary";
import { SwitcherSettings } from "../../ui/model/widgets/switcherSettings";
import type { GeometryUV1Data } from "../collections/geometryUV1Data";
import { getElementTextures } from "../collections/userInterfaceLibrary";
import { getClippingPlanes, isHotspot } from "../objectKinds";
import type { SceneLibrary } from "../sceneLibrary";
import { flattenTrees } from "../treeNodes";

// What the scene uses of its sub-libraries. The results hold each entry once, in order of first use.

const distinct = <T>(items: Iterable<T>): T[] => [...new Set(items)];
/**
 * TypeScript infers a type predicate from this body, which lets `filter(isSelection)` return
 * `PluginSelection[]`. Declaring the result as `boolean` would lose that.
 */
const isSelection = (value: unknown) => value instanceof PluginSelection;

function getObjects(library: SceneLibrary, visibleOnly: boolean): Plugin[] {
  return visibleOnly ? library.getVisibleObjectsRecursive() : library.getAllRecursive();
}

function getListedMaterials(objects: readonly Plugin[]): Set<MaterialInterface> {
  const materials = new Set<MaterialInterface>();
  for (const object of objects) for (const material of object.getMaterialList()) materials.add(material);
  return materials;
}

/**
 * The materials of switcher actions come from all interactions, whichever objects are passed in,
 * so a visible-only query includes them too. Objects listing a and b and a switcher offering b and
 * c give a, b, c.
 */
function getUsedMaterials({ interactions }: SceneLibrary, objects: readonly Plugin[]): MaterialInterface[] {
  const switchedTo = InteractionDataHelper.getMaterialsOfMaterialSwitcherActions(interactions.getAll());
  return distinct([...getListedMaterials(objects), ...switchedTo]);
}

/**
 * Leaves out the materials that interactions can switch to, unlike `getAllUsedMaterials`.
 */
export function getAllObjectMaterials(library: SceneLibrary, visibleOnly: boolean): MaterialInterface[] {
  return [...getListedMaterials(getObjects(library, visibleOnly))];
}

export function getAllUsedMaterials(library: SceneLibrary, visibleOnly: boolean): MaterialInterface[] {
  return getUsedMaterials(library, getObjects(library, visibleOnly));
}

/**
 * Hotspots without a texture add nothing: a, null and b give a, b.
 */
export function getHotspotTextures(objects: readonly Plugin[]): QeltTexture[] {
  return objects.filter(isHotspot).flatMap(({ settings }) => settings.textureConfig.texture ?? []);
}

/** Without the images of swatches that show as a list, so that animated ones rest. */
function getShownTextures(element: UserInterface): QeltTexture[] {
  const { settings } = element;
  return settings instanceof SwitcherSettings ? settings.getUsedTextures() : getElementTextures(element);
}

export function getAllUsedTextures(library: SceneLibrary, visibleOnly: boolean): QeltTexture[] {
  const objects = getObjects(library, visibleOnly);
  const elements = library.uiLibrary
    .getAllRecursive()
    .filter((ui) => !visibleOnly || ui.isEffectivelyVisible());
  // An image that is still set in the options counts only while the background type is `IMAGE`.
  const { background } = library.rendererSettings;
  const textures = [
    ...getUsedMaterials(library, objects).flatMap((material) => material.getTextures()),
    ...elements.flatMap(visibleOnly ? getShownTextures : getElementTextures),
    ...getHotspotTextures(objects),
    background.type === BackgroundType.IMAGE ? background.imageOptions.image : null,
    library.getGroundPlaneOpacityTexture(),
    library.getGroundPlaneLightmapTexture(),
  ];
  return distinct(textures.filter((texture) => texture !== null));
}

/**
 * One animated object anywhere in the given trees is enough for an animation to count. The order
 * is that of the collection, not of the roots.
 */
export function getAllUsedAnimations({ animations }: SceneLibrary, roots: readonly Plugin[]): Animation[] {
  const objects = new Set(flattenTrees(roots));
  return animations
    .getAll()
    .filter((animation) => animation.getAllAnimatedPlugins().some((object) => objects.has(object)));
}

/**
 * Without a part, the references of the whole interaction are returned.
 */
function getReferences(interaction: Interaction, part?: InteractionPart): Iterable<unknown> {
  if (part === InteractionPart.TRIGGER) return interaction.getAllTriggerObjects();
  if (part === InteractionPart.CONDITION) return interaction.getAllConditionObjects();
  return part === InteractionPart.ACTION
    ? interaction.getAllActionObjects()
    : interaction.getAllInteractedObjects();
}

/**
 * An event that several interactions refer to is returned once, at its first place.
 */
export function getAllInteractionEvents({ interactions }: SceneLibrary, part?: InteractionPart): QeltEvent[] {
  const references = interactions.getAll().flatMap((interaction) => [...getReferences(interaction, part)]);
  return distinct(references.filter((reference) => reference instanceof QeltEvent));
}

/**
 * Only PBR materials are looked up. Data whose original object has left the library is dropped,
 * even while its material is still in use.
 */
export function getAllUsedGeometryUV1Data(library: SceneLibrary): GeometryUV1Data[] {
  return library
    .getAllUsedMaterials()
    .flatMap((material) =>
      material instanceof MaterialPBR ? library.uv1Library.getAllUV1Data(material) : [],
    )
    .filter(({ originalPlugin }) => library.contains(originalPlugin));
}

/**
 * Joints without an object are skipped, and a bone that several meshes share is held once.
 */
export function getAllReferencedBones(library: SceneLibrary): Set<Plugin> {
  const meshes = library.getAllRecursive().filter((object) => object instanceof BufferObject);
  return new Set(meshes.flatMap(({ skinJoints }) => skinJoints.flatMap(({ joint }) => joint ?? [])));
}

/**
 * A plane's target may be unset or something other than a selection; such planes add nothing.
 */
export function getAllClippingPlaneSelections(library: SceneLibrary): PluginSelection[] {
  const planes = getClippingPlanes(library.objects);
  return distinct(planes.map(({ settings }) => settings.targetSelection).filter(isSelection));
}

/**
 * Switchers that refer to something other than a selection are passed over.
 */
export function getAllUISelections({ uiLibrary }: SceneLibrary): PluginSelection[] {
  const switchers = uiLibrary.getAllRecursive(userInterfaceObjects.MATERIAL_SWITCHER_DATA);
  return distinct(switchers.map((element) => element.getReferenceObject()).filter(isSelection));
}

/**
 * The project's own credits come first, then those of the objects in scene order. Equal entries
 * aren't merged, so two objects with the same credits list them twice.
 */
export function collectCredits(library: SceneLibrary): Credits[] {
  return [
    ...library.projectInfo.getRootCredits(),
    ...library.getAllRecursive().flatMap(({ credits }) => credits),
  ];
}
