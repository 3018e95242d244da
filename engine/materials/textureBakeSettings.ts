import { Signal } from "../core/signal";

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

interface BakeValues {
  readonly unwrap: boolean;
  readonly useUV0: boolean;
  readonly resolution: TextureBakerResolutions;
  readonly quality: TextureBakerQuality;
  readonly sampleCount: number;
  readonly denoiser: boolean;
  readonly hasUV1: boolean;
}

const DEFAULTS: BakeValues = {
  unwrap: false,
  useUV0: false,
  resolution: TextureBakerResolutions.AUTO,
  quality: TextureBakerQuality.HIGH,
  sampleCount: 64,
  denoiser: true,
  hasUV1: false,
};
const KEYS = Object.keys(DEFAULTS) as (keyof BakeValues)[];
const DEFAULT_RADIUS = 1000;

/** What the settings of both kinds of maps have in common. */
abstract class TextureBakeSettings<Change> {
  readonly sigChange = new Signal<Change>();
  /** Replaced, never changed: most settings share the defaults. */
  private values = DEFAULTS;

  protected abstract announce(type: keyof typeof LightMapBakerSettingsChangeType): void;

  /** Whether the model gets new UVs for the bake. */
  get unwrap(): boolean {
    return this.values.unwrap;
  }

  set unwrap(value: boolean) {
    this.change("unwrap", value, "UNWRAP");
  }

  /** Whether the first UV set takes the map, in place of the second. */
  get useUV0(): boolean {
    return this.values.useUV0;
  }

  set useUV0(value: boolean) {
    this.change("useUV0", value, "USE_UV0");
  }

  get resolution(): TextureBakerResolutions {
    return this.values.resolution;
  }

  set resolution(value: TextureBakerResolutions) {
    this.change("resolution", value, "RESOLUTION");
  }

  get quality(): TextureBakerQuality {
    return this.values.quality;
  }

  set quality(value: TextureBakerQuality) {
    this.change("quality", value, "QUALITY");
  }

  get sampleCount(): number {
    return this.values.sampleCount;
  }

  set sampleCount(value: number) {
    this.change("sampleCount", value, "SAMPLE_COUNT");
  }

  get denoiser(): boolean {
    return this.values.denoiser;
  }

  set denoiser(value: boolean) {
    this.change("denoiser", value, "DENOISER");
  }

  /** Whether the model has a second UV set already. Projects don't store it. */
  get hasUV1(): boolean {
    return this.values.hasUV1;
  }

  set hasUV1(value: boolean) {
    this.change("hasUV1", value, "HASUV1");
  }

  equals(other: this): boolean {
    return KEYS.every((key) => this.values[key] === other.values[key]);
  }

  /** Announces all that changes at once. */
  copy(other: this): void {
    if (this.equals(other)) return;
    this.copyValues(other);
    this.announce("DEFAULT");
  }

  protected copyValues(other: this): void {
    this.values = other.values;
  }

  private change<K extends keyof BakeValues>(
    key: K,
    value: BakeValues[K],
    type: keyof typeof LightMapBakerSettingsChangeType,
  ): void {
    if (value === this.values[key]) return;
    this.values = { ...this.values, [key]: value };
    this.announce(type);
  }
}

export interface LightMapBakerSettingsChange {
  readonly lmbs: LightMapBakerSettings;
  readonly type: LightMapBakerSettingsChangeType;
}

/** How the light map of a material is baked. */
export class LightMapBakerSettings extends TextureBakeSettings<LightMapBakerSettingsChange> {
  clone(): LightMapBakerSettings {
    const clone = new LightMapBakerSettings();
    clone.copy(this);
    return clone;
  }

  protected announce(type: keyof typeof LightMapBakerSettingsChangeType): void {
    this.sigChange.emit({ lmbs: this, type: LightMapBakerSettingsChangeType[type] });
  }
}

export interface AmbientOcclussionMapBakerSettingsChange {
  readonly aombs: AmbientOcclussionMapBakerSettings;
  readonly type: AmbientOcclussionMapBakerSettingsChangeType;
}

/** How the ambient occlusion map of a material is baked. */
export class AmbientOcclussionMapBakerSettings extends TextureBakeSettings<AmbientOcclussionMapBakerSettingsChange> {
  private pRadius = DEFAULT_RADIUS;

  /** How far away a surface can be to darken another. */
  get radius(): number {
    return this.pRadius;
  }

  set radius(radius: number) {
    if (radius === this.pRadius) return;
    this.pRadius = radius;
    this.announce("RADIUS");
  }

  clone(): AmbientOcclussionMapBakerSettings {
    const clone = new AmbientOcclussionMapBakerSettings();
    clone.copy(this);
    return clone;
  }

  override equals(other: this): boolean {
    return super.equals(other) && this.pRadius === other.pRadius;
  }

  protected override copyValues(other: this): void {
    super.copyValues(other);
    this.pRadius = other.pRadius;
  }

  protected announce(type: keyof typeof AmbientOcclussionMapBakerSettingsChangeType): void {
    this.sigChange.emit({ aombs: this, type: AmbientOcclussionMapBakerSettingsChangeType[type] });
  }
}
