import type { Matrix4 } from "../../../core/math";
import type { FlattenedGeometryBake } from "../../../core/model/geometryBake";
import { WebAssemblyModuleHolder } from "../../../core/page/wasmModules";

export interface BooleanOperand {
  readonly geometries: readonly FlattenedGeometryBake[];
  /** See `getOperationNumber`. */
  readonly operation: number;
}

/** Values per triangle corner. */
export interface BooleanMesh {
  readonly positions: Float32Array;
  readonly normals: Float32Array;
  readonly uvs: Float32Array;
  /** The triangles of each polygon. */
  readonly triangulation: number[][];
  /** The leaf whose material the mesh takes. */
  readonly source: FlattenedGeometryBake;
  readonly matrix: Matrix4;
}

export interface BooleanModule {
  /**
   * Applies the operands to the base, in order. The result is one closed mesh for each object of the base. With
   * `separateByMaterial` it is split by the objects that its surfaces come from instead.
   *
   * Meshes that aren't closed take no part and are reported. Those of the base, and of operands that would be added to
   * it, are in the result as they are.
   */
  evalBoolean(
    baseGeometries: readonly FlattenedGeometryBake[],
    booleanGeometries: readonly BooleanOperand[],
    separateByMaterial: boolean,
    onOpenMesh?: (leaf: FlattenedGeometryBake) => void,
  ): readonly BooleanMesh[];
}

export const WebAssemblyModuleBoolean = new WebAssemblyModuleHolder<BooleanModule>(() =>
  import("./evalBoolean").then(({ createBooleanModule }) => createBooleanModule()),
);
