// The two looks of a switcher: a drop-down list and a row of swatches.
import { equalArrays } from "../../../core/values/sets";
import { DEFAULT_IMAGE_TEXTURE } from "../../../materials/builtInTextures";
import { MaterialInterface } from "../../../materials/materialInterface";
import { MaterialPBR } from "../../../materials/materialPbr";
import { toHexColor } from "../../../textures/settings/expressionColor";
import { TextureConfig } from "../../../textures/settings/textureConfig";
import { WebCompData, WebCompType } from "../../elements/vocabulary";
import { createElement, toRem } from "../../framework/markup";
import type { UserInterface } from "../../model/userInterface";
import type { SwitcherSettings } from "../../model/widgets/switcherSettings";
import { getSlottedDatabaseId, type WebComp } from "../../panels/webComp";
import {
  applyBackgroundStyle,
  applyCustomizerBorder,
  applyCustomizerFont,
  applyCustomizerLayout,
  replaceClassList,
} from "../styling/stylePasses";
import { markAsTarget, styleUniqueTargets } from "../styling/styleTargets";
import { type BuildContext, updateCustomizerItem } from "./customizerItems";
import type { SwitcherChoices, SwitcherOption } from "./switcherChoices";
import { getImageStyle } from "./widgetImages";
import { shorten, showText } from "./widgetTexts";

export type SwitcherElement = UserInterface<SwitcherSettings>;

const SLOT_NAME = "option";
/**
 * The id of the single swatch that a switcher without options shows. It takes part in the
 * comparison of ids in `buildSwatchWidget`, so the placeholder is replaced once real options
 * arrive.
 */
const PLACEHOLDER_ID = "none";
/** Stands in for the preview of an option that has none yet. It is never changed. */
const EMPTY_SLOT = new TextureConfig();

const getOptionElements = (widget: WebComp) => widget.getSlots() as HTMLElement[];

/**
 * Serves both looks, since it only relies on the widget and the settings they share. The font
 * colour is handed to the unique targets as their stroke.
 */
export function styleSwitcher(widget: WebComp, element: SwitcherElement, { fonts }: BuildContext): void {
  const { settings } = element;
  applyCustomizerLayout(widget, element);
  applyBackgroundStyle(widget, settings);
  applyCustomizerBorder(widget, settings);
  applyCustomizerFont(widget, settings, fonts);
  replaceClassList(widget, settings);
  styleUniqueTargets(widget, { stroke: settings.fontColor });
}

// Select

function createSelectOption(option: SwitcherOption, { height, paddingY = 0 }: SwitcherSettings): HTMLElement {
  // `buildSelectWidget` compares an item's text with the same shortened name, so both places must
  // cut alike. With the full name here, a long option would be created anew at every build.
  const item = createElement("li", "", shorten(option.getName()));
  item.setAttribute("uuid", option.getDatabaseId());
  item.dir = "auto";
  // The padding counts twice, above and below: a height of 40 with a `paddingY` of 4 leaves 32 for
  // the item.
  item.style.height = toRem(height - 2 * paddingY);
  return markAsTarget(item, WebCompData.FONT, WebCompData.BACKGROUND);
}

/**
 * Updates the widget first, then reads the items it already holds and matches them to the options
 * by database id. The children are set in the order of the options, whether reused or new.
 */
export function buildSelectWidget(
  element: SwitcherElement,
  { widgetId, options, selected }: SwitcherChoices,
  { popup }: BuildContext,
): WebComp {
  const widget = updateCustomizerItem(popup, widgetId, {
    type: WebCompType.SELECT,
    slotName: SLOT_NAME,
    webCompAttributes: { selected: selected?.getDatabaseId(), label: element.getName() },
  });
  // Items stay as long as they are right, so that a rebuild doesn't take them from under the pointer.
  const current = new Map(getOptionElements(widget).map((item) => [getSlottedDatabaseId(item), item]));
  const items = options.map((option) => {
    // For a new option this is undefined, and so is its `textContent`, which equals no string. A
    // renamed option fails the same comparison, so both cases lead to a new item.
    const item = current.get(option.getDatabaseId());
    return item?.textContent === shorten(option.getName())
      ? item
      : createSelectOption(option, element.settings);
  });
  return widget.setChildren(items);
}

// Swatches

function createPreviewImage(): HTMLImageElement {
  const image = Object.assign(createElement("img"), { alt: "", draggable: false });
  Object.assign(image.style, { display: "block", width: "100%", height: "100%", pointerEvents: "none" });
  return image;
}

/**
 * The content becomes the first child, which is the element that `showOptionPreview` styles. The
 * id has to be one that `buildSwatchWidget` lists, or the swatches would be rebuilt each time.
 */
function createSwatch(id: string, content: HTMLElement): HTMLElement {
  const swatch = createElement("div", "qelt-swatch_wrapper", content);
  swatch.setAttribute("alt", "material");
  swatch.setAttribute("uuid", id);
  return markAsTarget(swatch, WebCompData.BORDER, WebCompData.BORDER_RADIUS);
}

/**
 * The image starts without a source. `showOptionPreview` fills it in once the swatch is among the
 * widget's slots.
 */
function createSwatchOption(option: SwitcherOption): HTMLElement {
  const swatch = createSwatch(option.getDatabaseId(), createPreviewImage());
  swatch.title = option.getName();
  return swatch;
}

/**
 * A plain white block fills the place of the image. No option belongs to it, so
 * `buildSwatchWidget` gives it a size but no preview.
 */
function createPlaceholderSwatch(): HTMLElement {
  const block = createElement("div");
  Object.assign(block.style, { width: "100%", height: "100%", background: "#fff" });
  const swatch = createSwatch(PLACEHOLDER_ID, block);
  swatch.classList.add("placeholder-swatch");
  return swatch;
}

/**
 * Neither side exceeds `swatchSize`; the shorter one follows the ratio of the texture. With a size
 * of 40, an image of 200 by 100 has the ratio 2 and gives 40 by 20, while one of 100 by 200 gives
 * 20 by 40.
 */
function sizeSwatch(swatch: HTMLElement, settings: SwitcherSettings, slot?: TextureConfig): void {
  const side = settings.swatchSize;
  const size = settings.swatchPreserveAspectRatio ? slot?.texture?.getOriginalSize() : undefined;
  // A texture that is missing or has no size yet counts as square, which also avoids a division by
  // zero.
  const ratio = size?.width && size.height ? size.width / size.height : 1;
  Object.assign(swatch.style, {
    width: `${ratio < 1 ? Math.round(side * ratio) : side}px`,
    height: `${ratio > 1 ? Math.round(side / ratio) : side}px`,
    margin: "auto 0",
  });
}

/** Shows the author's image of the option; without one, a material's thumbnail or the default image. */
function showOptionPreview(
  swatch: HTMLElement,
  option: SwitcherOption,
  settings: SwitcherSettings,
  { images }: BuildContext,
): void {
  const slot = settings.getPreviewConfig(option) ?? EMPTY_SLOT;
  const material = option instanceof MaterialInterface ? option : null;
  // Null remains only for a material without an image of its own, and it selects the thumbnail at
  // the end of this method. Every other option falls back to the default texture.
  const texture = slot.texture ?? (material ? null : DEFAULT_IMAGE_TEXTURE.texture);
  // Until its thumbnail is there, a material is shown by its colour.
  const backgroundColor =
    !texture && material instanceof MaterialPBR
      ? toHexColor(material.colorConfig.getOverlayColor(material.baseColor))
      : "";
  // An image that reached the outer edge of the frame would show through its antialiasing.
  const hasFrame = settings.borderColorEnabled && settings.borderThickness >= 1;
  // The rounding shrinks with the inset, so a radius of 8 is clipped with 7, and a radius of 0
  // stays 0. Without a frame the empty string removes a clip set earlier.
  const clipPath = hasFrame ? `inset(1px round ${Math.max(0, settings.borderRadius - 1)}px)` : "";
  const styles = { ...getImageStyle(texture, slot), backgroundColor, clipPath };
  // Reads the first child at each call, because `place` may have exchanged it since the last one.
  const restyle = () => Object.assign((swatch.firstChild as HTMLElement).style, styles);
  // Runs when the content has loaded. A URL goes into the image that is there, or into a new one
  // if an animated element took its place; an element is shown as it is.
  const place = (content: string | HTMLElement) => {
    const image = swatch.querySelector<HTMLImageElement>(":scope > img") ?? createPreviewImage();
    const shown = typeof content === "string" ? Object.assign(image, { src: content }) : content;
    shown.style.pointerEvents = "none";
    // An image that is already in the swatch stays attached and only changes its source.
    if (shown.parentNode !== swatch) swatch.replaceChildren(shown);
    restyle();
  };
  // Needed before loading too: a material's colour has to show while its thumbnail is rendered,
  // and `place` isn't called at all when the swatch already shows this content, though its styles
  // may have changed.
  restyle();
  // Nothing waits for these promises: both methods catch the errors of loading themselves and
  // deliver their result through `place`. They remember requests by swatch element, so a new
  // swatch loads its image again.
  if (texture) void images.show(swatch, texture, slot, place);
  else if (material) void images.showMaterial(swatch, material, place);
}

/**
 * Keeps the swatches while their ids fit the options, and with them the loaded images. Sizes and
 * styles are applied at every build, so a changed setting needs no new elements.
 */
export function buildSwatchWidget(
  element: SwitcherElement,
  { widgetId, options, selected }: SwitcherChoices,
  context: BuildContext,
): WebComp {
  const { settings } = element;
  const widget = updateCustomizerItem(context.popup, widgetId, {
    type: WebCompType.SWATCH,
    slotName: SLOT_NAME,
    webCompAttributes: {
      selected: selected?.getDatabaseId(),
      label: element.getName(),
      show_display_name: settings.displayName ? "true" : "",
    },
  });
  // "Mixed" stands for a missing selection. It is also the text when `displayName` is off, where
  // `show_display_name` is empty.
  const name = settings.displayName && selected ? selected.getName() : "Mixed";
  // A long name isn't shown here but joins `longTexts`, to be shown by `fitTexts`.
  showText(context.longTexts, { widget, attribute: "display_name", text: name });
  // Without options the list still has one id, so a placeholder that is already there matches and
  // isn't created again.
  const ids = options.length > 0 ? options.map((option) => option.getDatabaseId()) : [PLACEHOLDER_ID];
  if (settings.swatchesNeedUpdate || !equalArrays(ids, getOptionElements(widget).map(getSlottedDatabaseId)))
    widget.setChildren(options.length > 0 ? options.map(createSwatchOption) : [createPlaceholderSwatch()]);
  styleUniqueTargets(widget, { gap: `${settings.spacing}px`, justifyContent: settings.alignment });
  // Swatches and options are paired by index. For the placeholder there is no option at index 0,
  // hence the check before the preview.
  getOptionElements(widget).forEach((swatch, index) => {
    sizeSwatch(swatch, settings, settings.getPreviewConfig(options[index]));
    if (options[index]) showOptionPreview(swatch, options[index], settings, context);
  });
  return widget;
}
