import { QeltButton } from "./qeltButton";
import { QeltColorPicker } from "./qeltColorPicker";
import { QeltContainer } from "./qeltContainer";
import { QeltCustomizerPopup } from "./qeltCustomizerPopup";
import { QeltDivider } from "./qeltDivider";
import { QeltEmbedWindow } from "./qeltEmbedWindow";
import { QeltImage } from "./qeltImage";
import { QeltInput } from "./qeltInput";
import { QeltSelect } from "./qeltSelect";
import { QeltSlider } from "./qeltSlider";
import { QeltSwatch } from "./qeltSwatch";
import { QeltText } from "./qeltText";
import { getTagName, WebCompType } from "./vocabulary";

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
    const name = getTagName(type as WebCompType);
    if (!customElements.get(name)) customElements.define(name, element);
  }
}
