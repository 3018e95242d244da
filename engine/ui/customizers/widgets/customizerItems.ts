import type { QeltWebComponent } from "../../elements/qeltWebComponent";
import type { UserInterface } from "../../model/userInterface";
import { WebComp, type WebCompAttributes, type WebCompProps } from "../../panels/webComp";
import type { PanelFonts } from "../styling/fontFaces";
import type { WidgetImages } from "./widgetImages";
import type { WidgetText } from "./widgetTexts";

/** What the builders of single widgets work with. */
export interface BuildContext {
  /** Where the widgets of the last build are looked up. */
  readonly popup: WebComp | undefined;
  readonly fonts: PanelFonts;
  readonly images: WidgetImages;
  /** Takes the texts that are shown once all widgets of the panel are built. */
  readonly longTexts: WidgetText[];
}

/** A material switcher's widget has the id `<element id>_<reference id>`. */
export function getUuidPart(text: string, index: number): string | undefined {
  return text.split("_")[index];
}

export function findCustomizerItem(parent: WebComp | undefined, id: string): WebComp | undefined {
  const item = parent?.getDatabaseId() === id ? parent : parent?.getItemById(id);
  return item instanceof WebComp ? item : undefined;
}

/** Reuses the widget with the id when it is of the same type, so that it keeps its focus and its drag. */
export function updateCustomizerItem(
  parent: WebComp | undefined,
  id: string,
  options: WebCompProps,
): WebComp {
  const widget = findCustomizerItem(parent, id);
  if (widget?.getType() !== options.type) return new WebComp({ ...options, databaseId: id });
  return updateAttributes(widget, options.webCompAttributes);
}

/** An attribute that changes nothing would stay on the element, and later undo what the user has entered since. */
export function updateAttributes(widget: WebComp, attributes: WebCompAttributes = {}): WebComp {
  const { data } = widget.element() as QeltWebComponent;
  const changes = Object.entries(attributes).filter(([name, value]) => data[name] !== String(value ?? ""));
  return widget.setWebCompAttributes(Object.fromEntries(changes));
}

/** The widget of an element, with the given attributes. */
export function getWidget(
  { popup }: BuildContext,
  element: UserInterface,
  type: WebCompProps["type"],
  webCompAttributes?: WebCompProps["webCompAttributes"],
): WebComp {
  return updateCustomizerItem(popup, element.getDatabaseId(), { type, webCompAttributes });
}
