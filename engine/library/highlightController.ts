/*
 * Keeps track of which objects interactions have highlighted, applies the colours to them and
 * answers conditions about them. One map records the settings by object and type, and a second
 * holds a prepared selection task for each object with a stroke. Both change together in `add` and
 * `remove`, and the tasks are handed over again for each frame.
 */
import { Vector4 } from "../core/math";
import type { HighlightSettings } from "../interactions/model/additionalData";
import type { InteractionCondition } from "../interactions/model/interactionCondition";
import { HighlightType, InteractionHighlightConditionType } from "../interactions/model/interactionTypes";
import { getObjects, isObjectOrSelection } from "../interactions/objectLists";
import type { Plugin } from "../scene/plugin/plugin";
import type { SelectionTask } from "../scene/renderTasks";
import type { RenderCollector } from "../scene/sceneServices";
import { Selection } from "../scene/selection/selection";

/** The objects that interactions highlight, each with at most one fill and one stroke. */
export class HighlightController {
  private readonly pHighlightedObjects = new Map<Plugin, Map<HighlightType, HighlightSettings>>();
  /** The strokes, ready to be handed to every frame. */
  private readonly outlines = new Map<Plugin, SelectionTask>();

  /** Colours the object and all below it. */
  add(object: Plugin, settings: HighlightSettings): void {
    // The inner map is keyed by type, so a second fill replaces the first and leaves a stroke
    // untouched.
    this.pHighlightedObjects.set(
      object,
      (this.pHighlightedObjects.get(object) ?? new Map()).set(settings.type, settings),
    );
    const color = new Vector4(...settings.color.toArray(), settings.opacity);
    if (settings.type === HighlightType.FILL) {
      object.setHighlightColorRecursively(color);
    } else {
      object.setHighlightStrokeColorRecursively(color);
      const selection = new Selection();
      selection.addObject(object);
      this.outlines.set(object, { selection, color, weight: settings.weight });
    }
  }

  /**
   * Takes away fill and stroke together, whichever of them was set.
   */
  remove(object: Plugin): void {
    object.setHighlightColorRecursively(null);
    object.setHighlightStrokeColorRecursively(null);
    this.pHighlightedObjects.delete(object);
    this.outlines.delete(object);
  }

  clear(): void {
    // A Map's iterator copes with the deletion of the current key, so `remove` can be called
    // inside the loop.
    for (const object of this.pHighlightedObjects.keys()) this.remove(object);
  }

  getHighlitedObjects(): ReadonlyMap<Plugin, ReadonlyMap<HighlightType, HighlightSettings>> {
    return this.pHighlightedObjects;
  }

  /** Adds the strokes to a frame; objects draw their fill themselves. */
  createSelectionTasks(renderScene: Pick<RenderCollector, "addSelectionTask">): void {
    for (const task of this.outlines.values()) renderScene.addSelectionTask(task);
  }

  meetsHighlightCondition(
    allObjects: readonly Plugin[],
    { type, object }: InteractionCondition,
    target: unknown,
  ): boolean {
    // `every` is true for an empty list, so a target without objects counts as highlighted.
    const areHighlighted = (objects: readonly Plugin[]) =>
      objects.every((member) => this.pHighlightedObjects.has(member));
    let isActive: boolean;
    if (isObjectOrSelection(target)) isActive = areHighlighted(getObjects(target));
    else if (object.type === "ALL") isActive = areHighlighted(allObjects);
    else if (object.type === "ANY") isActive = this.pHighlightedObjects.size > 0;
    else return false;
    // Anything but HIGHLIGHT_ACTIVE asks for the opposite. If one of a selection's two objects is
    // highlighted, `isActive` is false, so HIGHLIGHT_ACTIVE fails and the opposite condition
    // holds.
    return isActive === (type === InteractionHighlightConditionType.HIGHLIGHT_ACTIVE);
  }
}
