/*
 * Replays stored records onto a scene by walking the scene's actions instead of the records: each
 * target of an action looks for a record of the kind that such an action leaves behind. The
 * constructor sorts the records into one work list per kind, and `run` then draws from these lists
 * and warns about what remains in four of them. Variants, materials and visibility take effect
 * during the walk, look-ats are started through their controller, and transformations only join a
 * queue in the library.
 */
import { STATE_USER_INTERFACE_FIELDS } from "../../core/model/stateFields";
import type { Recorder } from "../../core/undoRedo";
import { differsInKeys } from "../../core/values/plainValues";
import {
  InteractionMaterialSwitcherActionType,
  InteractionObjectNodeActionType,
  InteractionObjectSwitcherActionType,
  isOneOf,
} from "../../interactions/model/interactionTypes";
import type { ObjectReference } from "../../interactions/model/objectReference";
import { getObjects, isObjectOrSelection, type ObjectOrSelection } from "../../interactions/objectLists";
import type { MaterialInterface } from "../../materials/materialInterface";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { Plugin } from "../../scene/plugin/plugin";
import { UserInterface } from "../../ui/model/userInterface";
import type { SceneLibrary } from "../sceneLibrary";
import { flattenTrees } from "../treeNodes";
import { type Aim, getAims, getLookAts, getTransformationState, toLookAtRecord } from "./actionTargets";
import { createFinder, findItem, type ItemFinder, isReferenced, WorkList } from "./itemFinder";
import {
  type LookAtRecord,
  type MaterialRecord,
  type ProjectState,
  type TransformationRecord,
  type VariantRecord,
  type VisibilityRecord,
  warnOfUnloaded,
} from "./stateRecords";

/** Applies stored records, each at most once, and only where an action of the scene could have caused it. */
export function applySceneState(
  library: SceneLibrary,
  records: readonly ProjectState[],
  undoredo: Recorder,
): void {
  // With no records, neither the walk over all actions nor the final warning takes place.
  if (records.length > 0) new SceneStateLoader(library, records, undoredo).run();
}

/**
 * Good for a single run, since the lists shrink and the two sets remember which targets were dealt
 * with.
 */
class SceneStateLoader {
  private readonly variants: WorkList<VariantRecord>;
  private readonly materials: WorkList<MaterialRecord>;
  private readonly visibilities: WorkList<VisibilityRecord>;
  private readonly transformations: WorkList<TransformationRecord>;
  private readonly lookAts: WorkList<LookAtRecord>;
  private readonly findLibraryMaterial: ItemFinder<MaterialInterface>;
  /**
   * Objects that have a transformation waiting, including those queued before this run. The first
   * action that matches wins, so an object is queued at most once here.
   */
  private readonly pending: Set<Plugin>;
  private readonly elements = new Set<UserInterface>();

  constructor(
    private readonly library: SceneLibrary,
    records: readonly ProjectState[],
    private readonly undoredo: Recorder,
  ) {
    // The presence of the key decides, not its value, so a record with `visible: false` still
    // counts as a visibility record.
    const having = <R extends ProjectState>(key: keyof R) =>
      records.filter((record): record is R => key in record);
    const byObject = (record: MaterialRecord) => ({
      name: record.object,
      instanceId: record.object_instanceId,
    });
    // `variant` names the switcher itself; the child to activate is in `active_object`.
    this.variants = new WorkList(having<VariantRecord>("variant"), (record) => ({
      name: record.variant,
      instanceId: record.variant_instanceId,
    }));
    this.materials = new WorkList(having<MaterialRecord>("active_material"), byObject);
    this.visibilities = new WorkList(having<VisibilityRecord>("visible"), (record) => ({
      name: record.name,
      instanceId: record.object_instanceId,
    }));
    this.transformations = new WorkList<TransformationRecord>(
      having<TransformationRecord>("transformation"),
      byObject,
    );
    // These records carry no object name, so the instance id and the settings compared in
    // `startLookAts` have to identify them.
    this.lookAts = new WorkList(having<LookAtRecord>("trackAxis"), (record) => ({
      instanceId: record.object_instanceId,
    }));
    this.findLibraryMaterial = createFinder(library.materials.getAll());
    this.pending = new Set(library.zintaraPendingTransformationsToLoad.map(({ object }) => object));
  }

  run(): void {
    for (const aim of getAims(this.library)) {
      const { action, target } = aim;
      if (isObjectOrSelection(target)) this.applyToObjects(aim, target);
      else if (target instanceof UserInterface && isOneOf(InteractionObjectNodeActionType, action.type))
        this.showElement(aim, target);
    }
    // Look-ats are not part of the warning. The callback's return type is widened because the four
    // lists hold different record types.
    const lists = [this.variants, this.materials, this.visibilities, this.transformations];
    warnOfUnloaded(lists.flatMap((list): unknown[] => list.getLeftovers()));
  }

  private applyToObjects(aim: Aim, target: ObjectOrSelection): void {
    const { type } = aim.action;
    if (isOneOf(InteractionObjectSwitcherActionType, type)) {
      this.switchVariant(target);
    } else if (isOneOf(InteractionObjectNodeActionType, type)) {
      for (const object of getObjects(target)) this.setVisibility(object);
    } else if (isOneOf(InteractionMaterialSwitcherActionType, type)) {
      // Spares flattening whole object trees for each further material action once no material
      // record is left.
      if (this.materials.isEmpty()) return;
      // Next and previous step through the object's own material list, so the stored material is
      // looked up there; for the other switcher actions it is looked up in the library.
      const stepsThroughList = type === "MATERIAL_SWITCHER_NEXT" || type === "MATERIAL_SWITCHER_PREVIOUS";
      for (const object of flattenTrees(getObjects(target))) this.switchMaterial(object, stepsThroughList);
    } else if (type === "TRANSFORMATION_STATE") {
      for (const object of getObjects(target)) this.queueTransformation(aim, object);
    } else if (type === "LOOK_AT" && !this.lookAts.isEmpty()) {
      this.startLookAts(aim, getObjects(target));
    }
  }

  private switchVariant(target: ObjectOrSelection): void {
    const record = this.variants.take(target);
    if (!record || !(target instanceof ObjectSwitcher)) return;
    // Only the switcher's own children are candidates. If none fits, the active child stays as it
    // is.
    const child = findItem(target.children, {
      name: record.active_object,
      instanceId: record.active_object_instanceId,
    });
    if (child) target.setActiveChildId(child.databaseId);
  }

  private setVisibility(item: Plugin | UserInterface): VisibilityRecord | undefined {
    const record = this.visibilities.take(item);
    if (record) item.setVisible(record.visible);
    return record;
  }

  /** A floating element is also put back at the object that it was opened at. */
  private showElement(aim: Aim, element: UserInterface): void {
    if (this.elements.has(element)) return; // the next record with its name is another element's
    this.elements.add(element);
    const record = this.setVisibility(element);
    // Falsy without a record, for a hidden element or when no anchor is found; setting the
    // visibility was then all there was to do.
    const relativeTo = record?.visible && record.relativeTo && this.findAnchor(aim, record);
    if (!relativeTo) return;
    const { autoHide } = aim.action.additionalData;
    const key = STATE_USER_INTERFACE_FIELDS.VISIBILITY;
    this.library.interactions.sigUiActionRequest.emit({
      object: element,
      key,
      value: true,
      relativeTo,
      autoHide,
    });
  }

  /**
   * The anchor has to agree with both the action and the record. For a fixed object, a matching
   * name is enough even if the instance id differs. For SELF, the first self object with the
   * recorded name is taken: with "Lamp" stored, an action triggered by "Door" and "Lamp" yields
   * "Lamp".
   */
  private findAnchor({ interaction, action }: Aim, record: VisibilityRecord): ObjectReference | null {
    const { type, data } = action.additionalData.relativeTo ?? {};
    const { relativeTo: name, relative_to_instanceId: instanceId } = record;
    if (type === "PLUGIN" && data instanceof Plugin) {
      return isReferenced(data, { name, instanceId }) || data.getName() === name ? { type, data } : null;
    }
    if (type !== "SELF") return null;
    const self = this.library
      .getInteractionActionSelfObjects(interaction)
      .find((object) => object instanceof Plugin && object.getName() === name);
    return self ? { type, data: self } : null;
  }

  private switchMaterial(object: Plugin, fromOwnList: boolean): void {
    // Asking the object first keeps one that can't have a material from using up a record meant
    // for a namesake.
    const record = object.canHaveMaterial() && this.materials.take(object);
    if (!record) return;
    const reference = { name: record.active_material, instanceId: record.active_material_instanceId };
    const material = fromOwnList
      ? findItem(object.getMaterialList(), reference)
      : this.findLibraryMaterial(reference);
    if (material) object.setActiveMaterial(this.undoredo, material, "temporal");
  }

  private queueTransformation({ action }: Aim, object: Plugin): void {
    const transformation = getTransformationState(action);
    if (!transformation || this.pending.has(object)) return;
    // One object can be the target of several transformation actions, so the record must also name
    // this action's state: a record for "Open" stays in the list when the action leads to
    // "Closed".
    const namesState = (record: TransformationRecord) =>
      isReferenced(transformation, {
        name: record.transformation,
        instanceId: record.transformation_instanceId,
      });
    if (!this.transformations.take(object, namesState)) return;
    this.pending.add(object);
    // Queued rather than started, because the base state must be captured from the authored pose
    // first; `loadPendingTransformations` later empties the queue.
    this.library.zintaraPendingTransformationsToLoad.push({ object, transformation });
  }

  private startLookAts(aim: Aim, objects: readonly Plugin[]): void {
    const lookAts = getLookAts(this.library, aim);
    for (const object of objects) {
      for (const lookAt of lookAts) {
        // Builds the record that this look-at would leave and accepts only a stored one without
        // differing keys. A record with a duration of 2 is not taken for a look-at that lasts 3.
        const isSame = (record: LookAtRecord) =>
          differsInKeys(record, toLookAtRecord(object, lookAt)).length === 0;
        if (this.lookAts.take(object, isSame)) this.library.lookAtController.transform(object, lookAt);
      }
    }
  }
}
