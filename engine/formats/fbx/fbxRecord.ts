export type FbxArray = Uint8Array | Int32Array | Float32Array | Float64Array;

/** Integers are `bigint` only where a number would lose digits. Raw bytes are a `Uint8Array`. */
export type FbxValue = number | bigint | string | FbxArray;

/** What an FBX file is a tree of, in both of its encodings. */
export interface FbxRecord {
  readonly name: string;
  readonly values: FbxValue[];
  readonly children: FbxRecord[];
}
