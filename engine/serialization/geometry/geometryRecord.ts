/** The JSON half of a stored mesh. The arrays are in a binary, the geometry stream. */
export interface GeometryRecord {
  /** Decides whether the stream is compressed (from 1) and has a table (from 4). Its head decides the rest. */
  readonly version?: number;
  /** The index of the stream in the node's `binaryDependencies`. */
  readonly binNodeDependencyIdx?: number;
  readonly morphTargetCount?: number;
  readonly morphTargetNames?: readonly string[];
  readonly morphTargetHasNormals?: readonly boolean[];
  readonly morphWeights?: readonly number[];

  // Below version 4, these say where the arrays are.
  readonly offset?: number;
  readonly numOfVertices?: number;
  readonly hasNormals?: boolean;
  readonly hasUVs?: boolean;
  readonly hasTangents?: boolean;
  readonly numOfIndices?: number;
  readonly hasVertexIndices?: boolean;
  readonly hasUvIndices?: boolean;
  readonly numOfNgons?: number;
}
