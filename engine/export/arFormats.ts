import { DestinationAR, ExportGltfSettings, type ExportSettings, ExportUSDZSettings } from "./exportSettings";

export const AR_FOLDER_NAMES = { ANDROID: "android", IOS: "ios", AR_BUTTON: "arButton" } as const;
/** The platform serves an AR file at this path, followed by the file's own. */
export const AR_DATA_PATH = "/ar/data";

/** The file that each kind of phone shows. */
export type ArFormat = "glb" | "usdz";

/** Without a published id, the files are the project's own. */
export function getArFileRef(
  format: ArFormat,
  modelId: string,
  publishedId = modelId,
  configurationId?: string,
) {
  const folder = `/${modelId}/${format === "usdz" ? AR_FOLDER_NAMES.IOS : AR_FOLDER_NAMES.ANDROID}`;
  const baseName = configurationId ? `${publishedId}_${configurationId}` : publishedId;
  return { format, folder, baseName, path: `${folder}/${baseName}.${format}` };
}
export type ArFileRef = ReturnType<typeof getArFileRef>;

export interface ArExportOptions
  extends Partial<Pick<ExportSettings, "unitScale" | "scaleFactor" | "applyParentMatrix">> {
  /** For USDZ. */
  readonly moveToCenter?: boolean;
  /** The project's own files are made once and in full quality; a visitor waits for those of a configuration. */
  readonly purpose: "project" | "configuration";
}

const defaultARTextureSettings = { maxSize: 4096, qualityLevel: 1, bakeValue: false };

export function createArExportSettings(
  format: ArFormat,
  { purpose, moveToCenter, ...scaling }: ArExportOptions,
): ExportSettings {
  const isProject = purpose === "project";
  const common = {
    ...scaling,
    textureSettings: { ...defaultARTextureSettings, ...(!isProject && { qualityLevel: 0.8 }) },
  };
  if (format === "usdz") {
    const options = { destinationAR: DestinationAR.IOS, useOnlyExportableMaterials: true, moveToCenter };
    return new ExportUSDZSettings("USDZ", options, common);
  }
  const options = {
    destinationAR: DestinationAR.ANDROID,
    useOnlyExportableMaterials: true,
    includeCamera: isProject,
    lightMapEnvironmentBaked: isProject,
    arAndroidForcePreserveAnimations: !isProject,
  };
  return new ExportGltfSettings("GLB", options, common);
}
