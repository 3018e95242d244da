/*
 * Holds the static markup and CSS text from which the shadow tree of every element type is built.
 * `TemplateBuilder` asks for both by type, parses the markup and puts the style in front of it,
 * once for each element constructed. The element classes then find their nodes by selector and
 * don't check for null, so a class name, tag or slot changed here has to change there too. For
 * example, `QeltImage` needs the img, `.qelt-image` and `.stroke-wrapper`, and `QeltText` takes
 * the first span.
 */
import base from "./styles/base.css?inline";
import button from "./styles/button.css?inline";
import colorPicker from "./styles/colorPicker.css?inline";
import container from "./styles/container.css?inline";
import divider from "./styles/divider.css?inline";
import embedWindow from "./styles/embedWindow.css?inline";
import image from "./styles/image.css?inline";
import input from "./styles/input.css?inline";
import popup from "./styles/popup.css?inline";
import select from "./styles/select.css?inline";
import slider from "./styles/slider.css?inline";
import swatch from "./styles/swatch.css?inline";
import text from "./styles/text.css?inline";
import { WebCompData, WebCompType } from "./vocabulary";

/**
 * These are bare attribute names, placed in the markup as markers without a value. The border code
 * of `QeltWebComponent` uses them as selectors: the node with the BORDER marker carries the frame
 * as its `::after`, and nodes with the BORDER_RADIUS marker get the radius.
 */
const { DIMENSIONS, BACKGROUND, BORDER, BORDER_RADIUS, FONT, UNIQUE_SETTINGS } = WebCompData;
/**
 * The markers of a control whose single node takes the font, size, background and border styles
 * together. The button and the select's button share it.
 */
const CONTROL = `${FONT} ${DIMENSIONS} ${BACKGROUND} ${BORDER} ${BORDER_RADIUS}`;

/** The shadow tree and base style of each element type. No project content ever enters this markup. */
const TEMPLATES: Record<WebCompType, { readonly style: string; readonly markup: string }> = {
  [WebCompType.CUSTOMIZER_POPUP]: {
    style: container + popup,
    markup: `<div id="selection_rect-wrapper"></div><slot></slot>`,
  },
  CONTAINER: { style: container, markup: "<slot></slot>" },
  TEXT: { style: text, markup: `<span class="qelt-text_label" dir="auto"></span>` },
  BUTTON: {
    style: button,
    markup: `<button type="button" class="qelt-button" dir="auto" ${CONTROL}></button>`,
  },
  DIVIDER: {
    style: divider,
    markup: `<div class="qelt-divider" ${DIMENSIONS} ${BACKGROUND} ${BORDER_RADIUS}></div>`,
  },
  IMAGE: {
    style: image,
    markup: `
      <div class="qelt-image">
        <slot><img draggable="false" ${UNIQUE_SETTINGS} ${DIMENSIONS} ${BORDER} ${BORDER_RADIUS}></slot>
        <div class="stroke-wrapper"></div>
      </div>`,
  },
  SELECT: {
    style: select,
    markup: `
      <div class="qelt-select">
        <button type="button" class="qelt-select_button" role="combobox" aria-controls="list" aria-expanded="false" ${CONTROL}>
          <span class="qelt-select_button-text" dir="auto"></span>
          <svg class="qelt-select_arrow" width="24" height="24" viewBox="0 0 24 24">
            <path d="M8.5 10.5 12 14l3.5-3.5" ${UNIQUE_SETTINGS}/>
          </svg>
        </button>
        <ul id="list" class="qelt-select_list" role="listbox" ${BORDER_RADIUS}><slot name="option"></slot></ul>
      </div>`,
  },
  SWATCH: {
    style: swatch,
    markup: `
      <ul class="qelt-swatch" role="listbox" aria-orientation="horizontal" tabindex="0" ${DIMENSIONS} ${BACKGROUND} ${UNIQUE_SETTINGS}>
        <slot name="option"></slot>
      </ul>
      <span class="qelt-swatch_display-name" dir="auto" ${FONT}></span>`,
  },
  SLIDER: {
    style: slider,
    markup: `
      <div class="qelt-slider" role="slider" tabindex="0">
        <div class="qelt-slider_knot" ${BACKGROUND}></div>
        <div class="qelt-slider_track" ${UNIQUE_SETTINGS}></div>
      </div>`,
  },
  INPUT: {
    style: input,
    markup: `
      <div class="qelt-input" ${DIMENSIONS}>
        <input spellcheck="false" dir="auto" ${FONT} ${BACKGROUND} ${BORDER} ${BORDER_RADIUS} ${UNIQUE_SETTINGS}>
        <div class="dragIcon">
          <svg width="16" height="16" viewBox="0 0 16 16"><path d="M5.5 6.5 8 4l2.5 2.5M5.5 9.5 8 12l2.5-2.5"/></svg>
        </div>
      </div>`,
  },
  EMBED_WINDOW: {
    style: embedWindow,
    markup: `<div class="qelt-embed" ${BORDER} ${BORDER_RADIUS}><slot></slot></div>`,
  },
  COLOR_PICKER: {
    style: colorPicker,
    markup: `
      <div class="qelt-color-picker" ${UNIQUE_SETTINGS}>
        <div class="qelt-color-picker_palette" tabindex="0" ${BORDER_RADIUS} ${UNIQUE_SETTINGS}>
          <div class="qelt-color-picker_palette-pointer">
            <div class="qelt-color-picker_palette-pointer-inner"></div>
          </div>
        </div>
        <div class="qelt-color-picker_hue-slider" tabindex="0">
          <div class="qelt-color-picker_hue-slider-knot"></div>
          <div class="qelt-color-picker_hue-slider-track" ${BORDER_RADIUS}></div>
        </div>
      </div>`,
  },
};

export function template_4(type: WebCompType): string {
  // The longer entries start with a line break and indentation. Without the trim, the shadow tree
  // would begin and end with whitespace text nodes.
  return TEMPLATES[type].markup.trim();
}

export function styles_4(type: WebCompType): string {
  // The order matters: at equal specificity the later rule wins, so a type's own CSS can override
  // the base. The popup entry relies on the same order, with its rules after those of the
  // container.
  return base + TEMPLATES[type].style;
}
