/*
 * Converts an object's UV0 projection, and the UVs computed for it, to plain records and back. The
 * projection record stands alone, while the record of computed UVs only makes sense next to a list
 * of reference ids. Writing UVs adds ids to that list and stores their positions; reading looks
 * the positions up, so both directions need the list in the same order.
 */
import { Quaternion, Vector3 } from "../../core/math";
import { isOneOf } from "../../interactions/model/interactionTypes";
import type { Plugin } from "../../scene/plugin/plugin";
import type { UnwrappedUVs } from "../../scene/uvProjection/uv0Packing";
import {
  type ProjectionTransform,
  ProjectionType,
  type UV0Projection,
} from "../../scene/uvProjection/uv0Projection";
import { addDependency } from "../nodeRecord";
import {
  deserializeQuaternion,
  deserializeVector3,
  type StoredQuaternion,
  type StoredVector3,
  serializeQuaternion,
  serializeVector3,
} from "./valueEncodings";

/** How an object projects the first UV set of its geometries. */
export interface UVMappingNode {
  readonly type: UV0Projection["type"];
  readonly align: UV0Projection["align"];
  /**
   * Left out when the projection has no position. An empty object here reads as no transform.
   */
  readonly transform?: {
    readonly position: StoredVector3;
    readonly orientation: StoredQuaternion;
    readonly scale: StoredVector3;
  };
  readonly unwrappingAndPacking?: { readonly resolution?: number; readonly newUnwrapper?: boolean };
}

/** UVs that took long to compute, by the index of their object among the references of the node. */
export interface UnwrappedUV0Node {
  /**
   * An entry without an index can't be tied to an object, so reading drops it.
   */
  readonly uvs: readonly { readonly index?: number; readonly uvs: readonly number[] }[];
}

export function serializeUV0Mapping(uvMapping: UV0Projection | null): UVMappingNode | null {
  if (uvMapping === null) return null;
  const { type, align, transform, unwrappingAndPacking } = uvMapping;
  return {
    type,
    align,
    ...(isPlacement(transform) && {
      transform: {
        position: serializeVector3(transform.position),
        orientation: serializeQuaternion(transform.orientation),
        scale: serializeVector3(transform.scale),
      },
    }),
    ...(unwrappingAndPacking && {
      unwrappingAndPacking: {
        resolution: unwrappingAndPacking.resolution,
        newUnwrapper: unwrappingAndPacking.newUnwrapper,
      },
    }),
  };
}

/**
 * Judges by the position alone: a transform that has one is expected to have an orientation and a
 * scale too.
 */
function isPlacement(transform: UV0Projection["transform"]): transform is ProjectionTransform {
  return transform?.position !== undefined;
}

/** For objects that can have a projection. UVs of the older packer aren't stored, so they are requested again. */
export function deserializeUVMapping(
  object: Plugin,
  { uvMapping }: { uvMapping?: UVMappingNode | null },
): void {
  // A missing record, or a type that isn't among the projection types, leaves the object's
  // projection as it is.
  if (!uvMapping || !isOneOf(ProjectionType, uvMapping.type)) return;
  const { type, align, transform, unwrappingAndPacking } = uvMapping;
  object.setUV0Projection({
    type,
    align,
    // Some projects have an empty record.
    transform: transform?.position && {
      position: deserializeVector3(new Vector3(), transform.position),
      orientation: deserializeQuaternion(new Quaternion(), transform.orientation),
      scale: deserializeVector3(new Vector3(), transform.scale),
    },
    unwrappingAndPacking: unwrappingAndPacking && {
      requestedUpdate: !unwrappingAndPacking.newUnwrapper,
      resolution: unwrappingAndPacking.resolution,
      newUnwrapper: unwrappingAndPacking.newUnwrapper ?? false,
    },
  });
}

export function serializeUnwrappedUV0Data(
  unwrappedUVs: UnwrappedUVs,
  referenceDependencies: string[],
): UnwrappedUV0Node {
  // Filters before the ids are added below, so an entry that is left out adds no reference.
  const entries = [...unwrappedUVs].filter(([id]) => id !== "");
  // The spread makes a plain array, because JSON would turn a Float32Array into an object with
  // index keys.
  return {
    uvs: entries.map(([id, uvs]) => ({ index: addDependency(referenceDependencies, id), uvs: [...uvs] })),
  };
}

export function deserializeUnwrappedUV0Data(
  node: UnwrappedUV0Node,
  referenceDependencies: readonly string[],
): UnwrappedUVs {
  const unwrappedUVs = new Map<string, Float32Array>();
  for (const { index, uvs } of node.uvs) {
    // With references ["a", "b"], index 1 gives "b", while index 2 gives undefined and the entry
    // is skipped. If two entries name one id, the later one wins.
    const id = index === undefined ? "" : referenceDependencies[Number(index)];
    if (id) unwrappedUVs.set(id, new Float32Array(uvs));
  }
  return unwrappedUVs;
}
