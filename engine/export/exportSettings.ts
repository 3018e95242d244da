export const Export3DFormats = {
  OBJ: "OBJ",
  GLTF: "GLTF",
  GLB: "GLB",
  DAE: "DAE",
  USDZ: "USDZ",
  FBX: "FBX",
  STL: "STL",
  /** Like `PLY`, for gaussian splats only. */
  SPLAT: "SPLAT",
  PLY: "PLY",
} as const;
export type Export3DFormats = keyof typeof Export3DFormats;

/** The AR viewer that a file is made for. */
export const DestinationAR = { NONE: "NONE", ANDROID: "ANDROID", IOS: "IOS" } as const;
export type DestinationAR = keyof typeof DestinationAR;

export interface ExportTextureSettings {
  /** The longest side in pixels; -1 for no limit. */
  readonly maxSize: number;
  /** From 0 to 1. Below 1, images are encoded anew, the opaque ones as JPEG. */
  readonly qualityLevel: number;
  /** Multiplies the factors of a material into its textures. */
  readonly bakeValue: boolean;
}

/** Options are never completed from the defaults: a missing flag is off. */
export interface ExportSceneOptions {
  readonly destinationAR: DestinationAR;
  readonly useOnlyExportableMaterials?: boolean;
  readonly includeCamera?: boolean;
}

export interface ExportGltfOptions extends ExportSceneOptions {
  /** Draco. */
  readonly compression?: boolean;
  readonly lightMap?: boolean;
  /** Rectangle, tube and hemisphere lights, in an extension of our own. */
  readonly additionalLights?: boolean;
  readonly bakeTransformations?: boolean;
  readonly lightMapEnvironmentBaked?: boolean;
  /** An AR export without animations keeps its geometries and materials shared. */
  readonly arAndroidForcePreserveAnimations?: boolean;
  /** Every variant of the object switchers. */
  readonly exportAll?: boolean;
}

export interface ExportUSDZOptions extends ExportSceneOptions {
  /** Centres the export horizontally. */
  readonly moveToCenter?: boolean;
}

export const defaultTextureSettings: ExportTextureSettings = {
  maxSize: -1,
  qualityLevel: 1,
  bakeValue: false,
};

export const defaultGltfOptions: ExportGltfOptions = {
  compression: false,
  lightMap: false,
  additionalLights: false,
  useOnlyExportableMaterials: true,
  includeCamera: true,
  bakeTransformations: false,
  lightMapEnvironmentBaked: false,
  destinationAR: DestinationAR.NONE,
  arAndroidForcePreserveAnimations: false,
};

export const defaultUSDZOptions: ExportUSDZOptions = {
  destinationAR: DestinationAR.NONE,
  useOnlyExportableMaterials: true,
  includeCamera: true,
  moveToCenter: false,
};

type CommonSettings = Partial<Omit<ExportSettings, "format">>;

/** What every format needs, and all that OBJ, DAE and STL do. */
export class ExportSettings {
  readonly textureSettings: ExportTextureSettings;
  /** Keeps objects where they are in the world, although their parents aren't exported. */
  readonly applyParentMatrix: boolean;
  /** Drops the UV sets that no texture uses. */
  readonly exportOnlyUsedUVs: boolean;
  /** Except for glTF, this includes every variant of the object switchers. */
  readonly useHiddenGeometries: boolean;
  /** Times `scaleFactor`, the size of the scene in the file. */
  readonly unitScale: number;
  readonly scaleFactor: number;

  constructor(
    readonly format: Export3DFormats,
    settings: CommonSettings = {},
  ) {
    this.textureSettings = settings.textureSettings ?? defaultTextureSettings;
    this.applyParentMatrix = settings.applyParentMatrix ?? false;
    this.exportOnlyUsedUVs = settings.exportOnlyUsedUVs ?? true;
    this.useHiddenGeometries = settings.useHiddenGeometries ?? false;
    this.unitScale = settings.unitScale ?? 1;
    this.scaleFactor = settings.scaleFactor ?? 1;
  }
}

export class ExportGltfSettings extends ExportSettings {
  constructor(
    format: "GLTF" | "GLB",
    readonly options = defaultGltfOptions,
    settings?: CommonSettings,
  ) {
    super(format, settings);
  }
}

export class ExportUSDZSettings extends ExportSettings {
  constructor(
    format = Export3DFormats.USDZ,
    readonly options = defaultUSDZOptions,
    settings?: CommonSettings,
  ) {
    super(format, settings);
  }
}

export class ExportFbxSettings extends ExportSettings {
  constructor(
    readonly formatType: "ASCII" | "Binary",
    settings?: CommonSettings,
  ) {
    super(Export3DFormats.FBX, settings);
  }
}
