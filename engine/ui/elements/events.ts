// All three bubble from the element that they concern up to the window.

/** From an element to its popup. */
export const QeltBubbleEvent = "qelt_webcomp-internal-bubble";
/** From a popup to the host. */
export const QeltChangeEvent = "qelt_webcomp-output-change";
/** From the host to a popup. */
export const QeltCustomCssEvent = "qelt_webcomp-input-custom_css";

export const WebCompChangeType = {
  /** An option of a swatch or select was chosen; the data is its id. */
  SELECT: "SELECT",
  /** The data is the element's link. */
  CLICK: "CLICK",
  /** The data of these three is the id of the node under the pointer. */
  MOUSE_ENTER: "MOUSE_ENTER",
  MOUSE_LEAVE: "MOUSE_LEAVE",
  MOUSE_MOVE: "MOUSE_MOVE",
  /** A drag of a slider or colour picker began, or ended. */
  FOCUS: "FOCUS",
  BLUR: "BLUR",
  /** The element's size may have changed. */
  UPDATE: "UPDATE",
  VALUE: "VALUE",
} as const;
export type WebCompChangeType = keyof typeof WebCompChangeType;

export interface WebCompMessage {
  readonly type: WebCompChangeType;
  /** The id of the element that reports. */
  readonly self?: string;
  readonly data?: unknown;
  /** In viewport pixels. Only a popup's own moves reach the host with them. */
  readonly mouseCoordinates?: { readonly x: number; readonly y: number };
}

export interface WebCompChange extends WebCompMessage {
  readonly customizerId?: string;
}

export interface WebCompCustomCss {
  /** The id of the customizer. */
  readonly target: string;
  /** The style sheet, encoded as a JSON string. */
  readonly data: string;
  /** Begins the names of the viewer's fonts, when it lies inside another page. */
  readonly fontPrefix?: string;
}

/** Events with the same ids may come from another viewer of the project. One sent on the page itself concerns all. */
export function concerns(event: Event, element: Element | null): boolean {
  const path = event.composedPath();
  return !(path[0] instanceof Element) || (element !== null && path.includes(element));
}

/** Sends an event that reaches the window. */
export function sendFrom<Detail>(element: Element, name: string, detail: Detail): void {
  element.dispatchEvent(new CustomEvent(name, { detail, bubbles: true, composed: true }));
}

declare global {
  interface WindowEventMap {
    [QeltBubbleEvent]: CustomEvent<WebCompChange>;
    [QeltChangeEvent]: CustomEvent<WebCompChange>;
    [QeltCustomCssEvent]: CustomEvent<WebCompCustomCss>;
  }
}
