import { ErrorExport } from "../core/errors";
import { downloadBlob } from "../core/files/download";
import type { NamedBlob } from "../core/files/files";
import type { Plugin } from "../scene/plugin/plugin";
import {
  DestinationAR,
  ExportFbxSettings,
  ExportGltfSettings,
  type ExportSettings,
  ExportUSDZSettings,
} from "./exportSettings";
import type { Exporter } from "./model/exportData";
import type { TexturePacker } from "./model/packMaterialTextures";
import type { ExportRequest } from "./model/prepareExport";

/** The way out for 3D files. The preparation and the writers load on first use; an export leaves the scene alone. */
export class ExportController {
  /** Also offers every glTF file that is made for AR as a download. */
  static __debug_download = false;

  /** The cache is the renderer's, which is replaced after a lost context and missing until then. */
  constructor(private readonly getTextureCache: () => TexturePacker | undefined) {}

  /** Resolves with the files, the main one first. */
  async export(request: ExportRequest): Promise<NamedBlob[]> {
    const { settings } = request;
    const [exporter, { prepareExport }] = await Promise.all([
      this.getExporter(settings),
      import("./model/prepareExport"),
    ]);
    const files = await exporter.export(await prepareExport(request, this.getTextureCache));
    const isAR =
      settings instanceof ExportGltfSettings && settings.options.destinationAR !== DestinationAR.NONE;
    if (isAR && ExportController.__debug_download) downloadBlob(files[0].blob, files[0].name);
    return files;
  }

  /** A file for each splat cloud in the objects' trees: named `baseName` if there is one, else after its object. */
  async exportSplats(
    objects: readonly Plugin[],
    format: "SPLAT" | "PLY",
    baseName: string,
  ): Promise<NamedBlob[]> {
    return (await import("./splat/exportSplats")).exportSplats(objects, format, baseName);
  }

  /** A writer serves one export. */
  async getExporter(settings: ExportSettings): Promise<Exporter> {
    const { format } = settings;
    if (format === "OBJ") return new (await import("./obj/exporterWavefront")).ExporterWavefront();
    if (format === "STL") return new (await import("./stl/exporterStl")).ExporterStl();
    if (format === "DAE") return new (await import("./collada/exporterCollada")).ExporterCollada();
    if (settings instanceof ExportGltfSettings)
      return new (await import("./gltf/exporterGltf")).ExporterGltf(format === "GLB", settings.options);
    if (settings instanceof ExportUSDZSettings)
      return new (await import("./usdz/exporterUsdz")).ExporterUSDZ(settings.options);
    const formatType = settings instanceof ExportFbxSettings && settings.formatType;
    if (formatType === "ASCII") return new (await import("./fbx/exporterFbxAscii")).ExporterFbxASCII();
    if (formatType === "Binary") return new (await import("./fbx/exporterFbxBinary")).ExporterFbxBinary();
    throw new ErrorExport(`There is no writer for these settings of the format "${format}".`);
  }
}
