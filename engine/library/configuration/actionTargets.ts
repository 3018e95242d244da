import type { LibraryObject } from "../../core/model/libraryObject";
import type { ActionData } from "../../interactions/model/additionalData";
import type { Interaction } from "../../interactions/model/interaction";
import type { InteractionAction } from "../../interactions/model/interactionAction";
import { getObjects, isObjectOrSelection } from "../../interactions/objectLists";
import type { LookAtOptions } from "../../interactions/transitions/lookAtController";
import { TransformationState } from "../../interactions/transitions/transformationState";
import type { Plugin } from "../../scene/plugin/plugin";
import type { SceneLibrary } from "../sceneLibrary";
import type { LookAtRecord } from "./stateRecords";

export interface Aim {
  readonly interaction: Interaction;
  readonly action: InteractionAction;
  readonly target: LibraryObject;
}

/** What SELF stands for: the objects of the triggers, and every object when one listens to the canvas. */
export function getSelfObjects(library: SceneLibrary, interaction: Interaction): LibraryObject[] {
  const isOnCanvas = interaction.getTriggers().some(({ object }) => object.type === "CANVAS");
  return isOnCanvas ? library.getAllRecursive() : [...interaction.getAllTriggerObjects()];
}

/** The scene objects that can trigger an interaction; for the canvas, the top-level ones. */
export function getTriggerPlugins(library: SceneLibrary, interaction: Interaction): Plugin[] {
  const references = interaction.getTriggers().map(({ object }) => object);
  if (references.some(({ type }) => type === "CANVAS")) return library.getAll();
  const objects = references.flatMap(({ type, data }) =>
    (type === "PLUGIN" || type === "PLUGIN_SELECTION") && isObjectOrSelection(data) ? getObjects(data) : [],
  );
  return [...new Set(objects)];
}

/** Yields every action of the scene with each of its targets. */
export function* getAims(library: SceneLibrary): Generator<Aim> {
  for (const interaction of library.interactions.getAll()) {
    for (const action of interaction.getActions()) {
      const { type, data } = action.object;
      for (const target of type === "SELF" ? getSelfObjects(library, interaction) : [data]) {
        if (target && typeof target !== "string") yield { interaction, action, target };
      }
    }
  }
}

export function getTransformationState({ additionalData }: InteractionAction): TransformationState | null {
  const state = additionalData.transformation?.data;
  return state instanceof TransformationState ? state : null;
}

/** The look-ats that an action can start: one, or one for each object that "Trigger" can stand for. */
export function getLookAts(library: SceneLibrary, { interaction, action }: Aim) {
  // Look-at actions always have these settings.
  const data = action.additionalData as Required<ActionData>;
  const targets =
    data.lookAtTarget === "Trigger" ? getTriggerPlugins(library, interaction) : [data.lookAtTarget];
  return targets.filter(Boolean).map((target) => ({
    target,
    trackAxis: data.lookAtTrackAxis,
    upAxis: data.lookAtUpAxis,
    billboard: data.billboard,
    duration: data.duration?.value,
    interpolationType: data.interpolationType,
  }));
}

export function toLookAtRecord(object: Plugin, { target, ...settings }: LookAtOptions): LookAtRecord {
  const target_instanceId = typeof target === "string" ? target : target?.instanceId;
  return { object_instanceId: object.instanceId, target_instanceId, ...settings };
}
