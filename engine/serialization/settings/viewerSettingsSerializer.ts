import {
  ARSettings,
  DYNAMIC_STATE,
  InteractionPromptSettings,
  LoadingSettings,
  type ViewerSettings,
  WebXRSettings,
} from "../../library/settings/viewerSettings";
import { readFields, type StoredFields, writeFields } from "./storedFields";

interface WithButton extends StoredFields {
  readonly buttonSettings?: StoredFields | null;
}

/** Older projects lack any of the groups. */
export interface ViewerSettingsRecord {
  readonly customLoading?: StoredFields | null;
  readonly interactionPrompt?: StoredFields | null;
  /** `nodeDependencieIdx`, spelt so, points into the project node's `nodeDependencies`. */
  readonly arSettings?: (WithButton & { readonly nodeDependencieIdx?: number }) | null;
  readonly webxrSettings?: WithButton | null;
  readonly whitelistingSettings?: { readonly domains?: readonly string[] | null } | null;
  readonly genAiPrompts?: readonly string[] | null;
}

const LOADING = [
  "enabled",
  "enabledVisible",
  "backgroundColor",
  "displayPlaceholder",
  "blur",
  "imageSize",
  "autoplay",
  "playButtonImageSize",
] as const;
const PROMPT_SWITCHES = ["enabled", ["visible", "enabledVisible"]] as const;
const PROMPT = ["imageSize", "imageVerticalOffset", "animated", "hideOn"] as const;
const AR = [["allowDynamicGeneration", "dynamicGeneration"], "scaleFactor"] as const;
const WEBXR = ["enabled", "scaleAllowed", ["scaleBaseMultiplier", "unitsMultiplier"], "scaleFactor"] as const;
const BUTTON = ["visible", "alignment", "padding", "width"] as const;

const NO_DEPENDENCY = -1;

/** `settings.zintaraSettings` of a project node. Images are project files, so reading keeps the ones already held. */
export class ViewerSettingsSerializer {
  /** Appends the AR selection to the dependencies when it isn't among them. */
  serialize(settings: ViewerSettings, nodeDependencies: string[]): { node: ViewerSettingsRecord } {
    const { loadingSettings, interactionPromptSettings: prompt, arSettings, webxrSettings } = settings;
    const selectionId = arSettings.exportedSelectionId;
    if (selectionId && !nodeDependencies.includes(selectionId)) nodeDependencies.push(selectionId);
    return {
      node: {
        customLoading: writeFields(loadingSettings, LOADING),
        interactionPrompt: {
          ...writeFields(prompt, PROMPT_SWITCHES),
          imageDependencyIdx: NO_DEPENDENCY,
          ...writeFields(prompt, PROMPT),
        },
        arSettings: {
          nodeDependencieIdx: selectionId ? nodeDependencies.indexOf(selectionId) : NO_DEPENDENCY,
          ...writeFields(arSettings, AR),
          buttonSettings: writeFields(arSettings.buttonSettings, BUTTON),
        },
        webxrSettings: {
          ...writeFields(webxrSettings, WEBXR),
          buttonSettings: writeFields(webxrSettings.buttonSettings, BUTTON),
        },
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
    if (stored.customLoading) readLoading(stored.customLoading, settings.loadingSettings);
    if (stored.interactionPrompt) readPrompt(stored.interactionPrompt, settings.interactionPromptSettings);
    if (stored.arSettings) readAR(stored.arSettings, settings.arSettings, nodeDependencies);
    else settings.arSettings.dynamicGeneration = DYNAMIC_STATE.LEGACY;
    if (stored.webxrSettings) readWebXR(stored.webxrSettings, settings.webxrSettings);
    settings.setWhitelistedDomains(stored.whitelistingSettings?.domains ?? []);
    settings.setGenAiPrompts(stored.genAiPrompts ?? []);
  }
}

function readLoading(stored: StoredFields, held: LoadingSettings): void {
  const loading = new LoadingSettings();
  const backgroundColor = String(stored.backgroundColor || "");
  readFields({ ...stored, backgroundColor, blur: stored.blur ?? false }, loading, LOADING);
  held.copy(loading);
}

function readPrompt(stored: StoredFields, held: InteractionPromptSettings): void {
  const prompt = new InteractionPromptSettings();
  readFields(stored, prompt, [...PROMPT_SWITCHES, ...PROMPT]);
  prompt.image = held.image;
  held.copy(prompt);
}

function readAR(
  stored: NonNullable<ViewerSettingsRecord["arSettings"]>,
  held: ARSettings,
  nodeDependencies: readonly string[],
): void {
  const ar = new ARSettings();
  ar.exportedSelectionId = nodeDependencies[stored.nodeDependencieIdx ?? NO_DEPENDENCY] ?? null;
  readFields(
    { ...stored, allowDynamicGeneration: stored.allowDynamicGeneration || DYNAMIC_STATE.LEGACY },
    ar,
    AR,
  );
  if (stored.buttonSettings) {
    readFields(stored.buttonSettings, ar.buttonSettings, BUTTON);
    ar.buttonSettings.image = held.buttonSettings.image;
  }
  held.copy(ar);
}

function readWebXR(stored: WithButton, held: WebXRSettings): void {
  const webxr = new WebXRSettings();
  readFields(stored, webxr, WEBXR);
  if (stored.buttonSettings) {
    readFields(stored.buttonSettings, webxr.buttonSettings, BUTTON);
    webxr.buttonSettings.image = held.buttonSettings.image;
    webxr.buttonSettings.exitImage = held.buttonSettings.exitImage;
  }
  held.copy(webxr);
}
