/*
 * Stores the post-processing options as one flat record, with a single field table for both
 * writing and reading. Reading fills fresh options and then copies them to the target, so a key
 * that is missing ends as the default and not as what the target held. A record without a version
 * is first rewritten in the versioned layout, and then takes the same path through the table.
 */
import { Vector3 } from "../../core/math";
import { PostprocessOptions } from "../../library/settings/postprocessOptions";
import {
  constant,
  type Field,
  inline,
  plain,
  plainEach,
  readFields,
  type StoredRecord,
  storedField,
  writeFields,
} from "../records/fieldTable";
import { deserializeVector3, serializeVector3 } from "../records/valueEncodings";

/**
 * Each name is a member of the options and also the prefix of its two switch keys.
 */
type Group = "bloom" | "colorGrading" | "colorFilter" | "colorBalance" | "vignette" | "noise" | "adjustments";

/**
 * Ties fields to one group while their keys stay in the shared record. Keys must therefore be
 * unique across groups: "intensity" belongs to bloom, so the colour filter uses
 * "colorFilterIntensity".
 */
const values = <G extends Group>(group: G, ...fields: Field<PostprocessOptions[G]>[]) =>
  inline((options: PostprocessOptions) => options[group], fields);

/**
 * For "bloom" the keys are "bloomEnabled" and "bloomVisible"; the latter holds `enabledVisible`.
 */
const switches = (group: Group) =>
  values(group, plain("enabled", `${group}Enabled`), plain("enabledVisible", `${group}Visible`));

/** Anything but an array keeps the held colour. */
const color = <Name extends string>(name: Name, key: string = name) =>
  storedField<Record<Name, Vector3>, unknown>(
    key,
    (group) => serializeVector3(group[name]),
    (stored, group) => {
      if (Array.isArray(stored)) group[name] = deserializeVector3(new Vector3(), stored);
    },
  );

/** The keys of all groups lie side by side. */
const FIELDS: readonly Field<PostprocessOptions>[] = [
  constant("version", 3),
  ...switches("bloom"),
  ...values("bloom", ...plainEach("size", "threshold", "intensity", "curve")),
  ...switches("colorGrading"),
  ...switches("colorFilter"),
  ...switches("colorBalance"),
  ...values("colorFilter", plain("intensity", "colorFilterIntensity"), color("color", "colorFilter")),
  ...values("colorBalance", color("shadowColor"), color("midtoneColor"), color("highlightColor")),
  ...values("colorBalance", ...plainEach("shadowOffset", "midtoneOffset", "highlightOffset")),
  ...switches("vignette"),
  ...values("vignette", plain("radius", "vignetteRadius"), plain("softness", "vignetteSoftness")),
  ...switches("noise"),
  ...values("noise", plain("intensity", "noiseIntensity"), plain("type", "noiseType")),
  ...switches("adjustments"),
  ...values(
    "adjustments",
    ...plainEach("saturation", "contrast", "exposure"),
    plain("operator", "tonemapping"),
  ),
];

/** The values that the unversioned layout keeps even when its master switch is off. */
const UNGATED_OLD_KEYS = [
  ["size", "threshold", "intensity", "curve"],
  ["colorFilterIntensity", "colorFilter"],
  ["shadowColor", "midtoneColor", "highlightColor", "shadowOffset", "midtoneOffset", "highlightOffset"],
].flat();

/** `settings.effectsSettings` of a project node. */
export class PostprocessOptionsSerializer {
  serialize(options: PostprocessOptions): StoredRecord {
    return writeFields(FIELDS, options);
  }

  deserialize(
    data: { readonly settings?: { readonly effectsSettings?: StoredRecord | null } | null },
    target: PostprocessOptions,
  ): void {
    const stored = data.settings?.effectsSettings;
    // No record leaves the target alone. An empty one doesn't: it counts as unversioned and
    // replaces what the target held.
    if (stored) this.deserializeFromEffectsOptions(stored, target);
  }

  /** Only the groups that differ emit. */
  deserializeFromEffectsOptions(stored: StoredRecord, target: PostprocessOptions): void {
    const options = new PostprocessOptions();
    // A missing version becomes NaN, which fails the comparison and selects the old layout.
    // Versions from 1 on share the table.
    if (Number(stored.version) >= 1) this.deserializeNewVersion(stored, options);
    else this.deserializeOldVersion(stored, options);
    target.copy(options);
  }

  deserializeNewVersion(stored: StoredRecord, options: PostprocessOptions): void {
    readFields(FIELDS, stored, options);
  }

  /** The unversioned layout has a master switch, `effectsEnable`, and one switch each for saturation and contrast. */
  deserializeOldVersion(stored: StoredRecord, options: PostprocessOptions): void {
    // With the master switch off, the gated values read as missing: a stored `vignetteRadius` of 5
    // is dropped and the default 0.8 stays.
    const gated = stored.effectsEnable ? stored : {};
    const { saturationEnabled, contrastEnabled, exposure, whitepoint } = gated;
    // The ungated keys come from `stored`, so a bloom size of 2 survives while bloom itself is
    // off. `!!` makes a missing switch false instead of leaving the default. A null keeps the
    // default: saturation 3 without its switch ends as 1. An exposure or a white point turns the
    // adjustments on by its mere presence, though the white point itself isn't carried over.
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
    // Goes straight to the table. The upgraded record has no version, so choosing by version again
    // would lead back here.
    this.deserializeNewVersion(upgraded, options);
  }
}
