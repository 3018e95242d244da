/*
 * Turns a second UV set of one geometry into a node with at most one binary, and back. The node
 * refers to everything by position: materialIdx and pluginIdx point into nodeDependencies, uvsIdx
 * into the node's own binaryDependencies. The indices written as constants therefore have to match
 * the order in which the ids are listed next to them.
 */
import { GeometryUV1Data } from "../../library/collections/geometryUV1Data";
import { MaterialInterface } from "../../materials/materialInterface";
import { Plugin } from "../../scene/plugin/plugin";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { getDependency, type NodeRecord } from "../nodeRecord";
import type { NodeSource, SerializedObject } from "../serializer";

export interface GeometryUV1DataNode extends NodeRecord {
  readonly materialIdx: number;
  readonly pluginIdx: number;
  /** The binary is the bare floats, two per triangle corner. */
  readonly uvsIdx: number;
  readonly instanceIdExtension: string;
}

export class GeometryUV1DataSerializer {
  serialize(tracker: FileStatisticsTracker, data: GeometryUV1Data): SerializedObject<GeometryUV1DataNode> {
    const { material, originalPlugin, instanceIdExtension } = data;
    const uvs = data.getUVs() as Float32Array<ArrayBuffer> | null;
    // Null and an empty array both give no blob; uvsIdx is then -1 and both binary lists are
    // empty.
    const blob = uvs?.length ? new Blob([uvs]) : null;
    // Only a set with a blob enters the statistics, with its size in bytes: one corner, two
    // floats, counts as 8.
    if (blob) tracker.uv1s.push([`${originalPlugin.getName()} ${instanceIdExtension}`, blob.size]);
    return {
      node: {
        materialIdx: 0,
        pluginIdx: 1,
        uvsIdx: blob ? 0 : -1,
        instanceIdExtension,
        nodeDependencies: [material.getDatabaseId(), originalPlugin.getDatabaseId()],
        referenceDependencies: [],
        binaryDependencies: blob ? [data.getDatabaseId()] : [],
        instanceId: data.getInstanceId(),
      },
      binaryDependencies: blob ? [Promise.resolve(blob)] : [],
    };
  }

  /** Returns null when the material or the object that the UVs belong to didn't load. */
  deserialize(source: NodeSource<GeometryUV1DataNode>): GeometryUV1Data | null {
    const { node, nodeDependencies = [], binaryDependencies = [] } = source;
    const material = getDependency(nodeDependencies, node.materialIdx, MaterialInterface);
    const plugin = getDependency(nodeDependencies, node.pluginIdx, Plugin);
    if (material === null || plugin === null) return null;
    const helper = source.dataDeserializerHelper ?? new DataDeserializerHelper();
    // The ids come from the node and the loaded bytes from the source; uvsIdx is -1 for a node
    // that was written without UVs.
    const uvs = helper.deserializeGeometryUV1Data(node.binaryDependencies, binaryDependencies, node.uvsIdx);
    return new GeometryUV1Data(material, plugin, node.instanceIdExtension, uvs, source.id, source.instanceId);
  }
}
