import type { QeltWebComponent } from "../../elements/qeltWebComponent";
import { WebCompType } from "../../elements/vocabulary";
import type { WebComp } from "../../panels/webComp";
import { updateAttributes } from "./customizerItems";

/** In characters, of all labels and again of all fields. So many take a second to lay out; formulas can make far more. */
const MAX_SHOWN = 500_000;
/** A text without room is cut to the first of these lengths that has some. */
const CUT_LENGTHS = [50_000, 5000];
/** Takes less time than the widget itself, and is always shown. */
const MIN_SHOWN = 100;

/** A text that is long enough to be cut. */
export interface WidgetText {
  readonly widget: WebComp;
  /** Shows the text. */
  readonly attribute: string;
  readonly text: string;
  shownLength?: number;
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

function show({ widget, attribute, text }: WidgetText, length: number): void {
  const isCut = length < text.length;
  updateAttributes(widget, {
    [attribute]: isCut ? `${text.slice(0, length)}…` : text,
    // An edit would store the part as the whole text.
    ...(isField(widget) && { readonly: isCut ? "true" : "" }),
  });
}

/** Gives a widget its text, or adds it to those that `fitTexts` shows. */
export function showText(longTexts: WidgetText[], text: WidgetText): void {
  if (text.text.length > MIN_SHOWN) longTexts.push(text);
  else show(text, MIN_SHOWN);
}

/** How many characters the widget has to show more than it does, for its whole text. */
function getGrowth({ widget, attribute, text }: WidgetText): number {
  return text.length - (getData(widget)[attribute]?.length ?? 0);
}

/**
 * Shows the long texts of a viewer as far as the page can lay them out together. What one sees already stays whole, then
 * come the shortest, and hidden panels last.
 */
export function fitTexts(panels: readonly PanelTexts[]): void {
  const room = { labels: MAX_SHOWN, fields: MAX_SHOWN };
  for (const areVisible of [true, false]) {
    const texts = panels.flatMap(({ isVisible, texts }) => (isVisible === areVisible ? texts : []));
    const growths = new Map(texts.map((text) => [text, getGrowth(text)]));
    for (const [text, growth] of [...growths].sort(([, a], [, b]) => a - b)) {
      if (isTyping(text.widget)) continue;
      const kind = isField(text.widget) ? "fields" : "labels";
      const { length } = text.text;
      const fits = (areVisible && growth <= 0) || length <= room[kind];
      const shown = fits ? length : (CUT_LENGTHS.find((each) => each <= room[kind]) ?? MIN_SHOWN);
      room[kind] -= shown;
      if (shown !== text.shownLength) show(text, shown);
      text.shownLength = shown;
    }
  }
}
