import type { RendererSettings } from "../../library/settings/rendererSettings";
import type { TwoRendererSettings } from "../../library/settings/twoRendererSettings";
import { readFields, type StoredFields, type StoredKeys, writeFields } from "./storedFields";

type Member = Extract<keyof TwoRendererSettings, `${string}Settings`>;

export interface RendererSettingsRecord {
  readonly twoRendererSettings?: Partial<Record<Member, StoredFields | null>> | null;
}

interface Layout<Settings> {
  readonly keys: StoredKeys<Settings>;
  /** What older projects, which lack the member, read as. By default nothing changes. */
  readonly missing?: (settings: Settings) => StoredFields;
  /** Fills in or corrects values that older projects stored. */
  readonly upgrade?: (stored: StoredFields) => StoredFields;
}

const SWITCHES = ["enabled", ["visible", "enabledVisible"]] as const;
const SAMPLE_COUNTS = ["samples", "samplesOnStatic"] as const;
const switchOff = () => ({ enabled: false });

const LAYOUTS: { readonly [M in Member]: Layout<TwoRendererSettings[M]> } = {
  pcssSettings: {
    keys: [
      ...SWITCHES,
      "earlyBlockerExit",
      "searchRadius",
      "samples",
      "rings",
      "blockerPow",
      "filterPow",
      "blurRadius",
    ],
    missing: switchOff,
  },
  ssrSettings: {
    keys: [...SWITCHES, "rays", "steps", "raysOnStatic", "stepsOnStatic"],
    missing: switchOff,
    upgrade: (stored) => ({
      ...stored,
      raysOnStatic: stored.raysOnStatic || null,
      stepsOnStatic: stored.stepsOnStatic || null,
    }),
  },
  ssaoSettings: {
    keys: [...SWITCHES, "samples", "rays", "radius", "intensity", "resultPow", "bias"],
    missing: switchOff,
    upgrade: (stored) => ({ ...stored, rays: stored.rays ?? 1 }),
  },
  fadingSettings: { keys: [...SWITCHES, "nearPlane", "density"], missing: switchOff },
  dofSettings: { keys: SAMPLE_COUNTS },
  sssSettings: { keys: SAMPLE_COUNTS },
  msaaSettings: {
    keys: ["samples", ...SWITCHES],
    missing: (msaa) => ({ enabled: true, visible: true, samples: msaa.cDefaultSamplesValue }),
  },
  renderSettings: {
    keys: [
      "FXAA",
      "pixelScale",
      "editModePixelScale",
      "maxShadowDistance",
      "shadowMapSize",
      "orderIndependentTransparencyForOpacity",
      "fresnelIntensity",
    ],
    upgrade: ({ shadowMapSize, ...stored }) => ({
      ...stored,
      shadowMapSize: typeof shadowMapSize === "number" && shadowMapSize <= 1 ? 1024 : shadowMapSize,
      orderIndependentTransparencyForOpacity: stored.orderIndependentTransparencyForOpacity ?? true,
    }),
  },
};

const MEMBERS = Object.keys(LAYOUTS) as Member[];

function writeMember<M extends Member>(member: M, settings: TwoRendererSettings): StoredFields {
  return writeFields(settings[member], LAYOUTS[member].keys);
}

function readMember<M extends Member>(
  member: M,
  stored: StoredFields | null | undefined,
  settings: TwoRendererSettings,
) {
  const { keys, missing, upgrade } = LAYOUTS[member];
  const values = stored ? (upgrade?.(stored) ?? stored) : missing?.(settings[member]);
  readFields(values, settings[member], keys);
}

/** `settings.rendererSettings` of a project node. Post-processing and the background are stored elsewhere. */
export class RendererSettingsSerializer {
  serialize({ twoRendererSettings }: RendererSettings): RendererSettingsRecord {
    const members = MEMBERS.map((member) => [member, writeMember(member, twoRendererSettings)]);
    return { twoRendererSettings: Object.fromEntries(members) };
  }

  deserialize(
    data: { readonly settings?: { readonly rendererSettings?: RendererSettingsRecord | null } | null },
    { twoRendererSettings }: RendererSettings,
  ): void {
    const stored = data.settings?.rendererSettings?.twoRendererSettings;
    if (!stored) return;
    for (const member of MEMBERS) readMember(member, stored[member], twoRendererSettings);
  }
}
