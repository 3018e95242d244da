/*
 * Converts between a mesh's matrix and the translation, rotation and scale that its record stores.
 * Writing decomposes the matrix and reading composes a new one from the three parts.
 */
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import type { MaterialListRecord } from "../records/materialListRecord";
import {
  deserializeQuaternion,
  deserializeVector3,
  type StoredQuaternion,
  type StoredVector3,
  serializeQuaternion,
  serializeVector3,
} from "../records/valueEncodings";
import type { GeometryRecord } from "./geometryRecord";

interface Placement {
  readonly translation: StoredVector3;
  readonly rotation: StoredQuaternion;
  readonly scale: StoredVector3;
}

/** An entry of a 3D node's `primitives`: a mesh, its placement and, for most kinds, its materials. */
export interface PrimitiveRecord extends Placement, MaterialListRecord {
  readonly geometry: GeometryRecord;
}

export function serializePlacement(matrix = new Matrix4()): Placement {
  const [translation, rotation, scale] = [new Vector3(), new Quaternion(), new Vector3()];
  // The three parts can't express shear, so a sheared matrix wouldn't come back the same.
  matrix.decompose(translation, rotation, scale);
  return {
    translation: serializeVector3(translation),
    rotation: serializeQuaternion(rotation),
    scale: serializeVector3(scale),
  };
}

export function deserializePlacement(placement: Partial<Placement> = {}): Matrix4 {
  // Each missing part falls back to its identity on its own: with only a translation of [1, 2, 3],
  // the result is a pure move.
  const { translation = [0, 0, 0], rotation = [0, 0, 0, 1], scale = [1, 1, 1] } = placement;
  return new Matrix4().compose(
    deserializeVector3(new Vector3(), translation),
    deserializeQuaternion(new Quaternion(), rotation),
    deserializeVector3(new Vector3(), scale),
  );
}
