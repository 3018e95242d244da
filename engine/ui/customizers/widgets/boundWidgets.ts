// The widgets that show and change a variable.
import { clamp01 } from "../../../core/math/scalars";
import { WebCompType } from "../../elements/vocabulary";
import { DIMENSION_TYPE } from "../../model/vocabulary";
import type { ColorData, ColorDataSettings } from "../../model/widgets/colorData";
import type { InputFieldData } from "../../model/widgets/inputFieldData";
import type { SliderData } from "../../model/widgets/sliderData";
import type { WebComp } from "../../panels/webComp";
import { colorWithOpacity } from "../styling/cssValues";
import {
  applyBackgroundStyle,
  applyCustomizerBorder,
  applyCustomizerFont,
  applyCustomizerLayout,
  paintFocusBackground,
  replaceClassList,
} from "../styling/stylePasses";
import { forEachUniqueSettingsElement, styleUniqueTargets } from "../styling/styleTargets";
import { type BuildContext, getWidget } from "./customizerItems";
import { getBoundVariable, getFieldValue, getPanelColor } from "./variableValues";
import { isTyping, showText } from "./widgetTexts";

/**
 * Takes the place of a minimum height that is zero, negative or not finite, in pixels.
 */
const DEFAULT_PALETTE_MIN_HEIGHT = 88;
/** The height of the hue slider below the palette. */
const PALETTE_HEIGHT_INSET = 8;

/**
 * The slider element works on a scale from 0 to 1, so the step and the value are both divided by
 * the range here. With min 10, max 30, step 5 and value 15, the range is 20, the step becomes 0.25
 * and the progress (15 - 10) / 20 = 0.25.
 */
export function buildSliderWidget(element: SliderData, context: BuildContext): WebComp {
  const { settings } = element;
  const { min, max, step, trackEnabled, trackColor, trackOpacity } = settings;
  const value = getBoundVariable(element)?.value;
  const range = max - min;
  // When min equals max there is nothing to divide by, so the step is 1 and the progress 0. A
  // missing variable, or one whose value isn't a number, also gives progress 0, and a value
  // outside the range is clamped to one of the ends.
  const widget = getWidget(context, element, WebCompType.SLIDER, {
    step: range === 0 ? 1 : step / range,
    label: element.getName(),
    knot_size: settings.knotSize,
    track_height: settings.trackHeight,
    progress: typeof value === "number" && range !== 0 ? clamp01((value - min) / range) : 0,
  });
  styleUniqueTargets(widget, {
    background: trackEnabled ? colorWithOpacity(trackColor, trackOpacity) : "transparent",
  });
  applyCustomizerLayout(widget, element);
  // The widget may be one that was reused while it had the focus. Without this callback the
  // rebuild would paint it in its plain background, although no new focus event follows.
  const focus = { activeItems: [], callback: paintFocusBackground(settings) };
  applyBackgroundStyle(widget, settings, widget.isFocused() ? focus : undefined);
  replaceClassList(widget, settings);
  return widget;
}

/**
 * Leaves the value alone while the user is typing in the field, so that a rebuild doesn't
 * overwrite a half-finished entry. The other attributes and the styles are still updated.
 */
export function buildInputWidget(element: InputFieldData, context: BuildContext): WebComp {
  const { settings } = element;
  const value = getFieldValue(getBoundVariable(element), settings);
  const widget = getWidget(context, element, WebCompType.INPUT, {
    label: element.getName(),
    step_count: settings.steps,
    min: settings.min,
    max: settings.max,
    use_range: settings.rangeEnabled,
    type: settings.inputType,
  });
  // The value comes last, because a number field snaps it to the step and range that it has at that moment.
  if (!isTyping(widget)) showText(context.longTexts, { widget, attribute: "value", text: String(value) });
  applyCustomizerLayout(widget, element);
  applyCustomizerBorder(widget, settings);
  applyBackgroundStyle(widget, settings);
  applyCustomizerFont(widget, settings, context.fonts);
  replaceClassList(widget, settings);
  return widget;
}

/**
 * With a fixed height, the palette leaves room for the hue slider and the gap: a minHeight of 100
 * with a spacing of 10 gives 100 - 8 - 10 = 82. With any other height type the result is 100. A
 * minHeight of 0 falls back to 88, which gives 70 when fixed.
 */
export function getPalettePanelMinHeight({ minHeight, spacing, heightType }: ColorDataSettings): number {
  const height = Number.isFinite(minHeight) && minHeight > 0 ? minHeight : DEFAULT_PALETTE_MIN_HEIGHT;
  // A negative or non-finite spacing counts as 0, because it would otherwise make the palette
  // taller or turn the result into NaN.
  const gap = Number.isFinite(spacing) ? Math.max(0, spacing) : 0;
  return heightType === DIMENSION_TYPE.FIXED ? Math.max(0, height - PALETTE_HEIGHT_INSET - gap) : height;
}

export function buildColorPickerWidget(element: ColorData, context: BuildContext): WebComp {
  const { settings } = element;
  // Without a colour the list is empty, so no attribute is passed and a reused picker keeps what
  // it shows. Otherwise each channel becomes an attribute, rounded to a whole number.
  const color = Object.entries(getPanelColor(getBoundVariable(element)) ?? {});
  const attributes = Object.fromEntries(color.map(([name, value]) => [name, Math.round(value)]));
  const widget = getWidget(context, element, WebCompType.COLOR_PICKER, attributes);
  applyCustomizerLayout(widget, element);
  replaceClassList(widget, settings);
  // The palette gets the minimum height, and the other targets get the spacing as their gap. Both
  // have to use the same spacing, since a fixed palette height has already been reduced by it.
  forEachUniqueSettingsElement(widget, ({ classList, style }) => {
    if (classList.contains("qelt-color-picker_palette"))
      style.minHeight = `${getPalettePanelMinHeight(settings)}px`;
    else style.gap = `${settings.spacing}px`;
  });
  return widget;
}
