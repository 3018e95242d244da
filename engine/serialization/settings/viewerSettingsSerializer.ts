/*
 * Turns the viewer's loading, prompt, AR and WebXR settings into one stored record and back. A
 * table of fields per group drives both directions, so a key added to a table is written and read
 * alike. Reading fills a fresh settings object from its group, then copies that into the held one,
 * which is how missing keys end up at their defaults. Values that the tables don't cover, namely
 * images and the AR selection, are set on the fresh object before the copy.
 */
import {
  ARSettings,
  DYNAMIC_STATE,
  InteractionPromptSettings,
  LoadingSettings,
  type ViewerSettings,
  WebXRSettings,
} from "../../library/settings/viewerSettings";
import {
  constant,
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

/** Older projects lack any of the groups. */
export interface ViewerSettingsRecord {
  readonly customLoading?: StoredRecord | null;
  readonly interactionPrompt?: StoredRecord | null;
  /** `nodeDependencieIdx`, spelt so, points into the project node's `nodeDependencies`. */
  readonly arSettings?: (StoredRecord & { readonly nodeDependencieIdx?: number }) | null;
  readonly webxrSettings?: StoredRecord | null;
  readonly whitelistingSettings?: { readonly domains?: readonly string[] | null } | null;
  readonly genAiPrompts?: readonly string[] | null;
}

/**
 * Written when there is no AR selection. Reading needs no special case for it, since index -1 of
 * an array gives undefined.
 */
const NO_DEPENDENCY = -1;

const LOADING: readonly Field<LoadingSettings>[] = [
  ...plainEach("enabled", "enabledVisible"),
  orElse(
    converted("backgroundColor", String, (color) => String(color || "")),
    "",
  ),
  plain("displayPlaceholder"),
  orElse(plain("blur"), false),
  ...plainEach("imageSize", "autoplay", "playButtonImageSize"),
];

/**
 * The image has no real entry here: its index is written as -1 whatever the prompt holds, and
 * `readPrompt` carries the held image over.
 */
const PROMPT: readonly Field<InteractionPromptSettings>[] = [
  plain("enabled"),
  plain("enabledVisible", "visible"),
  constant("imageDependencyIdx", NO_DEPENDENCY),
  ...plainEach("imageSize", "imageVerticalOffset", "animated", "hideOn"),
];

/**
 * Shared by the AR and WebXR tables. The button's images aren't among the fields, so both readers
 * take them from the held settings.
 */
const BUTTON = group(
  "buttonSettings",
  ({ buttonSettings }: ARSettings | WebXRSettings) => buttonSettings,
  plainEach("visible", "alignment", "padding", "width"),
);

const AR: readonly Field<ARSettings>[] = [
  {
    key: "allowDynamicGeneration",
    write: (ar) => ar.dynamicGeneration,
    // Any falsy stored value, a missing key included, means LEGACY here and not the default of a
    // new `ARSettings`.
    read: ({ allowDynamicGeneration }, ar) => {
      ar.dynamicGeneration = (allowDynamicGeneration as DYNAMIC_STATE) || DYNAMIC_STATE.LEGACY;
    },
  },
  plain("scaleFactor"),
  BUTTON,
];

const WEBXR: readonly Field<WebXRSettings>[] = [
  ...plainEach("enabled", "scaleAllowed"),
  plain("unitsMultiplier", "scaleBaseMultiplier"),
  plain("scaleFactor"),
  BUTTON,
];

/** `settings.zintaraSettings` of a project node. Images are project files, so reading keeps the ones already held. */
export class ViewerSettingsSerializer {
  /** Appends the AR selection to the dependencies when it isn't among them. */
  serialize(settings: ViewerSettings, nodeDependencies: string[]): { node: ViewerSettingsRecord } {
    const { loadingSettings, interactionPromptSettings: prompt, arSettings, webxrSettings } = settings;
    const selectionId = arSettings.exportedSelectionId;
    // Changes the caller's array, and must run before the index is looked up below. With
    // dependencies ["a"] and selection "b" the array becomes ["a", "b"] and the stored index is 1.
    if (selectionId && !nodeDependencies.includes(selectionId)) nodeDependencies.push(selectionId);
    return {
      node: {
        customLoading: writeFields(LOADING, loadingSettings),
        interactionPrompt: writeFields(PROMPT, prompt),
        arSettings: {
          nodeDependencieIdx: selectionId ? nodeDependencies.indexOf(selectionId) : NO_DEPENDENCY,
          ...writeFields(AR, arSettings),
        },
        webxrSettings: writeFields(WEBXR, webxrSettings),
        whitelistingSettings: { domains: settings.getWhitelistedDomains() },
        genAiPrompts: settings.getGenAiPrompts(),
      },
    };
  }

  /** A key missing from a stored group takes its default; a missing group keeps the held values. */
  deserialize(
    stored: ViewerSettingsRecord | null | undefined,
    settings: ViewerSettings,
    nodeDependencies: readonly string[] = [],
  ): void {
    if (!stored) return;
    if (stored.customLoading)
      settings.loadingSettings.copy(readFields(LOADING, stored.customLoading, new LoadingSettings()));
    if (stored.interactionPrompt) readPrompt(stored.interactionPrompt, settings.interactionPromptSettings);
    // Without an AR group the held values stay, except the generation mode, which still falls back
    // to LEGACY.
    if (stored.arSettings) readAR(stored.arSettings, settings.arSettings, nodeDependencies);
    else settings.arSettings.dynamicGeneration = DYNAMIC_STATE.LEGACY;
    if (stored.webxrSettings) readWebXR(stored.webxrSettings, settings.webxrSettings);
    // Unlike the groups, a missing list of domains or prompts empties the held one.
    settings.setWhitelistedDomains(stored.whitelistingSettings?.domains ?? []);
    settings.setGenAiPrompts(stored.genAiPrompts ?? []);
  }
}

function readPrompt(stored: StoredRecord, held: InteractionPromptSettings): void {
  const prompt = readFields(PROMPT, stored, new InteractionPromptSettings());
  // Must precede the copy, as the fresh prompt knows nothing of the held image.
  prompt.image = held.image;
  held.copy(prompt);
}

function readAR(
  stored: NonNullable<ViewerSettingsRecord["arSettings"]>,
  held: ARSettings,
  nodeDependencies: readonly string[],
): void {
  const ar = readFields(AR, stored, new ARSettings());
  // An index of -1 or one past the end finds nothing and gives null, so a selection that is no
  // longer listed is dropped.
  ar.exportedSelectionId = nodeDependencies[Number(stored.nodeDependencieIdx ?? NO_DEPENDENCY)] ?? null;
  if (stored.buttonSettings) ar.buttonSettings.image = held.buttonSettings.image;
  held.copy(ar);
}

function readWebXR(stored: StoredRecord, held: WebXRSettings): void {
  const webxr = readFields(WEBXR, stored, new WebXRSettings());
  // The WebXR button has two images to keep, one for entering and one for exiting.
  if (stored.buttonSettings) {
    webxr.buttonSettings.image = held.buttonSettings.image;
    webxr.buttonSettings.exitImage = held.buttonSettings.exitImage;
  }
  held.copy(webxr);
}
