import { ErrorImport } from "../core/errors";
import type { FileData, NamedBlob } from "../core/files/files";
import type { SceneLibrary } from "../library/sceneLibrary";
import type { QeltImportType } from "../loading/load/importType";
import type { ProjectLoader } from "../loading/projectLoader";
import {
  CAD_EXTENSIONS,
  GEOMETRY_EXTENSION,
  PROJECT_EXTENSIONS,
  SPLAT_EXTENSIONS,
  TEXTURE_FILE_EXTENSIONS,
} from "./extensions";
import { importProjectFile } from "./importProjectFile";
import type { ImportResult } from "./importResult";
import type { ImporterBase } from "./model/importerBase";

export interface ImportRequest {
  readonly file: FileData;
  /** Every file of the import: buffers, images and material libraries are looked up here. */
  readonly allFiles: readonly NamedBlob[];
  readonly mode: QeltImportType;
  readonly library: SceneLibrary;
  readonly qeltLoader: ProjectLoader;
  /** A route that changes the library itself checks this right before it does. */
  readonly signal?: AbortSignal;
}

/** Resolves with what the manager is to add to the library, if anything. */
type ImportFunction = (request: ImportRequest) => Promise<ImportResult> | Promise<void>;

const withImporter =
  (load: () => Promise<new () => ImporterBase>): ImportFunction =>
  async ({ allFiles, file, library }) => {
    const Importer = await load().catch((cause) => {
      throw new ErrorImport("The importer could not be loaded. Check your connection and try again.", {
        cause,
      });
    });
    return new Importer().importFile(
      allFiles,
      file,
      (text, _isWarning, isMissingFiles, isUnreadableImages) => {
        if (isMissingFiles)
          library.importWarningCb({ title: "Import the model together with its files", text });
        if (isUnreadableImages)
          library.importWarningCb({ title: "Save the model's images as PNG or JPEG", text });
      },
    );
  };

const importGltf = withImporter(async () => (await import("./gltf/gltfImporter")).GltfImporter);

/**
 * Who imports which extensions; nobody reads "usdz" yet. All but projects, which every viewer opens, load on first use.
 */
export const IMPORT_ROUTES: readonly (readonly [extensions: readonly string[], ImportFunction | null])[] = [
  [["svg"], async ({ file }) => (await import("./importSvgFile")).importSvgFile(file)],
  [["gltf", "gltf2"], importGltf],
  [["fbx"], withImporter(async () => (await import("./fbx/fbxImporter")).FbxImporter)],
  [["glb"], importGltf],
  [["stl"], withImporter(async () => (await import("./stl/stlImporter")).StlImporter)],
  [["obj"], withImporter(async () => (await import("./obj/objImporter")).ObjImporter)],
  [
    ["hdr", "exr"],
    async ({ file, library, signal }) =>
      (await import("./importHdrFile")).importHdrFile(file, library.rendererSettings.background.hdrOptions, {
        signal,
      }),
  ],
  [["usdz"], null],
  [
    CAD_EXTENSIONS,
    async ({ file, library, signal }) =>
      new (await import("./cad/stepImporter")).StepImporter().import(file, library, { signal }),
  ],
  [PROJECT_EXTENSIONS, importProjectFile],
  [SPLAT_EXTENSIONS, async ({ file }) => (await import("./splat/importSplatFile")).importSplatFile(file)],
  [[GEOMETRY_EXTENSION], async ({ file }) => (await import("./importGeometryFile")).importGeometryFile(file)],
  [
    TEXTURE_FILE_EXTENSIONS,
    async ({ file, library }) =>
      (await import("./importTextureFile")).importTextureFile(file, library.getTextures().getAll()),
  ],
];

/** The formats of models, scenes and projects. Textures and the engine's own geometry files have routes, too. */
export const SUPPORTED_IMPORT_EXTENSIONS: ReadonlySet<string> = new Set(
  IMPORT_ROUTES.flatMap(([extensions]) => extensions).filter(
    (extension) => extension !== GEOMETRY_EXTENSION && !TEXTURE_FILE_EXTENSIONS.includes(extension),
  ),
);
