import type { QeltWebComponent } from "../../elements/qeltWebComponent";
import { WebCompType } from "../../elements/vocabulary";
import type { WebComp } from "../../panels/webComp";
import { updateAttributes } from "./customizerItems";

/** In characters, of the long texts of a viewer. So many take a second to lay out; formulas can make far more. */
const MAX_SHOWN = 500_000;
/** In characters. So much of a text takes no longer than its widget, and is always shown. */
const MIN_SHOWN = 500;

/** What a widget has to show. */
export interface WidgetText {
  readonly widget: WebComp;
  /** Shows the text. */
  readonly attribute: string;
  readonly text: string;
}

export interface PanelTexts {
  readonly isVisible: boolean;
  readonly texts: readonly WidgetText[];
}

const getData = (widget: WebComp) => (widget.element() as QeltWebComponent).data;
const isField = (widget: WebComp) => widget.getType() === WebCompType.INPUT;

/** Whether the user may be changing the text of the widget. */
export function isTyping(widget: WebComp): boolean {
  return isField(widget) && widget.element().matches(":focus") && !getData(widget).readonly;
}

/** The beginning of a long text, without half an emoji at its end. */
export function shorten(text: string): string {
  return text.length > MIN_SHOWN ? `${text.slice(0, MIN_SHOWN).replace(/\p{Surrogate}$/u, "")}…` : text;
}

function show({ widget, attribute, text }: WidgetText, isWhole: boolean): void {
  updateAttributes(widget, {
    [attribute]: isWhole ? text : shorten(text),
    // An edit would store the part as the whole text.
    ...(isField(widget) && { readonly: isWhole ? "" : "true" }),
  });
}

/** Gives a widget its text, or adds it to those that `fitTexts` shows. */
export function showText(longTexts: WidgetText[], text: WidgetText): void {
  if (text.text.length > MIN_SHOWN) longTexts.push(text);
  else show(text, true);
}

/** How many characters the widget has to show more than it does, for its whole text. */
function getGrowth({ widget, attribute, text }: WidgetText): number {
  return text.length - (getData(widget)[attribute]?.length ?? 0);
}

/**
 * Shows the long texts of a viewer, whole as far as the page can lay them out together. What one sees already stays whole,
 * then come the shortest, and hidden panels last.
 */
export function fitTexts(panels: readonly PanelTexts[]): void {
  let room = MAX_SHOWN;
  for (const areVisible of [true, false]) {
    const texts = panels.flatMap(({ isVisible, texts }) => (isVisible === areVisible ? texts : []));
    const growths = new Map(texts.map((text) => [text, getGrowth(text)]));
    for (const [text, growth] of [...growths].sort(([, a], [, b]) => a - b)) {
      if (isTyping(text.widget)) continue;
      const isWhole = (areVisible && growth <= 0) || text.text.length <= room;
      if (isWhole) room -= text.text.length;
      show(text, isWhole);
    }
  }
}
