/*
 * Translates visibility, switcher, highlight and screenshot actions into plain data: state changes
 * per object, or a request to emit. Apart from its own memory it changes nothing, and the caller
 * writes the fields or emits the signals. That memory is one undo stack per object for materials,
 * another for switcher children, and a flag for highlighting everything. Switching forward,
 * backward or to a given item pushes what was active, and the "previously used" actions pop it
 * again. The memory lasts until the session data is reset.
 */
import { STATE_COMMON_PLUGIN_FIELDS, STATE_OBJECT_SWITCHER_FIELDS } from "../../core/model/stateFields";
import type { Camera } from "../../scene/cameras/camera";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { Plugin } from "../../scene/plugin/plugin";
import type { ActionData, HighlightSettings } from "../model/additionalData";
import {
  type InteractionActionType,
  InteractionMaterialSwitcherActionType,
  isOneOf,
} from "../model/interactionTypes";
import type { ObjectReference } from "../model/objectReference";
import { getObjects, type ObjectOrSelection } from "../objectLists";
import type { HighlightRequest, ScreenshotRequest } from "./requests";

/** A state field and its new value. */
export interface StateChange {
  /**
   * Name of the state field, passed together with `value` to `setStateField`.
   */
  readonly key: string;
  readonly value: string | boolean;
}

/** Per object, the ids of what was active before each switch, newest last. */
type UndoStacks = Map<Plugin, string[]>;

const { VISIBILITY, ACTIVE_MATERIAL_ID } = STATE_COMMON_PLUGIN_FIELDS;
const { ACTIVE_CHILD_ID } = STATE_OBJECT_SWITCHER_FIELDS;

/** Works out what an action changes on scene objects, and remembers what later actions need to know of earlier ones. */
export class InteractionActionHelper {
  /**
   * Kept apart from the switcher stacks because one object can have both a material history and a
   * child history, and their ids must not mix.
   */
  private readonly objectMaterialUndoStack: UndoStacks = new Map();
  private readonly objectSwitcherUndoStack: UndoStacks = new Map();
  /** Whether the last highlight action on all objects turned them on; toggling all objects reverses that. */
  private isAllHighlighted = false;

  resetSessionData(): void {
    // The stacks are keyed by the objects themselves, so clearing them also drops the references
    // that keep those objects alive.
    this.objectMaterialUndoStack.clear();
    this.objectSwitcherUndoStack.clear();
    this.isAllHighlighted = false;
  }

  getStatesOfPlugins(
    type: InteractionActionType,
    target: ObjectOrSelection,
    data: ActionData,
  ): Map<Plugin, StateChange> {
    const changes = new Map<Plugin, StateChange>();
    // Material actions reach down into the descendants of the target, while the other families
    // apply to the listed objects alone.
    const switchesMaterials = isOneOf(InteractionMaterialSwitcherActionType, type);
    // A set, since members of a selection may contain each other and must be switched once.
    const objects = new Set(
      getObjects(target).flatMap((object) => (switchesMaterials ? getMaterialOwners(object) : [object])),
    );
    for (const object of objects) {
      const change = switchesMaterials
        ? this.actionToMaterialSwitcherState(type, object, data)
        : this.actionToPluginState(type, object, data);
      // Objects that the action doesn't affect are left out of the map, so an action of another
      // family gives an empty map.
      if (change !== null) changes.set(object, change);
    }
    return changes;
  }

  /** Without a target, the request is for every object of the scene. */
  actionToHighlight(
    target: ObjectOrSelection | undefined,
    type: InteractionActionType,
    data: ActionData,
  ): HighlightRequest {
    const settings = data as HighlightSettings;
    let add = type === "HIGHLIGHT_ACTIVATE";
    // With a target the toggle looks at the current highlight; without one it relies on the flag,
    // since no single object can speak for the scene.
    if (type === "HIGHLIGHT_TOGGLE") add = target ? lacksHighlight(target, settings) : !this.isAllHighlighted;
    // Recorded for plain activate and deactivate too, so that a later toggle reverses them.
    // Actions on a single target leave the flag alone.
    if (!target) this.isAllHighlighted = add;
    return { object: target, add, settings };
  }

  private actionToPluginState(
    type: InteractionActionType,
    object: Plugin,
    data: ActionData,
  ): StateChange | null {
    // Asked per object, so toggling a selection with one shown and one hidden member swaps them
    // instead of making them equal.
    const visible = getVisibility(type, object.isVisible());
    if (visible !== null) return { key: VISIBILITY, value: visible };
    // For objects that aren't switchers the id stays undefined, and no change results.
    const childId = object instanceof ObjectSwitcher ? this.getNextChildId(type, object, data) : undefined;
    return childId === undefined ? null : { key: ACTIVE_CHILD_ID, value: childId };
  }

  private getNextChildId(
    type: InteractionActionType,
    switcher: ObjectSwitcher,
    data: ActionData,
  ): string | undefined {
    const stack = getStack(this.objectSwitcherUndoStack, switcher);
    const active = switcher.getActiveChild();
    switch (type) {
      case "OBJECT_SWITCHER_NEXT":
        return switchTo(stack, active, getNeighborId(switcher.getChildren(), active, 1));
      case "OBJECT_SWITCHER_PREVIOUS":
        return switchTo(stack, active, getNeighborId(switcher.getChildren(), active, -1));
      case "OBJECT_SWITCHER_SPECIFIED":
        return switchTo(stack, active, getItemId(data.child));
      case "OBJECT_SWITCHER_PREVIOUSLY_USED":
        // Nothing is pushed when going back, so repeating the action walks further into the past.
        // An empty stack gives undefined and leaves the switcher as it is.
        return stack.pop();
      default:
        return undefined;
    }
  }

  private actionToMaterialSwitcherState(
    type: InteractionActionType,
    object: Plugin,
    data: ActionData,
  ): StateChange | null {
    const stack = getStack(this.objectMaterialUndoStack, object);
    const active = object.getActiveMaterial();
    let id: string | undefined;
    if (type === "MATERIAL_SWITCHER_PREVIOUSLY_USED") {
      // Unlike with object switchers, an empty stack doesn't end in "no change": the fallback id
      // is still written.
      id = stack.pop() ?? "";
      // The top entry may be the material that is active already, and going back to it would show
      // nothing. With a stack of a, b and b active, the first pop gives b and the second gives a.
      // If no older entry exists, the first id is kept.
      if (id === active?.databaseId) id = stack.pop() ?? id;
    } else if (type === "MATERIAL_SWITCHER_SPECIFIED") {
      id = switchTo(stack, active, getItemId(data.material));
    } else {
      id = switchTo(
        stack,
        active,
        getNeighborId(object.getMaterialList(), active, type === "MATERIAL_SWITCHER_NEXT" ? 1 : -1),
      );
    }
    return id === undefined ? null : { key: ACTIVE_MATERIAL_ID, value: id };
  }
}

/** The visibility that an action asks for; null for an action of another family. */
export function getVisibility(type: InteractionActionType, isVisible: boolean): boolean | null {
  if (type === "VISIBILITY_TOGGLE") return !isVisible;
  // False means hide and null means "not a visibility action", so callers have to compare with
  // null.
  return type === "VISIBILITY_SHOW" || type === "VISIBILITY_HIDE" ? type === "VISIBILITY_SHOW" : null;
}

export function actionTakeScreenshot(data: ActionData, camera?: Camera): ScreenshotRequest {
  // The camera and the resolution are added only when given, so their absence can be told from a
  // value. Within a custom resolution, a missing side becomes -1.
  return {
    transparent: data.transparentBackground ?? false,
    ...(camera && { camera }),
    ...(data.customResolution && {
      resolution: { w: data.resolutionWidth ?? -1, h: data.resolutionHeight ?? -1 },
    }),
  };
}

interface Item {
  readonly databaseId: string;
}

function getMaterialOwners(object: Plugin): Plugin[] {
  // The object itself is included, and groups that can't have a material are passed over in favour
  // of their descendants.
  return object.getChildrenAndThisRecursive().filter((owner) => owner.canHaveMaterial());
}

function getStack(stacks: UndoStacks, object: Plugin): string[] {
  // A new stack is stored at once, so that entries pushed by the caller are found again by the
  // next action.
  const stack = stacks.get(object) ?? [];
  stacks.set(object, stack);
  return stack;
}

/** Remembers the active item when there is something to switch to, and returns that. */
function switchTo(stack: string[], active: Item | null, id: string | undefined): string | undefined {
  // The check keeps a failed switch, such as in an empty list, from leaving an entry that a later
  // undo would pop.
  if (id !== undefined) stack.push(active?.databaseId ?? "");
  return id;
}

/** Wraps around; nothing for an empty array. */
function getNeighborId<T extends Item>(
  items: readonly T[],
  active: T | null,
  step: 1 | -1,
): string | undefined {
  // Adding the length keeps the left side of the remainder from going negative. With three items,
  // going back from index 0 gives (0 - 1 + 3) % 3 = 2, and going on from index 2 gives (2 + 1 + 3)
  // % 3 = 0. With no items the remainder is NaN, the lookup gives undefined, and `switchTo`
  // remembers nothing.
  return items[(items.indexOf(active as T) + step + items.length) % items.length]?.databaseId;
}

function getItemId(reference: ObjectReference | undefined): string {
  const data = reference?.data;
  // Data can also be a plain value or null, which has no id to read.
  return typeof data === "object" && data !== null ? data.databaseId : "";
}

function lacksHighlight(target: ObjectOrSelection, { type }: HighlightSettings): boolean {
  // FILL looks at the fill colour, and every other highlight type looks at the stroke.
  if (target instanceof Plugin)
    return !(type === "FILL" ? target.getHighlightColor() : target.getHighlightStrokeColor());
  // The first member decides for the whole selection, so that a toggle moves its members in one
  // direction. An empty selection doesn't count as lacking a highlight, which makes the toggle a
  // removal.
  const [first] = target.plugins;
  return first !== undefined && (!first.getHighlightColor() || !first.getHighlightStrokeColor());
}
