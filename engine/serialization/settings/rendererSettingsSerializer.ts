import type { RendererSettings } from "../../library/settings/rendererSettings";
import type { TwoRendererSettings } from "../../library/settings/twoRendererSettings";
import {
  converted,
  type Field,
  field,
  group,
  orElse,
  plain,
  plainEach,
  readFields,
  type StoredRecord,
  writeFields,
} from "../records/fieldTable";

type Member = Extract<keyof TwoRendererSettings, `${string}Settings`>;

export interface RendererSettingsRecord {
  readonly twoRendererSettings?: Partial<Record<Member, StoredRecord | null>> | null;
}

const member = <M extends Member>(name: M, fields: readonly Field<TwoRendererSettings[M]>[]) =>
  group(name, (settings: TwoRendererSettings) => settings[name], fields);

/** An effect that a project lacks didn't exist when the project was saved, so it is off. */
const effect: typeof member = (name, fields) => orElse(member(name, fields), { enabled: false });

/** Older projects store 0 for a count that they didn't have. */
const count = <Name extends string>(name: Name) =>
  field<Record<Name, number>, number>(
    name,
    (settings) => settings[name],
    (stored, settings) => {
      if (stored) settings[name] = stored;
    },
  );

const SWITCHES = [plain("enabled"), plain("enabledVisible", "visible")];
const SAMPLE_COUNTS = plainEach("samples", "samplesOnStatic");
const MSAA = [plain("samples"), ...SWITCHES];

const FIELDS: readonly Field<TwoRendererSettings>[] = [
  effect("pcssSettings", [
    ...SWITCHES,
    ...plainEach(
      "earlyBlockerExit",
      "searchRadius",
      "samples",
      "rings",
      "blockerPow",
      "filterPow",
      "blurRadius",
    ),
  ]),
  effect("ssrSettings", [
    ...SWITCHES,
    ...plainEach("rays", "steps"),
    count("raysOnStatic"),
    count("stepsOnStatic"),
  ]),
  effect("ssaoSettings", [
    ...SWITCHES,
    plain("samples"),
    orElse(plain("rays"), 1),
    ...plainEach("radius", "intensity", "resultPow", "bias"),
  ]),
  effect("fadingSettings", [...SWITCHES, ...plainEach("nearPlane", "density")]),
  member("dofSettings", SAMPLE_COUNTS),
  member("sssSettings", SAMPLE_COUNTS),
  {
    ...member("msaaSettings", MSAA),
    // Multisampling was always on before it had settings.
    read: ({ msaaSettings: stored }, { msaaSettings: msaa }) =>
      readFields(MSAA, stored ?? { enabled: true, visible: true, samples: msaa.cDefaultSamplesValue }, msaa),
  },
  member("renderSettings", [
    ...plainEach("FXAA", "pixelScale", "editModePixelScale", "maxShadowDistance"),
    converted("shadowMapSize", Number, (size: number) => (size <= 1 ? 1024 : size)),
    orElse(plain("orderIndependentTransparencyForOpacity"), true),
    plain("fresnelIntensity"),
  ]),
];

/** `settings.rendererSettings` of a project node. Post-processing and the background are stored elsewhere. */
export class RendererSettingsSerializer {
  serialize({ twoRendererSettings }: RendererSettings): RendererSettingsRecord {
    return { twoRendererSettings: writeFields(FIELDS, twoRendererSettings) };
  }

  deserialize(
    data: { readonly settings?: { readonly rendererSettings?: RendererSettingsRecord | null } | null },
    { twoRendererSettings }: RendererSettings,
  ): void {
    const stored = data.settings?.rendererSettings?.twoRendererSettings;
    if (stored) readFields(FIELDS, stored, twoRendererSettings);
  }
}
