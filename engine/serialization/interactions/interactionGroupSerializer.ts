/*
 * Stores an interaction group as a node with its name and open state. The dependency lists stay
 * empty, because nothing in the node points to another item.
 */
import { InteractionGroup } from "../../interactions/model/interactionGroup";
import type { NodeRecord } from "../nodeRecord";
import { readSwitch } from "../records/fieldTable";

export interface InteractionGroupNode extends NodeRecord {
  readonly name: string;
  readonly open?: boolean;
}

/** Writes and reads "interaction_group" nodes. Their members name them, not the other way round. */
export class InteractionGroupSerializer {
  serializer(group: InteractionGroup): InteractionGroupNode {
    return {
      name: group.getName(),
      open: group.open,
      binaryDependencies: [],
      nodeDependencies: [],
      referenceDependencies: [],
      instanceId: group.getInstanceId(),
    };
  }

  deserialize(
    id: string,
    { name, open }: InteractionGroupNode,
    instanceId?: string | null,
  ): InteractionGroup {
    // A node without the field gives an open group; a stored false keeps it closed.
    return new InteractionGroup(name, id, readSwitch(open, true), instanceId);
  }
}
