/*
 * Turns interactions into storable nodes and rebuilds them in two passes. Writing collects what
 * the group, triggers, conditions and actions refer to in two shared lists, and the parts store
 * positions in those lists. The first reading pass builds the interaction from node dependencies.
 * The second, run on the same stored node, fills in the references of conditions and actions,
 * which may point at nodes that did not exist during the first.
 */
import { Interaction } from "../../interactions/model/interaction";
import { InteractionConditionGroup } from "../../interactions/model/interactionConditionGroup";
import { InteractionGroup } from "../../interactions/model/interactionGroup";
import { type Dependencies, getDependency, getOrAddDependencyIndex, type NodeRecord } from "../nodeRecord";
import { deserializeAction, loadActionReferences, type StoredAction, serializeAction } from "./actionRecords";
import {
  deserializeCondition,
  loadConditionReferences,
  type StoredCondition,
  serializeCondition,
} from "./conditionRecords";
import type { EventVariableRegistry } from "./eventVariableRegistry";
import type { NodeLists } from "./referenceRecords";
import { deserializeTrigger, type StoredTrigger, serializeTrigger } from "./triggerRecords";

export interface InteractionNode extends NodeRecord {
  readonly name: string;
  readonly groupDepenecyIdx?: number;
  readonly triggers?: readonly StoredTrigger[];
  /** Groups, of which all have to hold. */
  readonly conditions?: readonly (readonly StoredCondition[])[];
  readonly actions?: readonly StoredAction[];
}

/** Writes and reads "interaction" nodes. What a part's type can't use of a stored record gives way to the defaults. */
export class InteractionSerializer {
  serializer(interaction: Interaction): InteractionNode {
    // All parts of the node share these two arrays, since a stored index only has meaning within
    // the arrays that are spread into the node below. A separate list for each part would make
    // indexes collide.
    const lists: NodeLists = { nodeDependencies: [], referenceDependencies: [] };
    return {
      name: interaction.getName(),
      groupDepenecyIdx: getOrAddDependencyIndex(interaction.getGroup(), lists.nodeDependencies),
      triggers: interaction.getTriggers().map((trigger) => serializeTrigger(trigger, lists)),
      conditions: interaction
        .getConditions()
        .map((group) => group.getConditions().map((condition) => serializeCondition(condition, lists))),
      actions: interaction.getActions().map((action) => serializeAction(action, lists)),
      ...lists,
      binaryDependencies: [],
      instanceId: interaction.getInstanceId(),
    };
  }

  /** Throws when a part has a type that this version doesn't know. */
  deserialize(
    id: string,
    data: InteractionNode,
    nodeObjects: Dependencies,
    instanceId: string | null | undefined,
    eventVariables: EventVariableRegistry,
  ): Interaction {
    const { triggers = [], conditions = [], actions = [] } = data;
    // True as soon as one of the triggers is ON_LOAD, even among others, and handed to every
    // action. It is read from the stored types, so it doesn't depend on the triggers built below.
    const runsOnLoad = triggers.some(({ type }) => type === "ON_LOAD");
    return new Interaction(data.name, {
      databaseId: id,
      instanceId,
      group: getDependency(nodeObjects, data.groupDepenecyIdx, InteractionGroup),
      triggers: triggers.map((stored) => deserializeTrigger(stored, nodeObjects)),
      conditionGroups: conditions.map(
        (group) =>
          new InteractionConditionGroup(
            group.map((stored) => deserializeCondition(stored, nodeObjects, eventVariables)),
          ),
      ),
      actions: actions.flatMap((stored) =>
        deserializeAction(stored, nodeObjects, eventVariables, runsOnLoad),
      ),
    });
  }

  /** The second pass, once every node exists. Parts that were added or deleted since the first are left alone. */
  loadReferences(
    { conditions = [], actions = [] }: InteractionNode,
    interaction: Interaction,
    referenceObjects: Dependencies,
  ): void {
    const groups = interaction.getConditions();
    // Stored and live conditions are paired by position alone. With 2 stored groups and 3 live
    // ones the pairing is unsure, so no condition gets its references. Within a group, a live
    // condition beyond the end of the stored list finds undefined and is skipped.
    if (groups.length === conditions.length) {
      for (const [g, group] of groups.entries()) {
        group.forEachCondition((condition, c) => {
          if (conditions[g][c]) loadConditionReferences(conditions[g][c], condition, referenceObjects);
        });
      }
    }
    loadActionReferences(actions, interaction.getActions(), referenceObjects);
  }
}
