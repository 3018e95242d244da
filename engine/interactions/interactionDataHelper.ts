/*
 * Finds the triggers, actions and conditions of an interaction that refer to a scene item, and
 * rewrites them when that item is swapped or goes away. The static methods decide what a part
 * should refer to next and hand this to `retarget`, `release` or `rewriteDataParts`. Those lead to
 * `updateInteractionProperty`, which prepares the change on a clone, compares it with the part and
 * runs it as an edit. No state is kept between calls: the caller passes the recorder and the
 * collections to check against.
 */
import { reportError } from "../core/errorReporter";
import type { LibraryObject } from "../core/model/libraryObject";
import { type Recorder, runEdit } from "../core/undoRedo";
import type { MaterialInterface } from "../materials/materialInterface";
import { Camera } from "../scene/cameras/camera";
import { ObjectSwitcher } from "../scene/groups/objectSwitcher";
import type { Plugin } from "../scene/plugin/plugin";
import type { QeltTexture } from "../textures/qeltTexture";
import type { ItemReferences } from "./model/additionalData";
import type { Interaction } from "./model/interaction";
import { InteractionAction } from "./model/interactionAction";
import { type ObjectReference, createInteractionPropertyObject as refer } from "./model/objectReference";
import { getObjects, hasMaterialOwner, isObjectOrSelection } from "./objectLists";

/** A trigger, condition or action. Setting a reference resets what belongs to it; null sets the type's default. */
interface Part {
  get object(): ObjectReference;
  set object(value: ObjectReference | null);
  clone(): Part;
  copy(other: Part): void;
  equals(other: Part): boolean;
}

/** A condition or action. */
interface DataPart extends Part {
  get additionalData(): ItemReferences;
  set additionalData(value: ItemReferences | null);
}

export interface Collection<Item> {
  contains(item: Item): boolean;
}

/** A new reference, new additional data, or both, set in that order. */
interface Rewrite {
  readonly object?: ObjectReference | null;
  readonly additionalData?: ItemReferences | null;
}

const RESET: Rewrite = { object: null };

/** Keeps the references of an interaction valid when scene items are replaced or removed. Null as the new item removes. */
export class InteractionDataHelper {
  static replacePlugin(
    interaction: Interaction,
    oldObject: Plugin,
    newObject: Plugin | null,
    undoredo?: Recorder,
  ): void {
    const replacement = refer("PLUGIN", newObject);
    retarget(interaction.getTriggers(), oldObject, replacement, undoredo);
    rewriteDataParts(interaction, undoredo, ({ object: { type, data: target }, additionalData: data }) => {
      const switcher = target instanceof ObjectSwitcher && data.child ? target : null;
      if (target === oldObject) {
        // A CAMERA reference keeps its type only if the new object is a camera too. Otherwise the
        // part ends up with a PLUGIN reference.
        const object =
          type === "CAMERA" && newObject instanceof Camera ? refer(type, newObject) : replacement;
        // A switcher's chosen child belongs to the old switcher.
        return newObject && !switcher ? { object, additionalData: data } : { object };
      }
      // The target stays and only its child follows, provided that the switcher already has the
      // new object among its children. Add the object there before calling this, or the part is
      // left as it is. A removal skips that check.
      if (switcher) {
        const fits = newObject === null || switcher.getChildren().includes(newObject);
        return data.child?.data === oldObject && fits ? { additionalData: { child: replacement } } : null;
      }
      // Spreading `data` keeps the part's other settings while the anchor changes.
      const isAnchor = data.relativeTo?.type === "PLUGIN" && data.relativeTo.data === oldObject;
      return isAnchor ? { additionalData: { ...data, relativeTo: replacement } } : null;
    });
  }

  static replaceUI(
    interaction: Interaction,
    oldUI: LibraryObject,
    newUI: LibraryObject | null,
    undoredo?: Recorder,
  ): void {
    // Only a target is passed on, so the additional data of an action or condition is reset even
    // when one interface takes the place of another.
    retarget(
      [...interaction.getTriggers(), ...getDataParts(interaction)],
      oldUI,
      refer("UI", newUI),
      undoredo,
    );
  }

  static replaceAnimation(
    interaction: Interaction,
    oldAnimation: LibraryObject,
    newAnimation: LibraryObject | null,
    undoredo?: Recorder,
  ): void {
    retarget(getDataParts(interaction), oldAnimation, refer("ANIMATION", newAnimation), undoredo);
  }

  static replaceTransformation(
    interaction: Interaction,
    oldState: LibraryObject,
    newState: LibraryObject | null,
    undoredo?: Recorder,
  ): void {
    const transformation = refer("TRANSFORMATION_STATE", newState);
    rewriteDataParts(interaction, undoredo, ({ additionalData: data }) =>
      data.transformation?.data === oldState ? { additionalData: { ...data, transformation } } : null,
    );
  }

  /** With `onObject`, only the parts that target that object. A material outside the library counts as none. */
  static replaceMaterial(
    interaction: Interaction,
    oldMaterial: MaterialInterface,
    newMaterial: MaterialInterface | null,
    onObject: Plugin | null | undefined,
    materials: Collection<MaterialInterface>,
    undoredo?: Recorder,
  ): void {
    const material = newMaterial && materials.contains(newMaterial) ? refer("MATERIAL", newMaterial) : null;
    // The old material can sit in two places: as a switcher's choice in the additional data, where
    // the target stays, or as the target itself. With `onObject` given, parts that target the
    // material directly are skipped by the first check, since their target isn't that object.
    rewriteDataParts(interaction, undoredo, ({ object: { data: target }, additionalData: data }) => {
      if (onObject && target !== onObject) return null;
      if (data.material?.data === oldMaterial && hasMaterialOwner(target))
        return { additionalData: material && { material } };
      return target === oldMaterial ? { object: material } : null;
    });
  }

  static replaceTexture(
    interaction: Interaction,
    oldTexture: QeltTexture,
    newTexture: QeltTexture | null,
    textures: Collection<QeltTexture>,
    undoredo?: Recorder,
  ): void {
    // A texture outside the collection is handled like a removal: null puts the part back on its
    // type's default target.
    const texture =
      newTexture && textures.contains(newTexture) ? refer("TEXTURE_ANIMATION", newTexture) : null;
    retarget(getDataParts(interaction), oldTexture, texture, undoredo);
  }

  /** Resets switcher parts whose target can't switch, or whose material or child is gone. */
  static validateInteractionData(
    interaction: Interaction,
    undoredo: Recorder | undefined,
    scene: { getMaterials(): Collection<MaterialInterface> },
  ): void {
    rewriteDataParts(
      interaction,
      undoredo,
      ({ object: { data: target }, additionalData: { material, child } }) => {
        if (!target) return null;
        if (material) {
          // A target of the wrong kind costs the part its target too, whereas a chosen material
          // that is gone only clears the additional data. A choice with empty `data` passes.
          if (!hasMaterialOwner(target)) return RESET;
          if (material.data && !scene.getMaterials().contains(material.data as MaterialInterface))
            return { additionalData: null };
        }
        if (child) {
          if (!(target instanceof ObjectSwitcher)) return RESET;
          if (child.data && !target.getChildren().includes(child.data as Plugin))
            return { additionalData: null };
        }
        return null;
      },
    );
  }

  /** Conditions keep naming the sound. */
  static removeSound(interaction: Interaction, sound: LibraryObject, undoredo?: Recorder): void {
    release(interaction.getActions(), sound, null, undoredo);
  }

  static removeSelection(interaction: Interaction, selection: LibraryObject, undoredo?: Recorder): void {
    // The default of a pointer trigger is the canvas, on which it would fire for every object.
    release(interaction.getTriggers(), selection, refer("PLUGIN_SELECTION"), undoredo);
    release(getDataParts(interaction), selection, null, undoredo);
  }

  static removeEvent(interaction: Interaction, event: LibraryObject, undoredo?: Recorder): void {
    release([...interaction.getTriggers(), ...interaction.getActions()], event, null, undoredo);
  }

  static removeInteraction(interaction: Interaction, removed: Interaction, undoredo?: Recorder): void {
    release(getDataParts(interaction), removed, null, undoredo);
  }

  static removeVariable(interaction: Interaction, variable: LibraryObject, undoredo?: Recorder): void {
    release(interaction.getActions(), variable, null, undoredo);
  }

  /** The materials that actions may switch objects to, repeats included. */
  static getMaterialsOfMaterialSwitcherActions(interactions: readonly Interaction[]): MaterialInterface[] {
    const actions = interactions.flatMap((interaction) => interaction.getActions());
    return actions.flatMap(({ type, object, additionalData: { material } }) => {
      // SELF counts as a target without a look at any object. A selection counts only if it yields
      // at least one object.
      const hasTarget =
        object.type === "SELF" || (isObjectOrSelection(object.data) && getObjects(object.data).length > 0);
      return type === "MATERIAL_SWITCHER_SPECIFIED" && hasTarget && material?.data
        ? [material.data as MaterialInterface]
        : [];
    });
  }
}

function getDataParts(interaction: Interaction): DataPart[] {
  return [...interaction.getActions(), ...interaction.getAllConditions()];
}

/**
 * Asks `getRewrite` about one part at a time and edits it before asking about the next. Null
 * leaves the part alone, while a rewrite whose `additionalData` is null is a change, back to the
 * default.
 */
function rewriteDataParts(
  interaction: Interaction,
  undoredo: Recorder | undefined,
  getRewrite: (part: DataPart) => Rewrite | null,
): void {
  for (const part of getDataParts(interaction)) {
    const rewrite = getRewrite(part);
    if (rewrite !== null) updateInteractionProperty(part, rewrite, undoredo);
  }
}

/**
 * Compares targets by identity; an item named only in additional data isn't found here. An error
 * goes to the caller and ends the loop.
 */
function retarget(
  parts: readonly Part[],
  item: LibraryObject,
  object: ObjectReference | null,
  undoredo: Recorder | undefined,
): void {
  for (const part of parts)
    if (part.object.data === item) updateInteractionProperty(part, { object }, undoredo);
}

/** As `retarget`, but a part that fails doesn't keep the others from releasing a removed item. */
function release(
  parts: readonly Part[],
  item: LibraryObject,
  object: ObjectReference | null,
  undoredo: Recorder | undefined,
): void {
  for (const part of parts) {
    try {
      retarget([part], item, object, undoredo);
    } catch (error) {
      reportError(error as Error);
    }
  }
}

/** Changes a part in one undoable step, with one change signal. */
function updateInteractionProperty(part: Part, rewrite: Rewrite, undoredo: Recorder | undefined): void {
  // `Object.assign` runs the clone's setters in the order of the keys, so a rewrite has to list
  // `object` before `additionalData`. The other way round, setting the object would reset the data
  // just given.
  const changed = Object.assign(part.clone(), rewrite);
  if (part.equals(changed)) return;
  const restore = remember(part);
  // The first run copies the prepared clone, then swaps `apply` for a function that restores the
  // state this produced, which is what a redo runs. `runEdit` therefore gets an arrow that reads
  // the variable on each call; passing `apply` itself would pin the first version.
  let apply = () => {
    part.copy(changed);
    apply = remember(part);
  };
  runEdit(undoredo, () => apply(), restore);
}

/**
 * Returns a function that puts the part back into its present state, so call it before an edit to
 * undo and after it to redo. An action supplies its own; other parts use a clone taken now.
 */
function remember(part: Part): () => void {
  if (part instanceof InteractionAction) return part.remember();
  const copy = part.clone();
  return () => part.copy(copy);
}
