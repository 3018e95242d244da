import { withFields } from "../core/settings/fields";
import { Settings } from "../core/settings/settings";

/** The sizes of baked textures, as projects store them. */
export const TextureBakerResolutions = {
  NONE: "NONE",
  AUTO: "AUTO",
  RESOLUTION_256: "256",
  RESOLUTION_512: "512",
  RESOLUTION_1024: "1024",
  RESOLUTION_2048: "2048",
  RESOLUTION_4096: "4096",
} as const;
export type TextureBakerResolutions = (typeof TextureBakerResolutions)[keyof typeof TextureBakerResolutions];

export const TextureBakerQuality = {
  DRAFT: "DRAFT",
  MEDIUM: "MEDIUM",
  HIGH: "HIGH",
  CUSTOM: "CUSTOM",
} as const;
export type TextureBakerQuality = (typeof TextureBakerQuality)[keyof typeof TextureBakerQuality];

export const AmbientOcclussionMapBakerSettingsChangeType = {
  UNWRAP: 0,
  USE_UV0: 1,
  RESOLUTION: 2,
  QUALITY: 3,
  SAMPLE_COUNT: 4,
  DENOISER: 5,
  RADIUS: 6,
  /** Several at once. */
  DEFAULT: 7,
  HASUV1: 8,
} as const;
export type AmbientOcclussionMapBakerSettingsChangeType =
  (typeof AmbientOcclussionMapBakerSettingsChangeType)[keyof typeof AmbientOcclussionMapBakerSettingsChangeType];

export const LightMapBakerSettingsChangeType = {
  UNWRAP: 0,
  USE_UV0: 1,
  RESOLUTION: 2,
  QUALITY: 3,
  SAMPLE_COUNT: 4,
  DENOISER: 5,
  /** Several at once. */
  DEFAULT: 6,
  HASUV1: 7,
} as const;
export type LightMapBakerSettingsChangeType =
  (typeof LightMapBakerSettingsChangeType)[keyof typeof LightMapBakerSettingsChangeType];

/** The name of the change type of each field. */
const CHANGES = {
  unwrap: "UNWRAP",
  useUV0: "USE_UV0",
  resolution: "RESOLUTION",
  quality: "QUALITY",
  sampleCount: "SAMPLE_COUNT",
  denoiser: "DENOISER",
  hasUV1: "HASUV1",
} as const;
type CommonField = keyof typeof CHANGES;

/** What the settings of both kinds of maps have in common. */
const BAKE_FIELDS = {
  /** Whether the model gets new UVs for the bake. */
  unwrap: false,
  /** Whether the first UV set takes the map, in place of the second. */
  useUV0: false,
  resolution: TextureBakerResolutions.AUTO as TextureBakerResolutions,
  quality: TextureBakerQuality.HIGH as TextureBakerQuality,
  sampleCount: 64,
  denoiser: true,
  /** Whether the model has a second UV set already. Projects don't store it. */
  hasUV1: false,
} satisfies Record<CommonField, unknown>;

export interface LightMapBakerSettingsChange {
  readonly lmbs: LightMapBakerSettings;
  readonly type: LightMapBakerSettingsChangeType;
}

/** How the light map of a material is baked. */
export class LightMapBakerSettings extends withFields(Settings<LightMapBakerSettingsChange>, BAKE_FIELDS) {
  protected override describeChange(field: CommonField | null): LightMapBakerSettingsChange {
    return { lmbs: this, type: LightMapBakerSettingsChangeType[field ? CHANGES[field] : "DEFAULT"] };
  }
}

export interface AmbientOcclussionMapBakerSettingsChange {
  readonly aombs: AmbientOcclussionMapBakerSettings;
  readonly type: AmbientOcclussionMapBakerSettingsChangeType;
}

/** How the ambient occlusion map of a material is baked. */
export class AmbientOcclussionMapBakerSettings extends withFields(
  Settings<AmbientOcclussionMapBakerSettingsChange>,
  {
    ...BAKE_FIELDS,
    /** How far away a surface can be to darken another. */
    radius: 1000,
  },
) {
  protected override describeChange(
    field: CommonField | "radius" | null,
  ): AmbientOcclussionMapBakerSettingsChange {
    const name = field === "radius" ? "RADIUS" : field ? CHANGES[field] : "DEFAULT";
    return { aombs: this, type: AmbientOcclussionMapBakerSettingsChangeType[name] };
  }
}
