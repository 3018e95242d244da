import { Vector3 } from "../../core/math";
import { PostprocessOptions } from "../../library/settings/postprocessOptions";
import type { StoredFields } from "./storedFields";

const VERSION = 3;

type Group = "bloom" | "colorGrading" | "colorFilter" | "colorBalance" | "vignette" | "noise" | "adjustments";
type Key = { [G in Group]: readonly [key: string, group: G, property: keyof PostprocessOptions[G]] }[Group];

const switches = (group: Group) =>
  [
    [`${group}Enabled`, group, "enabled"],
    [`${group}Visible`, group, "enabledVisible"],
  ] as Key[];

/** The keys of the flat stored object, in written order. */
const KEYS: readonly Key[] = [
  ...switches("bloom"),
  ["size", "bloom", "size"],
  ["threshold", "bloom", "threshold"],
  ["intensity", "bloom", "intensity"],
  ["curve", "bloom", "curve"],
  ...switches("colorGrading"),
  ...switches("colorFilter"),
  ...switches("colorBalance"),
  ["colorFilterIntensity", "colorFilter", "intensity"],
  ["colorFilter", "colorFilter", "color"],
  ["shadowColor", "colorBalance", "shadowColor"],
  ["midtoneColor", "colorBalance", "midtoneColor"],
  ["highlightColor", "colorBalance", "highlightColor"],
  ["shadowOffset", "colorBalance", "shadowOffset"],
  ["midtoneOffset", "colorBalance", "midtoneOffset"],
  ["highlightOffset", "colorBalance", "highlightOffset"],
  ...switches("vignette"),
  ["vignetteRadius", "vignette", "radius"],
  ["vignetteSoftness", "vignette", "softness"],
  ...switches("noise"),
  ["noiseIntensity", "noise", "intensity"],
  ["noiseType", "noise", "type"],
  ...switches("adjustments"),
  ["saturation", "adjustments", "saturation"],
  ["contrast", "adjustments", "contrast"],
  ["exposure", "adjustments", "exposure"],
  ["tonemapping", "adjustments", "operator"],
];

/** The values that the unversioned layout keeps even when its master switch is off. */
const UNGATED_OLD_KEYS = [
  ["size", "threshold", "intensity", "curve"],
  ["colorFilterIntensity", "colorFilter"],
  ["shadowColor", "midtoneColor", "highlightColor", "shadowOffset", "midtoneOffset", "highlightOffset"],
].flat();

/** `settings.effectsSettings` of a project node. */
export class PostprocessOptionsSerializer {
  serialize(options: PostprocessOptions): StoredFields {
    const stored: Record<string, unknown> = { version: VERSION };
    for (const [key, group, property] of KEYS) {
      const value: unknown = Reflect.get(options[group], property);
      stored[key] = value instanceof Vector3 ? value.toArray() : value;
    }
    return stored;
  }

  deserialize(
    data: { readonly settings?: { readonly effectsSettings?: StoredFields | null } | null },
    target: PostprocessOptions,
  ): void {
    const stored = data.settings?.effectsSettings;
    if (stored) this.deserializeFromEffectsOptions(stored, target);
  }

  /** Only the groups that differ emit. */
  deserializeFromEffectsOptions(stored: StoredFields, target: PostprocessOptions): void {
    const options = new PostprocessOptions();
    if (Number(stored.version) >= 1) this.deserializeNewVersion(stored, options);
    else this.deserializeOldVersion(stored, options);
    target.copy(options);
  }

  /** An absent key keeps the held value, and so does a colour that is no array. */
  deserializeNewVersion(stored: StoredFields, options: PostprocessOptions): void {
    for (const [key, group, property] of KEYS) {
      const value = stored[key];
      if (value === undefined || value === null) continue;
      if (!(Reflect.get(options[group], property) instanceof Vector3))
        Reflect.set(options[group], property, value);
      else if (Array.isArray(value)) Reflect.set(options[group], property, new Vector3().fromArray(value));
    }
  }

  /** The unversioned layout has a master switch, `effectsEnable`, and one switch each for saturation and contrast. */
  deserializeOldVersion(stored: StoredFields, options: PostprocessOptions): void {
    const gated = stored.effectsEnable ? stored : {};
    const { saturationEnabled, contrastEnabled, exposure, whitepoint } = gated;
    const upgraded = {
      ...Object.fromEntries(UNGATED_OLD_KEYS.map((key) => [key, stored[key]])),
      bloomEnabled: !!gated.bloomEnabled,
      colorGradingEnabled: !!gated.colorGradingEnabled,
      colorFilterEnabled: !!gated.colorFilterEnabled,
      colorBalanceEnabled: !!gated.colorBalanceEnabled,
      vignetteEnabled: !!gated.vignetteEnabled,
      vignetteRadius: gated.vignetteRadius,
      vignetteSoftness: gated.vignetteSoftness,
      noiseEnabled: !!gated.noiseEnabled,
      noiseIntensity: gated.noiseIntensity,
      noiseType: gated.noiseType,
      adjustmentsEnabled:
        !!(saturationEnabled || contrastEnabled) || exposure !== undefined || whitepoint !== undefined,
      saturation: saturationEnabled ? gated.saturation : null,
      contrast: contrastEnabled ? gated.contrast : null,
      exposure,
    };
    this.deserializeNewVersion(upgraded, options);
  }
}
