/*
 * Lists, reads and changes two kinds of choice: the child that a switcher shows and the material
 * that an object wears. Options and records come from one pass over the scene that yields
 * switchers and material holders, and the records exist in a full form and a reordered short form.
 * Changes run the other way: references are resolved to items of the scene, applied both as an
 * interaction action and directly, and announced by at most one signal per call. Stored records
 * can be turned back into such changes, so a saved state goes through the same path as a new
 * choice.
 */
import { InteractionAction } from "../../interactions/model/interactionAction";
import { createInteractionPropertyObject as refer } from "../../interactions/model/objectReference";
import type { ObjectOrSelection } from "../../interactions/objectLists";
import type { MaterialInterface } from "../../materials/materialInterface";
import { Camera } from "../../scene/cameras/camera";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import type { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import type { SceneLibrary } from "../sceneLibrary";
import { flattenTrees } from "../treeNodes";
import {
  type ConfigurationReference,
  createFinder,
  findItem,
  type Item,
  type ItemFinder,
} from "./itemFinder";
import type { ConfiguratorRecord, MaterialRecord, ProjectState, VariantRecord } from "./stateRecords";

// The choices of a configurator: the variant that each switcher shows, and the material of each object.

export type ConfigurationOption =
  | { readonly type: "object_switcher"; readonly variant: string; readonly objects: string[] }
  | { readonly type: "material_switcher"; readonly object: string; readonly materials: string[] };

/**
 * For a switcher, active names one of its children; for an object, it names a material. Both ends
 * are references, so a change can be written down before the items are looked up.
 */
export interface ConfigurationChange {
  readonly object: ConfigurationReference;
  readonly active: ConfigurationReference;
}

/**
 * The lists are applied in order, osChanges first. Of two changes to one switcher or object, the
 * later one that can be resolved stands.
 */
export interface ConfigurationChanges {
  /** Object switchers, each with one of its children. */
  readonly osChanges?: readonly ConfigurationChange[];
  /** Objects, each with a material. */
  readonly msChanges?: readonly ConfigurationChange[];
}

const getName = (item: Item) => item.getName();

/**
 * Both lists keep the order of getAllRecursive, which in turn fixes the order of options and
 * records. With visibleOnly, objects in a variant that isn't shown are dropped: while Legs shows
 * Wood, there is no record for Metal.
 */
function getConfiguratorObjects(library: SceneLibrary, visibleOnly: boolean) {
  const objects = library
    .getAllRecursive()
    .filter((object) => !visibleOnly || library.isLoEffectivelyVisibleInObjectswitcher(object));
  return {
    switchers: objects.filter((object) => object instanceof ObjectSwitcher),
    holders: objects.filter((object) => object.canHaveMaterial()),
  };
}

/**
 * Objects in hidden variants are included. Only an object's own materials are offered here,
 * although a change may also pick one from its switcher or its selections.
 */
export function getConfigurationOptions(library: SceneLibrary): ConfigurationOption[] {
  const { switchers, holders } = getConfiguratorObjects(library, false);
  return [
    ...switchers.map(
      (switcher): ConfigurationOption => ({
        type: "object_switcher",
        variant: switcher.getName(),
        objects: switcher.children.map(getName),
      }),
    ),
    ...holders.map(
      (object): ConfigurationOption => ({
        type: "material_switcher",
        object: object.getName(),
        materials: object.getMaterialList().map(getName),
      }),
    ),
  ];
}

/**
 * Without an active child both active fields are undefined, and JSON.stringify then leaves them
 * out. The order of the keys shows in the serialised text, so it has to stay as it is.
 */
export function toVariantRecord(switcher: ObjectSwitcher): VariantRecord {
  const child = switcher.getActiveChild();
  return {
    variant: switcher.getName(),
    variant_instanceId: switcher.instanceId,
    active_object: child?.getName(),
    active_object_instanceId: child?.instanceId,
  };
}

function toMaterialRecord(object: Plugin): MaterialRecord {
  const material = object.getActiveMaterial();
  return {
    object: object.getName(),
    object_instanceId: object.instanceId,
    active_material: material?.getName(),
    active_material_instanceId: material?.instanceId,
  };
}

/** The short form has the names first, then those instance ids that exist. */
function toShortForm(record: ConfiguratorRecord): ConfiguratorRecord {
  const entries = Object.entries(record);
  // The keys variant, variant_instanceId, active_object, active_object_instanceId become variant,
  // active_object, variant_instanceId, active_object_instanceId. A name that is undefined keeps
  // its key, whereas an id without a value loses it.
  const names = entries.filter(([key]) => !key.endsWith("_instanceId"));
  const ids = entries.filter(([key, id]) => key.endsWith("_instanceId") && id);
  // Object.fromEntries keeps the order of insertion, so equal states give equal text. The scene's
  // identifier is a hash that begins with this text, hence another order would change it.
  return Object.fromEntries([...names, ...ids]) as ConfiguratorRecord;
}

/**
 * Switchers come first, then holders. For a switcher Legs with Wood and Metal and a separate Seat,
 * the records are Legs, Wood, Metal, Seat, so Seat is at index 3.
 */
function toRecords({ switchers, holders }: ReturnType<typeof getConfiguratorObjects>): ConfiguratorRecord[] {
  return [...switchers.map(toVariantRecord), ...holders.map(toMaterialRecord)];
}

export function getCurrentConfigurationState(
  library: SceneLibrary,
  visibleOnly: boolean,
): ConfiguratorRecord[] {
  return toRecords(getConfiguratorObjects(library, visibleOnly)).map(toShortForm);
}

/** Of a switcher, only the active variant counts. */
export function getMaterialState(target: ObjectOrSelection | null | undefined): MaterialRecord[] {
  if (!target) return [];
  // A switcher without an active child passes on nothing and ends in the empty list above. If the
  // active child is itself a switcher, the call narrows it again.
  if (target instanceof ObjectSwitcher) return getMaterialState(target.getActiveChild());
  // The results are joined in the order of the selection's objects, and repeats aren't removed
  // here.
  if (target instanceof PluginSelection) return target.getObjects().flatMap(getMaterialState);
  return flattenTrees([target])
    .filter((object) => object.canHaveMaterial())
    .map(toMaterialRecord);
}

/** Applies changes, skipping those that name nothing, and returns the state of the whole scene in full form. */
export function setCurrentConfigurationState(
  library: SceneLibrary,
  { osChanges = [], msChanges = [] }: ConfigurationChanges,
): ConfiguratorRecord[] {
  // Hidden variants are included, so their materials can be set before they are shown, and the
  // returned state covers them too. The lists are gathered once, before any change.
  const objects = getConfiguratorObjects(library, false);
  const findSwitcher = createFinder(objects.switchers);
  const findHolder = createFinder(objects.holders);
  const findMaterial = createMaterialFinder(library);
  let isChanged = false;

  // The choices run as actions too, so that "previously used" actions can return to what was shown before.
  for (const { object, active } of osChanges) {
    // The child is looked up only among this switcher's own children. An unknown switcher or child
    // leaves child undefined, and the change is skipped without a message.
    const switcher = findSwitcher(object);
    const child = switcher && findItem(switcher.children, active);
    // Choosing a camera again brings the view back to it.
    if (!child || (!(child instanceof Camera) && child.databaseId === switcher.getActiveChildId())) continue;
    const data = { child: refer("PLUGIN", child) };
    library.interactions.applyAction(
      new InteractionAction("OBJECT_SWITCHER_SPECIFIED", refer("PLUGIN", switcher), data),
    );
    // The check at the top of the loop reads this id, so a repeated choice of the same variant
    // within one call does nothing more.
    switcher.setActiveChildId(child.databaseId);
    isChanged = true;
  }
  for (const { object, active } of msChanges) {
    const holder = findHolder(object);
    const material = holder && findMaterial(holder, active);
    // An object without an active material compares undefined with an id and therefore accepts the
    // change.
    if (!material || material.databaseId === holder.getActiveMaterial()?.databaseId) continue;
    const data = { material: refer("MATERIAL", material) };
    library.interactions.applyAction(
      new InteractionAction("MATERIAL_SWITCHER_SPECIFIED", refer("PLUGIN", holder), data),
    );
    // The material becomes active without joining the object's own list: Wood, whose list holds
    // one material, still has one after taking Blue from a selection.
    holder.setActiveMaterial(null, material, "temporal");
    isChanged = true;
  }

  // The records are read only after all changes. Listeners and the caller receive the same array,
  // so a listener that altered it would alter the returned state as well.
  const state = toRecords(objects);
  if (isChanged) library.sigConfiguratorStateChange.emit(state);
  return state;
}

/** An object can take its own materials, those of the other variants of its switcher, and those of its selections. */
function createMaterialFinder({ pluginSelections }: SceneLibrary) {
  // One index per switcher or selection is shared by all objects of a call. It is filled on first
  // use and doesn't notice materials that are added later, so the finder is made anew for each
  // call.
  const finders = new Map<ObjectOrSelection, ItemFinder<MaterialInterface>>();
  return (object: Plugin, reference: ConfigurationReference): MaterialInterface | undefined => {
    // Sources are tried by closeness: the object's own list, its temporary materials, its
    // switcher, then its selections. With materials of the same name, the closest one wins.
    const temporary = object.getTemporaryMaterialList().filter((material) => material !== null);
    const own = findItem(object.getMaterialList(), reference) ?? findItem(temporary, reference);
    if (own) return own;
    const switcher = object.parent instanceof ObjectSwitcher ? [object.parent] : [];
    for (const source of [...switcher, ...pluginSelections.getByPluginRecursive(object)]) {
      const find = finders.get(source) ?? createFinder(source.getAllMaterialsRecursive());
      finders.set(source, find);
      const material = find(reference);
      if (material) return material;
    }
    return undefined;
  };
}

/** The changes that the variant and material records of a stored state describe. */
export function toConfigurationChanges(
  projectStates: readonly ProjectState[],
): Required<ConfigurationChanges> {
  // An id that is null or empty is left out, so that the lookup falls back to the name. Where an
  // id is present, it alone decides.
  const reference = (name?: string, instanceId?: string | null) =>
    instanceId ? { name, instanceId } : { name };
  const osChanges: ConfigurationChange[] = [];
  const msChanges: ConfigurationChange[] = [];
  for (const record of projectStates) {
    // The presence of the key decides, not its value. A full record with an undefined
    // active_object still gives a change, which then matches no child and is skipped. Records of
    // other kinds are passed over.
    if ("active_object" in record) {
      osChanges.push({
        object: reference(record.variant, record.variant_instanceId),
        active: reference(record.active_object, record.active_object_instanceId),
      });
    } else if ("active_material" in record) {
      msChanges.push({
        object: reference(record.object, record.object_instanceId),
        active: reference(record.active_material, record.active_material_instanceId),
      });
    }
  }
  return { osChanges, msChanges };
}
