/*
 * Converts an event to a node with its name and instance id, and back. The database id isn't in
 * the node but comes with the source.
 */
import { QeltEvent } from "../../core/model/qeltEvent";
import type { NodeRecord } from "../nodeRecord";
import type { NodeSource } from "../serializer";

export interface QeltEventNode extends NodeRecord {
  readonly name?: string;
}

export class QeltEventSerializer {
  serializer(event: QeltEvent): QeltEventNode {
    return {
      name: event.getName(),
      nodeDependencies: [],
      referenceDependencies: [],
      binaryDependencies: [],
      instanceId: event.getInstanceId(),
    };
  }

  deserialize({ id, node, instanceId }: NodeSource<QeltEventNode>): QeltEvent {
    // Null and a missing name both reach the constructor as undefined.
    return new QeltEvent(node.name ?? undefined, id, instanceId);
  }
}
