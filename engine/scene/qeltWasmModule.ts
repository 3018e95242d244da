import type { Matrix4 } from "../core/math";
import type { QeltBufferGeometry } from "../geometry/triangleArrays/bufferGeometry";

/** Values per triangle corner. */
export interface SimplifiedMesh {
  readonly positions: Float32Array;
  readonly normals: Float32Array;
  readonly uvs: Float32Array;
  /** The vertex ids. Without them, corners at equal positions are one vertex. */
  readonly indices?: Uint32Array;
}

interface UtilityModule {
  /** Lays the triangles of all geometries out in one texture; the matrices place the geometries. */
  unwrapUV(
    vertices: readonly Float32Array[],
    matrices: readonly Matrix4[],
    resolution: number | undefined,
  ): readonly ArrayLike<number>[];
  /** Removes a fraction of a mesh, from 0 to 1. */
  simplifyMesh(geometry: QeltBufferGeometry, fraction: number): SimplifiedMesh;
}

/** Slots for outside modules, which a host may fill. The first simplify modifier that finds its slot empty loads ours. */
export const qeltWasmModule: { [Name in keyof UtilityModule]: UtilityModule[Name] | null } = {
  unwrapUV: null,
  simplifyMesh: null,
};
