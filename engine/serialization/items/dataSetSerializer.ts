/*
 * Stores a data set as a node plus at most one binary table, and restores it through the data
 * helper. The table travels beside the node: the node lists the binary's id, while the binary
 * itself is returned as a promise in a parallel list.
 */
import type { DataSet } from "../../expressions/dataSet";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import type { NodeRecord } from "../nodeRecord";
import type { NodeSource, SerializedObject } from "../serializer";

export interface DataSetNode extends NodeRecord {
  readonly name: string;
  /** 0, also without a binary. */
  readonly dataSetIdx: number;
  /** A linked data set stores no table: the loader fetches it. */
  readonly link?: string;
}

export class DataSetSerializer {
  serialize(
    tracker: FileStatisticsTracker,
    dataSet: DataSet,
    helper = new DataSerializerHelper(),
  ): SerializedObject<DataSetNode> {
    const [id, link] = [dataSet.getDatabaseId(), dataSet.getLink()];
    // A link rules out a table. Both binary lists then stay empty and nothing is added to the
    // statistics.
    const table = link ? null : helper.serializeDataSet(dataSet);
    if (table) tracker.datasets.push([id, table.size]);
    return {
      node: {
        name: dataSet.getName(),
        dataSetIdx: 0,
        instanceId: dataSet.getInstanceId(),
        nodeDependencies: [],
        referenceDependencies: [],
        binaryDependencies: table ? [id] : [],
        ...(link && { link }),
      },
      binaryDependencies: table ? [Promise.resolve(table)] : [],
    };
  }

  /** Returns null when the table is missing. */
  deserialize(source: NodeSource<DataSetNode>): DataSet | null {
    const {
      id,
      node,
      instanceId,
      binaryDependencies = [],
      dataDeserializerHelper = new DataDeserializerHelper(),
    } = source;
    // The link goes along with the identity, because a linked data set comes with no binary to
    // read.
    const identity = { id, name: node.name, link: node.link, instanceId };
    return dataDeserializerHelper.deserializeDataSet(
      identity,
      node.binaryDependencies,
      binaryDependencies,
      node.dataSetIdx,
    );
  }
}
