import { Matrix3, Matrix4, Vector2, Vector3, Vector4 } from "../math";
import { AppContext } from "../settings/appContext";
import { type DeferredLib, deferredLibImports, deferredLibs } from "./deferredLibs";
import { type ModuleFactory, withVendorFiles } from "./moduleFactory";
import { importDeferredModule, initImportMap } from "./moduleLoader";
import { getModuleLoaderUrl } from "./scriptLoading";

/** The types with which a module builds its results, so that they are the engine's own values. */
const CONSTRUCTORS = { Vector2, Vector3, Vector4, Matrix3, Matrix4 };

interface WebAssemblyModule {
  setConstructorTable(constructors: typeof CONSTRUCTORS): void;
}

/**
 * Loads one of the engine's heavy modules when it is first asked for, and keeps it. A module is TypeScript behind a dynamic
 * import, so that the build splits it off and it runs in Node too. Its holder lies beside it:
 *
 *   export const WebAssemblyModuleDecals = new WebAssemblyModuleHolder(() => import("./generateDecal"));
 */
export class WebAssemblyModuleHolder<Module> {
  private module: Module | null = null;
  private loading: Promise<Module> | null = null;

  constructor(private readonly load: () => Promise<Module>) {}

  /** Rejects when the module can't be loaded; the next call tries again. */
  get(): Promise<Module> {
    this.loading ??= this.load().then(
      (module) => (this.module = module),
      (error) => {
        this.loading = null;
        throw error;
      },
    );
    return this.loading;
  }

  /** The module, or null while it isn't there: for code that runs every frame and can't wait. */
  getSync(): Module | null {
    return this.module;
  }

  isReady(): boolean {
    return this.module !== null;
  }
}

/** Starts a module from its glue script in the vendor folder. */
async function loadGlue<Module extends WebAssemblyModule>(
  glue: DeferredLib,
  workerScript?: string,
): Promise<Module> {
  const { assetsPath } = AppContext.conf;
  await initImportMap({ imports: deferredLibImports(assetsPath), loaderUrl: getModuleLoaderUrl(assetsPath) });
  const createModule = await importDeferredModule<ModuleFactory<Module>>(glue);
  if (createModule === undefined) throw new Error(`The module ${glue} can't be loaded`);
  const module = await withVendorFiles(createModule, workerScript)();
  module.setConstructorTable(CONSTRUCTORS);
  return module;
}

export interface CadMeshingSettings {
  readonly linearDeflection: number;
  readonly linearDeflectionRelative: boolean;
  readonly angularDeflectionDegrees: number;
  readonly minEdgeSize: number;
  readonly internalVerticesMode: boolean;
  readonly controlSurfaceDeflection: boolean;
}

export interface CadMesh {
  readonly positions: ArrayLike<number>;
  readonly normals: ArrayLike<number>;
  readonly uvs: ArrayLike<number>;
  /** For each face nine indices a triangle: of its positions, its normals and its texture points. */
  readonly indices: readonly ArrayLike<number>[];
}

export interface CadShape {
  readonly name: string;
  readonly translation: readonly [number, number, number];
  readonly rotation: readonly [number, number, number, number];
  readonly scale: number;
  /** The index of the parent shape, -1 for a root. */
  readonly parent: number;
  readonly shapeData: Uint8Array;
  readonly shapeDataSizeUncompressed: number;
  readonly subshapes: number;
  /** The lowest and the highest corner. */
  readonly bbox: readonly [number, number, number, number, number, number];
}

/** Reads and meshes CAD shapes in workers: jobs are submitted and polled. */
export interface OcctModule extends WebAssemblyModule {
  /** False while the module can't take the job. */
  stepCreateMesh(
    id: string,
    shape: Uint8Array,
    uncompressedSize: number,
    settings: CadMeshingSettings,
  ): boolean;
  stepGetMesh(id: string): CadMesh | null | undefined | false;
  stepImportCreateShapes(id: string, format: "stp" | "igs", file: Uint8Array): boolean;
  stepImportGetShapes(id: string): readonly CadShape[] | null | undefined;
  stepImportGetProgress(id: string): number;
}

export const WebAssemblyModuleOcct = new WebAssemblyModuleHolder(() =>
  loadGlue<OcctModule>(deferredLibs.QELT_WASM_OCCT_GLUE, "qelt-wasm-occt.js"),
);
