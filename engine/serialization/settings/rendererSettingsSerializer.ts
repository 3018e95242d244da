/*
 * Stores the renderer settings as one nested record per member, driven by a field table that
 * serves both directions. Reading fills the settings in place, so a missing key keeps the held
 * value unless the table names a substitute. Whole members that are missing differ: effects are
 * turned off, while multisampling is turned on.
 */
import type { RendererSettings } from "../../library/settings/rendererSettings";
import type { TwoRendererSettings } from "../../library/settings/twoRendererSettings";
import {
  converted,
  type Field,
  group,
  orElse,
  plain,
  plainEach,
  readFields,
  type StoredRecord,
  writeFields,
} from "../records/fieldTable";

/**
 * Picks the properties whose names end in "Settings". The same names serve as keys of the record.
 */
type Member = Extract<keyof TwoRendererSettings, `${string}Settings`>;

export interface RendererSettingsRecord {
  readonly twoRendererSettings?: Partial<Record<Member, StoredRecord | null>> | null;
}

const member = <M extends Member>(name: M, fields: readonly Field<TwoRendererSettings[M]>[]) =>
  group(name, (settings: TwoRendererSettings) => settings[name], fields);

/** An effect that a project lacks didn't exist when the project was saved, so it is off. */
const effect: typeof member = (name, fields) => orElse(member(name, fields), { enabled: false });

/** Far beyond what any editor offers. Such counts are damage, and would stall the GPU or exhaust its memory. */
const MAX_COUNT = 1024;
/**
 * A larger size isn't clamped to this limit but read as 1024.
 */
const MAX_SHADOW_MAP_SIZE = 8192;

/**
 * Both limits are inclusive, and a count outside them keeps the held value. With a minimum of 1, a
 * stored 0 leaves a held 10 in place.
 */
const count = <Name extends string>(name: Name, min = 0) =>
  plain(name, name, (stored: number) => stored >= min && stored <= MAX_COUNT);

const SWITCHES = [plain("enabled"), plain("enabledVisible", "visible")];
/**
 * These members have no switches in the record, so reading never changes theirs.
 */
const SAMPLE_COUNTS = [count("samples"), count("samplesOnStatic")];
/**
 * Shared by the table entry, which writes it, and by that entry's own `read`. Keys are written in
 * this order.
 */
const MSAA = [count("samples"), ...SWITCHES];

/**
 * The order here is the order of the stored keys. In the multisampling entry, `read` must follow
 * the spread to replace the member's reader while keeping its writer. A shadow map size of 2 is
 * kept, whereas 1 or text that isn't a number gives 1024. Ambient occlusion without `rays` gets 1,
 * not the held count.
 */
const FIELDS: readonly Field<TwoRendererSettings>[] = [
  effect("pcssSettings", [
    ...SWITCHES,
    ...plainEach("earlyBlockerExit", "searchRadius"),
    count("samples"),
    ...plainEach("rings", "blockerPow", "filterPow", "blurRadius"),
  ]),
  effect("ssrSettings", [
    ...SWITCHES,
    count("rays"),
    count("steps"),
    // Older projects store 0 for these.
    count("raysOnStatic", 1),
    count("stepsOnStatic", 1),
  ]),
  effect("ssaoSettings", [
    ...SWITCHES,
    count("samples"),
    orElse(count("rays"), 1),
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
    converted("shadowMapSize", Number, (size: number) =>
      size > 1 && size <= MAX_SHADOW_MAP_SIZE ? size : 1024,
    ),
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
    // An empty record still goes through the table, which turns the effects off and multisampling
    // on. Without a record nothing changes.
    if (stored) readFields(FIELDS, stored, twoRendererSettings);
  }
}
