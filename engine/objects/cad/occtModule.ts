import { WebAssemblyModuleHolder } from "../../core/page/wasmModules";

export type CadFormat = "stp" | "igs";

export interface CadMeshingSettings {
  readonly linearDeflection: number;
  readonly linearDeflectionRelative: boolean;
  readonly angularDeflectionDegrees: number;
  readonly minEdgeSize: number;
  readonly internalVerticesMode: boolean;
  readonly controlSurfaceDeflection: boolean;
}

/** One shape as the module encodes it. Projects store it, so that it can be meshed again. */
export interface CadShapeData {
  /** Never changed, and shared between the shapes of one file. */
  readonly data: Uint8Array<ArrayBuffer>;
  readonly uncompressedSize: number;
  /** Which shape of the data is meant; -1 when the importer didn't say. */
  readonly subshapes: number;
}

export interface CadMesh {
  readonly positions: ArrayLike<number>;
  readonly normals: ArrayLike<number>;
  readonly uvs: ArrayLike<number>;
  /** For each face nine indices a triangle: of its positions, its normals and its UVs. */
  readonly indices: readonly ArrayLike<number>[];
}

/** A node of an imported file's assembly tree. */
export interface CadShape {
  readonly name: string;
  readonly translation: readonly [number, number, number];
  readonly rotation: readonly [number, number, number, number];
  readonly scale: number;
  /** The index of an earlier shape, or -1 for a root. */
  readonly parent: number;
  /** Empty for a node that only groups others. */
  readonly shapeData: Uint8Array<ArrayBuffer>;
  readonly shapeDataSizeUncompressed: number;
  readonly subshapes: number;
  /** The lowest and then the highest x, y and z. */
  readonly bbox: readonly number[];
}

/**
 * Reads and meshes CAD shapes off the page's thread. Starting a job returns whether it was accepted. Polling returns null
 * until it is done, then hands out its result once, or throws its error.
 */
export interface OcctModule {
  stepCreateMesh(id: string, shape: CadShapeData, settings: CadMeshingSettings): boolean;
  stepGetMesh(id: string): CadMesh | null;
  stepImportCreateShapes(id: string, format: CadFormat, file: Uint8Array<ArrayBuffer>): boolean;
  stepImportGetShapes(id: string): readonly CadShape[] | null;
  /** From 0 to 1. */
  stepImportGetProgress(id: string): number;
}

export const WebAssemblyModuleOcct = new WebAssemblyModuleHolder<OcctModule>(
  async () => new (await import("./kernel/cadJobs")).CadJobs(),
);
