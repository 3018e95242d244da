/*
 * Puts built widgets into the popup of a customizer, styles the popup from the customizer's
 * settings and shows or hides it. A popup that is passed in gets new children and is kept;
 * otherwise a hidden one is created and handed to the caller. In both cases the same style passes
 * follow, and the visibility is set at the end.
 */
import { VISIBILITY_MODE } from "../../framework/constants";
import type { Customizer } from "../../model/widgets/customizer";
import type { WebComp } from "../../panels/webComp";
import { WebCompPopup } from "../../panels/webCompPopup";
import type { CUSTOMIZER_MODE } from "../customizerMode";
import {
  applyBackgroundStyle,
  applyCustomizerBorder,
  applyCustomizerLayout,
  applyCustomizerShadowAndBlur,
  applyFlexLayout,
  replaceClassList,
} from "../styling/stylePasses";

export interface PopupContent {
  /** The popup to refill, when the customizer has one. */
  readonly popup: WebCompPopup | undefined;
  readonly customizer: Customizer;
  readonly widgets: readonly (WebComp | undefined)[];
  readonly visible: boolean;
  /** Gets a new popup before it is styled and shown. */
  readonly onCreate: (popup: WebCompPopup) => void;
  readonly mode: CUSTOMIZER_MODE;
}

/** Puts the widgets into the customizer's popup and styles it. */
export function createCustomizerPopup(content: PopupContent): WebCompPopup {
  const { customizer, widgets } = content;
  const { settings } = customizer;
  const databaseId = customizer.getDatabaseId();
  // Skips the gaps that elements with nothing to show have left in the list.
  for (const widget of widgets) widget?.setCustomizerId(databaseId);

  const popup =
    content.popup?.setChildren(widgets) ??
    new WebCompPopup({ databaseId, slots: widgets, visible: false, visibilityMode: VISIBILITY_MODE.OPACITY });
  // A refilled popup isn't reported again, so whatever the caller sets up here is set up once for
  // each popup.
  if (!content.popup) content.onCreate(popup);

  applyCustomizerLayout(popup, customizer);
  applyBackgroundStyle(popup, settings);
  applyCustomizerBorder(popup, settings);
  applyCustomizerShadowAndBlur(popup, settings, content.mode);
  applyFlexLayout(popup, settings);
  replaceClassList(popup, settings);
  // The visibility comes last, so that a new popup, which starts hidden, appears with its styles
  // in place.
  return popup.toggleClass("hideBackground", settings.background === "").setVisible(content.visible);
}
