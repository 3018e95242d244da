import type { Matrix4 } from "../../core/math";
import type { FbxDocument, FbxObject } from "./fbxDocument";

/** A bone's part in a skin. */
export interface FbxCluster {
  readonly object: FbxObject;
  /** The control points that the bone moves, and how much. */
  readonly indices: ArrayLike<number>;
  readonly weights: ArrayLike<number>;
  /** The inverse of the bone's world matrix at binding time; binding a mesh multiplies its own matrix in. */
  readonly boneInverse: Matrix4;
}

export interface FbxMorphChannel {
  readonly name: string;
  readonly initialWeight: number;
  readonly shape: FbxObject | undefined;
}

/** By their deformer objects. */
export interface FbxDeformers {
  readonly skeletons: ReadonlyMap<FbxObject, readonly FbxCluster[]>;
  readonly morphTargets: ReadonlyMap<FbxObject, readonly FbxMorphChannel[]>;
}

/** When one deformer can't be read, the file imports without any. */
export function parseDeformers(document: FbxDocument): FbxDeformers {
  const parseAll = <T>(attrType: string, label: string, parse: (deformer: FbxObject) => T) => {
    const deformers = document.getAll("Deformer").filter((deformer) => deformer.attrType === attrType);
    if (deformers.some(({ parents }) => parents.length > 1))
      console.warn(`${label} attached to more than one geometry is not supported.`);
    return new Map(deformers.map((deformer) => [deformer, parse(deformer)]));
  };
  try {
    return {
      skeletons: parseAll("Skin", "Skeleton", parseSkeleton),
      morphTargets: parseAll("BlendShape", "Morph target", parseMorphTargets),
    };
  } catch (error) {
    console.warn("The skins and morph targets of the file are left out:", error);
    return { skeletons: new Map(), morphTargets: new Map() };
  }
}

function parseSkeleton(skin: FbxObject): FbxCluster[] {
  return skin
    .getChildren("Deformer")
    .filter(({ attrType }) => attrType === "Cluster")
    .map((object) => ({
      object,
      indices: object.getArray("Indexes") ?? [],
      weights: object.getArray("Weights") ?? [],
      boneInverse: object.getMatrix("TransformLink").invert(),
    }));
}

function parseMorphTargets({ children }: FbxObject): FbxMorphChannel[] {
  if (children.some(({ object }) => object.attrType !== "BlendShapeChannel")) return [];
  return children.map(({ object: channel }) => ({
    name: channel.attrName,
    initialWeight: (channel.getNumber("DeformPercent") ?? 0) / 100,
    shape: channel.children.find(({ relationship }) => relationship === undefined)?.object,
  }));
}
