import { Matrix4 } from "../../core/math";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { FbxTransformData } from "./fbxTransform";

/** A model of the file. One with several parents is in the `children` of each. */
export abstract class FbxNode {
  readonly children = new Set<FbxNode>();
  matrix = new Matrix4();
  transformData: FbxTransformData | null = null;

  constructor(readonly name: string) {}
}

export class FbxGroupNode extends FbxNode {}

export class FbxBoneNode extends FbxNode {}

/** The joints of a skin; a cluster that no model hangs under has no bone. */
export type FbxSkeleton = readonly {
  readonly bone: FbxBoneNode | undefined;
  readonly boneInverse: Matrix4;
}[];

export class FbxMeshNode extends FbxNode {
  skeleton: FbxSkeleton | null = null;

  constructor(
    name: string,
    /** One per material. */
    readonly parts: readonly { readonly geometry: QeltBufferGeometry; readonly material: MaterialPBR }[],
    readonly morphNames: readonly string[],
  ) {
    super(name);
  }
}
