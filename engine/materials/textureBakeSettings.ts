import { equalArrays } from "../core/sets";
import { Signal } from "../core/signal";
import { defineParameters } from "./parameters";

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

const PARAMETERS = {
  unwrap: false,
  useUV0: false,
  resolution: TextureBakerResolutions.AUTO,
  quality: TextureBakerQuality.HIGH,
  sampleCount: 64,
  denoiser: true,
  hasUV1: false,
};
const DEFAULT_RADIUS = 1000;

type CommonChange = keyof typeof LightMapBakerSettingsChangeType;

/** What a change of each parameter is announced as. */
const CHANGES: Readonly<Record<string, CommonChange>> = {
  unwrap: "UNWRAP",
  useUV0: "USE_UV0",
  resolution: "RESOLUTION",
  quality: "QUALITY",
  sampleCount: "SAMPLE_COUNT",
  denoiser: "DENOISER",
  hasUV1: "HASUV1",
} satisfies Record<keyof typeof PARAMETERS, CommonChange>;

/** What the settings of both kinds of maps have in common. */
abstract class TextureBakeSettings<Change> {
  /** Whether the model gets new UVs for the bake. */
  declare unwrap: boolean;
  /** Whether the first UV set takes the map, in place of the second. */
  declare useUV0: boolean;
  declare resolution: TextureBakerResolutions;
  declare quality: TextureBakerQuality;
  declare sampleCount: number;
  declare denoiser: boolean;
  /** Whether the model has a second UV set already. Projects don't store it. */
  declare hasUV1: boolean;

  readonly sigChange = new Signal<Change>();
  private parameters: unknown[] = Object.values(PARAMETERS);

  static {
    defineParameters<TextureBakeSettings<unknown>>(
      TextureBakeSettings.prototype,
      PARAMETERS,
      (settings) => settings.parameters,
      (settings, name) => settings.announce(CHANGES[name]),
    );
  }

  protected abstract announce(type: CommonChange): void;

  equals(other: this): boolean {
    return equalArrays(this.parameters, other.parameters);
  }

  /** Announces all that changes at once. */
  copy(other: this): void {
    if (this.equals(other)) return;
    this.copyValues(other);
    this.announce("DEFAULT");
  }

  protected copyValues(other: this): void {
    this.parameters = [...other.parameters];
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

  protected announce(type: CommonChange): void {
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
