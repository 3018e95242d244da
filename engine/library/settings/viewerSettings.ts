import { copyFields, equalFields, field, storeFields, withFields } from "../../core/settings/fields";
import { TypedSettings } from "../../core/settings/typedSettings";
import { Signal } from "../../core/signal";
import { ARButtonSettings, type ImageRecord, XRButtonSettings } from "./buttonSettings";
import { SwitchedOptions } from "./optionGroups";

/** What removes the interaction prompt: the first press or zoom, or the pointer entering the canvas. */
export const InteractionPromptHideType = { INTERACTION: "INTERACTION", MOUSE_ENTER: "MOUSE_ENTER" } as const;
export type InteractionPromptHideType =
  (typeof InteractionPromptHideType)[keyof typeof InteractionPromptHideType];

/** What names an AR file: the configurator's choices (LEGACY), those and what interactions changed (ON), or nothing. */
export const DYNAMIC_STATE = { LEGACY: "LEGACY", ON: "ON", OFF: "OFF" } as const;
export type DYNAMIC_STATE = (typeof DYNAMIC_STATE)[keyof typeof DYNAMIC_STATE];

/** The custom loading screen. A size of 0 keeps the overlay's own. */
export class LoadingSettings extends withFields(SwitchedOptions, {
  /** Six hexadecimal digits without "#". */
  backgroundColor: field("ffffff", { limit: (color) => color.trim() }),
  /** Shows the project's thumbnail behind the screen. */
  displayPlaceholder: false,
  blur: true,
  imageSize: 0,
  /** Starts without a play button. */
  autoplay: true,
  playButtonImageSize: 0,
}) {}

/** The hint over the canvas until the visitor first interacts. */
export class InteractionPromptSettings extends withFields(SwitchedOptions, {
  image: field<ImageRecord | null>(null, {
    clone: (image) => image && { ...image },
    equals: (a, b) => a?.file === b?.file && a?.name === b?.name && a?.extension === b?.extension,
  }),
  imageSize: -1,
  imageVerticalOffset: 0,
  animated: true,
  hideOn: InteractionPromptHideType.INTERACTION as InteractionPromptHideType,
}) {}

export class ARSettings extends withFields(TypedSettings, {
  /** The object or selection that the AR export takes. Null and "" both mean none. */
  exportedSelectionId: field<string | null>(null, {
    equals: (a, b) => (a || null) === (b || null),
    isCurrent: Object.is,
  }),
  dynamicGeneration: DYNAMIC_STATE.ON as DYNAMIC_STATE,
  /** In percent. */
  scaleFactor: 100,
}) {
  private readonly button = new ARButtonSettings();

  constructor() {
    super();
    this.button.sigChange.connect(() => this.sigChange.emit());
  }

  get buttonSettings(): ARButtonSettings {
    return this.button;
  }

  set buttonSettings(settings: ARButtonSettings) {
    if (this.button.equals(settings)) return;
    this.button.copy(settings);
    this.sigChange.emit();
  }

  /** Emits only when the button differs. */
  override copy(other: this): void {
    if (this.equals(other)) return;
    copyFields(this, other);
    this.button.copy(other.button);
  }

  override equals(other: this): boolean {
    return equalFields(this, other) && this.button.equals(other.button);
  }

  reset(): void {
    copyFields(this, this.getDefault());
    storeFields<ARSettings>(this, { exportedSelectionId: "" });
    this.button.reset();
  }
}

/** A session scales the scene by `unitsMultiplier * scaleFactor / 100`. */
export class WebXRSettings extends withFields(SwitchedOptions, {
  /** The visitor may rescale the scene. */
  scaleAllowed: false,
  unitsMultiplier: 1,
  scaleFactor: 100,
}) {
  private readonly button = new XRButtonSettings();

  /** Changes made directly on the button emit on its own signal only. */
  get buttonSettings(): XRButtonSettings {
    return this.button;
  }

  set buttonSettings(settings: XRButtonSettings) {
    if (this.button.equals(settings)) return;
    this.button.copy(settings);
    this.sigChange.emit();
  }

  override copy(other: this): void {
    if (super.equals(other)) {
      this.buttonSettings = other.button;
    } else {
      this.button.copy(other.button);
      super.copy(other);
    }
  }

  override equals(other: this): boolean {
    return super.equals(other) && this.button.equals(other.button);
  }
}

/** How the viewer presents a project around the rendered image. */
export class ViewerSettings {
  readonly loadingSettings = new LoadingSettings();
  readonly interactionPromptSettings = new InteractionPromptSettings();
  readonly arSettings = new ARSettings();
  readonly webxrSettings = new WebXRSettings();
  readonly sigChange = new Signal<ViewerSettings>();
  private whitelistedDomains: readonly string[] = [];
  private genAiPrompts: readonly string[] = [];

  constructor() {
    const { loadingSettings, interactionPromptSettings, arSettings, webxrSettings } = this;
    for (const group of [loadingSettings, interactionPromptSettings, arSettings, webxrSettings]) {
      group.sigChange.connect(() => this.sigChange.emit(this));
    }
  }

  /** The hosts that may embed the project; empty for all. */
  getWhitelistedDomains(): string[] {
    return [...this.whitelistedDomains];
  }

  setWhitelistedDomains(domains: readonly string[]): void {
    this.whitelistedDomains = [...domains];
  }

  getGenAiPrompts(): string[] {
    return [...this.genAiPrompts];
  }

  setGenAiPrompts(prompts: readonly string[]): void {
    this.genAiPrompts = [...prompts];
  }
}
