/*
 * Ties each element type to its class and defines the tags by which the browser creates them.
 * Defining a tag also upgrades matching elements already in the page, so their constructors may
 * run during registration.
 */
import { QeltButton } from "./controls/qeltButton";
import { QeltColorPicker } from "./controls/qeltColorPicker";
import { QeltInput } from "./controls/qeltInput";
import { QeltSelect } from "./controls/qeltSelect";
import { QeltSlider } from "./controls/qeltSlider";
import { QeltSwatch } from "./controls/qeltSwatch";
import { QeltContainer } from "./qeltContainer";
import { QeltCustomizerPopup } from "./qeltCustomizerPopup";
import { QeltDivider } from "./qeltDivider";
import { QeltEmbedWindow } from "./qeltEmbedWindow";
import { QeltImage } from "./qeltImage";
import { QeltText } from "./qeltText";
import { getTagName, WebCompType } from "./vocabulary";

/**
 * The Record type turns a missing entry into a compile error when a type is added.
 */
const ELEMENTS: Record<WebCompType, CustomElementConstructor> = {
  [WebCompType.CUSTOMIZER_POPUP]: QeltCustomizerPopup,
  TEXT: QeltText,
  BUTTON: QeltButton,
  SWATCH: QeltSwatch,
  SELECT: QeltSelect,
  IMAGE: QeltImage,
  DIVIDER: QeltDivider,
  CONTAINER: QeltContainer,
  SLIDER: QeltSlider,
  INPUT: QeltInput,
  EMBED_WINDOW: QeltEmbedWindow,
  COLOR_PICKER: QeltColorPicker,
};

/** Defines the custom elements of customizers. It may be called again. */
export function registerWebConponents(): void {
  for (const [type, element] of Object.entries(ELEMENTS)) {
    // For example, EMBED_WINDOW becomes qelt-embed_window.
    const name = getTagName(type as WebCompType);
    // `define` throws for a name that is already taken, so a repeated call has to skip it.
    if (!customElements.get(name)) customElements.define(name, element);
  }
}
