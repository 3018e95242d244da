// Each pass writes one group of style settings onto a widget and its marked nodes, over whatever was there.
import { CLASS_QELT_ACTIVE, WebCompData } from "../../elements/vocabulary";
import { toRem } from "../../framework/markup";
import type { CssBgLayout, CssBorderLayout, CssFontLayout, CssLayout } from "../../model/compositions";
import type { QeltFont } from "../../model/qeltFont";
import { DIMENSION_TYPE } from "../../model/vocabulary";
import type { ContainerDataSettings } from "../../model/widgets/containerData";
import type { CustomizerSettings } from "../../model/widgets/customizerSettings";
import type { WebComp } from "../../panels/webComp";
import { CUSTOMIZER_MODE } from "../customizerMode";
import {
  alignmentToFlex,
  colorWithOpacity,
  effectiveOpacity,
  getFlexAlignment,
  isDocked,
  parseFontWeight,
  sizeModeToCss,
} from "./cssValues";
import type { PanelFonts } from "./fontFaces";
import { type ActiveOptions, getCustomizerElements, matchActiveItem } from "./styleTargets";

type LayoutSettings = InstanceType<typeof CssLayout>;
type BorderSettings = InstanceType<typeof CssBorderLayout>;
export type BackgroundSettings = InstanceType<typeof CssBgLayout>;
export type FontStyleSettings = InstanceType<typeof CssFontLayout>;

/**
 * DEFAULT maps to an empty string, which removes the inline property, so a text that was uppercase
 * before falls back to what the style sheets say.
 */
const TEXT_TRANSFORMS = {
  DEFAULT: "",
  CAMELCASE: "capitalize",
  UPPERCASE: "uppercase",
  LOWERCASE: "lowercase",
};

/**
 * A docked panel has square corners whatever its settings hold. The layout and the border pass
 * both take the radius from here, so they write the same number.
 */
const getRadius = (settings: LayoutSettings) => (isDocked(settings) ? 0 : settings.borderRadius);

/**
 * Sizes the widget and rounds its marked nodes. Width and height are handled apart, so one may be
 * fixed while the other follows another mode.
 */
export function applyCustomizerLayout(widget: WebComp, { settings }: { settings: LayoutSettings }): void {
  const { width, widthType, height, heightType } = settings;
  const { top, right, bottom, left } = settings.paddings;
  const { style } = widget;
  // Where sizeModeToCss has no value for a mode, the inline size from before stays instead of
  // being cleared.
  style.width = sizeModeToCss(width, widthType) ?? style.width;
  style.height = sizeModeToCss(height, heightType) ?? style.height;
  style.padding = `${top}px ${right}px ${bottom}px ${left}px`;
  // A fixed size is its own minimum too, because a flex parent could otherwise shrink the widget
  // below it: a fixed width of 180 gives a min-width of 180px.
  style.minWidth = widthType === DIMENSION_TYPE.FIXED ? `${width}px` : "auto";
  style.minHeight = heightType === DIMENSION_TYPE.FIXED ? `${height}px` : "auto";
  for (const target of getCustomizerElements(widget, WebCompData.BORDER_RADIUS))
    target.style.borderRadius = `${getRadius(settings)}px`;
  // The attribute takes the bare number without a unit. applyCustomizerBorder sets it as well,
  // from the same function, so the order of the two passes doesn't matter here.
  widget.setAttribute("border_radius", getRadius(settings));
}

/** Lays out the children of a panel or container. */
export function applyFlexLayout(widget: WebComp, settings: ContainerDataSettings | CustomizerSettings): void {
  // The alignment is worked out for one direction. In a row, RIGHT_TOP gives justify-content
  // flex-end and align-items flex-start, while a column swaps the axes, so both settings have to
  // be written together.
  const { flexDirection, alignElements, gap } = settings;
  Object.assign(widget.style, {
    flexDirection,
    ...getFlexAlignment(alignElements, flexDirection),
    gap: `${gap}px`,
  });
}

/** The element draws its border itself, from attributes. */
export function applyCustomizerBorder(widget: WebComp, settings: BorderSettings): void {
  // The colours become a part of the element's style sheet, to which any other text could add rules.
  const color = (enabled: boolean, value: string | null, opacity: number, otherwise: string) =>
    enabled && value && /^\s*#?\w+$/.test(value)
      ? colorWithOpacity(value, effectiveOpacity(settings, opacity))
      : otherwise;
  // This is also what the active and hover colours fall back to. The test lets through one word
  // with an optional "#", such as "#e07a3f" or "red", while "rgb(1, 2, 3)" counts as no colour. A
  // border that is off gives an empty string.
  const base = color(settings.borderColorEnabled, settings.borderColor, settings.borderOpacity, "");
  const attributes = {
    border_color: base,
    border_active_color: color(
      settings.activeBorderEnabled,
      settings.activeBorderColor,
      settings.activeBorderOpacity,
      base,
    ),
    border_hover_color: color(
      settings.borderHoverEnabled,
      settings.borderHoverColor,
      settings.borderHoverOpacity,
      base,
    ),
    border_thickness: settings.borderThickness,
    border_radius: getRadius(settings),
  };
  // An existing attribute is overwritten even by an empty colour, so nothing of an earlier setting
  // stays behind.
  for (const [name, value] of Object.entries(attributes)) widget.setAttribute(name, value);
}

/**
 * Returns the targets that the caller has to style itself. With active options, the filter has a
 * side effect: each target that matches goes to the callback and is left out of the result. All
 * callbacks have run before the caller paints the rest. Without options, every target is returned.
 */
function getPlainTargets(widget: WebComp, marker: WebCompData, active?: ActiveOptions): HTMLElement[] {
  const takeActive = active && matchActiveItem(active.activeItems, active.callback);
  return getCustomizerElements(widget, marker).filter((target) => !takeActive?.(target));
}

/** Whether the element is the selected option while the pointer is on another one. */
function isSelectedElsewhere(element: HTMLElement, hoveredId: unknown): boolean {
  // An element without a uuid yields null here, which differs from an undefined hoveredId, so a
  // selected one still counts as selected elsewhere.
  return element.classList.contains(CLASS_QELT_ACTIVE) && element.getAttribute("uuid") !== hoveredId;
}

// Backgrounds

function getBackground(settings: BackgroundSettings): string {
  // As a value of the shorthand, "none" also resets a colour that was painted before.
  return settings.backgroundEnabled
    ? colorWithOpacity(settings.background, effectiveOpacity(settings, settings.backgroundOpacity))
    : "none";
}

/**
 * Targets that the active options match keep what their callback painted, since the loop never
 * reaches them.
 */
export function applyBackgroundStyle(
  widget: WebComp,
  settings: BackgroundSettings,
  active?: ActiveOptions,
): void {
  for (const target of getPlainTargets(widget, WebCompData.BACKGROUND, active))
    target.style.background = getBackground(settings);
}

/**
 * Makes a painter that can serve as the callback of ActiveOptions. The id is fixed when the
 * painter is made, so another hovered option needs a new one, but the settings are read at each
 * call. If A is selected and the pointer is on B, B gets the hover background and A its normal
 * one.
 */
export function paintHoverBackground(settings: BackgroundSettings, hoveredId: unknown) {
  return (element: HTMLElement) => {
    element.style.background =
      settings.backgroundHoverEnabled && !isSelectedElsewhere(element, hoveredId)
        ? colorWithOpacity(
            settings.backgroundHover,
            effectiveOpacity(settings, settings.backgroundHoverOpacity),
          )
        : getBackground(settings);
  };
}

/**
 * With the focus background turned off, the painter writes the normal background, so it can be
 * called in either case.
 */
export function paintFocusBackground(settings: BackgroundSettings) {
  return (element: HTMLElement) => {
    element.style.background = settings.backgroundFocusEnabled
      ? colorWithOpacity(settings.backgroundFocus, settings.backgroundFocusOpacity)
      : getBackground(settings);
  };
}

// Text

function getFontColor({ fontColorEnabled, fontColor, fontColorOpacity }: FontStyleSettings): string {
  // A colour that is off makes the text invisible, but it still takes up its space.
  return fontColorEnabled ? colorWithOpacity(fontColor, fontColorOpacity) : "transparent";
}

export function applyFontColorStyle(
  widget: WebComp,
  settings: FontStyleSettings,
  active?: ActiveOptions,
): void {
  for (const target of getPlainTargets(widget, WebCompData.FONT, active))
    target.style.color = getFontColor(settings);
}

/**
 * Follows the same rule as paintHoverBackground, so that text and background of an option change
 * together: a selected option shows its hover colour only while the pointer is on that option
 * itself.
 */
export function paintHoverFontColor(settings: FontStyleSettings, hoveredId: unknown) {
  return (element: HTMLElement) => {
    element.style.color =
      settings.fontHoverEnabled && !isSelectedElsewhere(element, hoveredId)
        ? colorWithOpacity(settings.fontHoverColor, settings.fontHoverOpacity)
        : getFontColor(settings);
  };
}

function applyTypeface({ style }: HTMLElement, font: QeltFont, fonts: PanelFonts): void {
  // Besides returning the prefixed family, this call records the font. The browser can load it
  // only after declare() of the same PanelFonts has written its font face.
  style.fontFamily = fonts.use(font);
  // An element without an inline weight counts as regular, so a font of weight "Regular" writes
  // nothing to a fresh element. After "Bold Italic", which sets 700 and italic, "Regular" differs
  // from the inline weight, and both properties are written again.
  if (font.getWeight().toLowerCase() === (style.fontWeight || "regular")) return;
  const face = parseFontWeight(font.getWeight());
  style.fontWeight = face.weight;
  style.fontStyle = face.style;
}

/**
 * Both distances are multiples of the font size: with a size of 11 and a distanceY of 1.3, the
 * line height is toRem of 14.3. Without a font, the family and weight from before stay.
 */
export function applyCustomizerFont(widget: WebComp, settings: FontStyleSettings, fonts: PanelFonts): void {
  const { font } = settings;
  const { fontSize, distanceX, distanceY, textAlign, textHeight } = settings.fontSettings;
  for (const target of getCustomizerElements(widget, WebCompData.FONT)) {
    if (font) applyTypeface(target, font, fonts);
    Object.assign(target.style, {
      fontSize: toRem(fontSize),
      letterSpacing: toRem(distanceX * fontSize),
      lineHeight: toRem(distanceY * fontSize),
      textAlign,
      justifyContent: alignmentToFlex(textAlign),
      textTransform: TEXT_TRANSFORMS[textHeight],
    });
  }
  // No active options are passed, so this gives active items the normal colour too. A colour pass
  // that treats them differently has to run after this one.
  applyFontColorStyle(widget, settings);
}

// Panels

export function applyCustomizerShadowAndBlur(
  popup: WebComp | null | undefined,
  settings: CustomizerSettings,
  mode: CUSTOMIZER_MODE,
): void {
  if (!popup) return;
  const isFloating = !isDocked(settings);
  // A docked panel gets no blur and no transition, even if its settings enable them.
  const blur = settings.blurEnabled && isFloating ? `blur(${settings.blur}px)` : "unset";
  // In the editor, changes to a panel show at once instead of sliding into place.
  const isAnimated = settings.transitionEnabled && isFloating && mode !== CUSTOMIZER_MODE.EDIT;
  // Some versions of Safari know the property only by its prefixed name, so both are kept at the
  // same value.
  popup.element().style.setProperty("-webkit-backdrop-filter", blur);
  popup.style.backdropFilter = blur;
  popup.style.boxShadow = settings.shadow ? "0px 0px 20px rgb(0 0 0 / 25%)" : "none";
  // A duration alone applies to all properties that can be animated.
  popup.style.transition = isAnimated ? `${settings.transition}s` : "unset";
}

export function replaceClassList(widget: WebComp, { classList }: LayoutSettings): void {
  widget.repleaceClassList(classList);
}
