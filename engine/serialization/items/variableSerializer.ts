/*
 * Converts a variable to a node and back. The input is stored as it was entered, so " 2 *  3"
 * keeps its spaces and isn't replaced by its result; the database id comes with the source.
 */
import { Variable } from "../../expressions/variable";
import type { NodeRecord } from "../nodeRecord";
import type { NodeSource } from "../serializer";

export interface VariableNode extends NodeRecord {
  readonly name: string;
  readonly input: string;
}

export class VariableSerializer {
  serializer(variable: Variable): VariableNode {
    return {
      name: variable.getName(),
      input: variable.input,
      instanceId: variable.getInstanceId(),
      nodeDependencies: [],
      referenceDependencies: [],
      binaryDependencies: [],
    };
  }

  deserialize({ id, node, instanceId }: NodeSource<VariableNode>): Variable {
    return new Variable({ databaseId: id, instanceId, name: node.name, input: node.input });
  }
}
