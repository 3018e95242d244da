/*
 * Builds current interactions from an older, simpler node format. The first pass maps the stored
 * trigger and event types to triggers and at most one action, still without its object. The second
 * pass looks up that object among the reference dependencies and attaches it to the action.
 */
import { Interaction } from "../../interactions/model/interaction";
import { InteractionAction } from "../../interactions/model/interactionAction";
import { InteractionTrigger } from "../../interactions/model/interactionTrigger";
import type { InteractionTriggerType } from "../../interactions/model/interactionTypes";
import { Plugin } from "../../scene/plugin/plugin";
import { UserInterface } from "../../ui/model/userInterface";
import type { Dependencies } from "../nodeRecord";

export interface LegacyInteractionNode {
  readonly name: string;
  readonly triggers?: readonly { readonly type: string }[];
  /** `objectIndex` points into `referenceDependencies`. */
  readonly events?: readonly { readonly type: string; readonly objectIndex?: number }[];
}

/**
 * One stored type can become several triggers: "HOVER" yields one for entering and one for
 * leaving. A type that isn't listed, or a missing trigger, yields undefined, so the interaction is
 * created without a trigger list.
 */
const TRIGGERS: ReadonlyMap<string | undefined, readonly InteractionTriggerType[]> = new Map([
  ["CLICK", ["ON_CLICK"]],
  ["HOVER", ["ON_MOUSE_ENTER", "ON_MOUSE_EXIT"]],
]);

/** Reads the retired "interactions" nodes, of which only the first trigger and the first event count. */
export class LegacyInteractionSerializer {
  deserialize(
    id: string,
    { name, triggers, events }: LegacyInteractionNode,
    _nodeObjects: Dependencies,
    instanceId?: string | null,
  ): Interaction {
    return new Interaction(name, {
      databaseId: id,
      instanceId,
      triggers: TRIGGERS.get(triggers?.[0]?.type)?.map((type) => new InteractionTrigger(type)),
      actions: events?.[0]?.type === "TOGGLE_VISIBILITY" ? [new InteractionAction("VISIBILITY_TOGGLE")] : [],
    });
  }

  loadReferences(
    { events }: LegacyInteractionNode,
    interaction: Interaction,
    referenceObjects: Dependencies,
  ): void {
    for (const [index, action] of interaction.getActions().entries()) {
      // A missing event or index becomes -1, which finds nothing in the list. The action then
      // keeps the object it has, as it does for an item of any other class.
      const data = referenceObjects[events?.[index]?.objectIndex ?? -1];
      if (data instanceof Plugin) action.object = { type: "PLUGIN", data };
      else if (data instanceof UserInterface) action.object = { type: "UI", data };
    }
  }
}
