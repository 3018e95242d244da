/*
 * Matches one report against the interactions, object by object. A candidate has to pass three
 * tests in turn: a matching trigger, a priority no lower than that of the firing already found,
 * and its conditions, with the current object standing in for SELF. The resulting map holds an
 * interaction once, in the order in which it first qualified.
 */
import { Plugin } from "../../scene/plugin/plugin";
import type { DragTransforms } from "../drag/dragTransforms";
import type { ConditionChecker, Interaction } from "../model/interaction";
import type { InteractionCondition } from "../model/interactionCondition";
import type { InteractionTrigger, Replacements } from "../model/interactionTrigger";
import type { InteractionTriggerType, WhileTriggerPhase } from "../model/interactionTypes";
import type { ObjectReference, ObjectTest } from "../model/objectReference";

/** Something that happened, with everything it happened to. */
export interface TriggerReport {
  readonly type: InteractionTriggerType;
  /** Among equally specific triggers, the last of these supplies the trigger object. */
  readonly objects?: readonly ObjectReference[];
  readonly subObject?: ObjectReference;
  readonly transforms?: DragTransforms | null;
  readonly phase?: WhileTriggerPhase;
}

export interface Firing {
  readonly triggerObject: Plugin | null | undefined;
  /** 1 when a trigger on a particular item matched, 0 when only canvas triggers did. */
  readonly priority: 0 | 1;
}

/** Finds the interactions whose triggers match a report and whose conditions hold, in firing order. */
export function selectInteractions(
  interactions: readonly Interaction[],
  { type, objects = [], subObject }: TriggerReport,
  checker: ConditionChecker,
  isObjectValid: ObjectTest | undefined,
): Map<Interaction, Firing> {
  const firings = new Map<Interaction, Firing>();
  // Without objects there is still one pass, with null, so that triggers that need none can match.
  for (const object of objects.length > 0 ? objects : [null]) {
    const triggerObject = getTriggerObject(object);
    const get = () => triggerObject;
    const triggerReplace: Replacements<InteractionTrigger> = { has: isCanvasTrigger, get };
    const conditionReplace: Replacements<InteractionCondition> = { has: isSelfCondition, get };
    const event = { type, object, subObject };

    for (const interaction of interactions) {
      const triggers = interaction.meetsTrigger(event, triggerReplace, isObjectValid);
      if (triggers.length === 0) continue;
      const priority = triggers.every(isCanvasTrigger) ? 0 : 1;
      // An equal priority may replace the earlier firing, a lower one can't: if left and then
      // group match only a canvas trigger, group wins, but a 1 for left outlasts a 0 for group.
      // Conditions come last, so an object that fails them leaves the earlier firing in place.
      if (priority < (firings.get(interaction)?.priority ?? 0)) continue;
      if (interaction.meetsEveryCondition(checker, conditionReplace))
        firings.set(interaction, { triggerObject, priority });
    }
  }
  return firings;
}

/**
 * Null means that the report has no typed object, undefined that it has one that isn't a scene
 * object, such as the background.
 */
function getTriggerObject(object: ObjectReference | null): Plugin | null | undefined {
  if (object?.type === undefined) return null;
  return object.type === "PLUGIN" && object.data instanceof Plugin ? object.data : undefined;
}

function isCanvasTrigger({ object }: InteractionTrigger): boolean {
  return object.type === "CANVAS";
}

function isSelfCondition({ object }: InteractionCondition): boolean {
  return object.type === "SELF";
}
