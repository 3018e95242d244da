/*
 * Stores a selection as indices into its list of dependencies and rebuilds it from the loaded
 * objects. Members keep their order in both directions.
 */
import { Plugin } from "../../scene/plugin/plugin";
import { PluginSelection } from "../../scene/selection/pluginSelection";
import { getDependency, type NodeRecord } from "../nodeRecord";
import type { NodeSource } from "../serializer";

export interface PluginSelectionNode extends NodeRecord {
  readonly name: string;
  readonly selectionDependencyIndices: readonly number[];
}

export class PluginSelectionSerializer {
  serializer(selection: PluginSelection): PluginSelectionNode {
    const ids = selection.getObjects().map((object) => object.getDatabaseId());
    // The Set drops repeated ids and keeps the order of first occurrence: ids a, b, a give the
    // dependencies [a, b] and the indices [0, 1, 0].
    const indices = new Map([...new Set(ids)].map((id, index) => [id, index]));
    return {
      name: selection.getName(),
      selectionDependencyIndices: ids.map((id) => indices.get(id) ?? -1),
      nodeDependencies: [...indices.keys()],
      referenceDependencies: [],
      binaryDependencies: [],
      instanceId: selection.getInstanceId(),
    };
  }

  /** Members that didn't load are left out. */
  deserialize({
    id,
    node,
    nodeDependencies = [],
    instanceId,
  }: NodeSource<PluginSelectionNode>): PluginSelection {
    // An empty array adds nothing to the result, so an object that isn't a Plugin is dropped as
    // well.
    const objects = node.selectionDependencyIndices.flatMap(
      (index) => getDependency(nodeDependencies, index, Plugin) ?? [],
    );
    return new PluginSelection(node.name, id, objects, instanceId);
  }
}
