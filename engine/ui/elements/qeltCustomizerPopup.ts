/*
 * Carries the reports of a customizer's elements to the host and the host's style sheet to the
 * elements. Reports climb to the window, where the popup picks those with its own customizer id
 * and sends them on as change events. A style sheet event replaces the shared sheet, after which
 * the options are asked to restyle. The popup also outlines the selected elements in a layer that
 * update() redraws.
 */
import { CLASS_HIDDEN } from "../framework/constants";
import { createElement } from "../framework/markup";
import {
  concerns,
  QeltBubbleEvent,
  QeltChangeEvent,
  QeltCustomCssEvent,
  sendFrom,
  type WebCompChange,
  WebCompChangeType,
  type WebCompCustomCss,
  type WebCompMessage,
} from "./events";
import { createStyleSheet } from "./isolateStyles";
import { QeltGroup } from "./qeltContainer";
import { getUuid } from "./qeltWebComponent";
import { TEMPLATE_VERSION } from "./templateBuilder";
import { getObservedAttributes, WebCompType } from "./vocabulary";

/**
 * Follows the first slot of each shadow tree, depth first: if a slotted element A holds B and C,
 * the result is B, C, A. An element without a shadow tree or slot adds nothing below itself.
 */
function collectSlotted(element: Element): Element[] {
  const children = element.shadowRoot?.querySelector("slot")?.assignedElements() ?? [];
  return children.flatMap((child) => [...collectSlotted(child), child]);
}

/** The root of one customizer, and the only element whose reports reach the host. */
export class QeltCustomizerPopup extends QeltGroup {
  static override get observedAttributes(): string[] {
    return getObservedAttributes(["version", "selectedchild", "class"]);
  }

  /** The custom CSS, which every element in the popup adopts. */
  customStyles = new CSSStyleSheet();
  /** As it came. */
  private customCss = "";
  private readonly highlightLayer = this.getPart("#selection_rect-wrapper");

  constructor() {
    super(WebCompType.CUSTOMIZER_POPUP);
    this.initialData = { ...this.data, version: `${TEMPLATE_VERSION}`, selectedchild: "", class: undefined };
  }

  update(): void {
    const { data } = this;
    if (data.update_styles) this.updateChildren();
    if (this.classList.contains(CLASS_HIDDEN)) data.selectedchild = "";
    data.customizerid = data.uuid;
    // Cleared once passed on, so that the next update() doesn't ask the options again.
    data.update_styles = undefined;
    this.updateSelectionRect(data.selectedchild);
  }

  /** All elements of the customizer, each after those inside it. */
  getOptionsRecursive(): Element[] {
    return collectSlotted(this);
  }

  /** Outlines every element whose id contains the given one. */
  updateSelectionRect(id: string | undefined): void {
    const layer = this.highlightLayer;
    layer.style.display = id ? "block" : "none";
    // Every id contains the empty string, so going on without one would outline all elements that
    // have an id.
    if (!id) return;
    const origin = this.getBoundingClientRect();
    const boxes = this.getOptionsRecursive()
      .filter((element) => getUuid(element)?.includes(id))
      .map((element) => element.getBoundingClientRect());
    if (layer.children.length !== boxes.length) {
      layer.replaceChildren(...boxes.map(() => createElement("div", "-selectionRect")));
    }
    for (const [index, { left, top, width, height }] of boxes.entries()) {
      // Both rectangles are in viewport pixels, so scrolling cancels out: an element at left 120
      // in a popup at left 100 gets 19px.
      Object.assign((layer.children[index] as HTMLElement).style, {
        display: "block",
        left: `${left - origin.left - 1}px`,
        top: `${top - origin.top - 1}px`,
        width: `${width}px`,
        height: `${height}px`,
      });
    }
  }

  override emit({ self, type, data, mouseCoordinates }: WebCompMessage): void {
    const detail = { customizerId: this.data.uuid, self, type, data, mouseCoordinates };
    sendFrom(this, QeltChangeEvent, detail);
  }

  override onSlotChange(): void {
    this.spreadCustomizerId(this.data.uuid);
  }

  override connectedCallback(): void {
    super.connectedCallback();
    this.connections.on(window, QeltBubbleEvent, (event) => {
      if (concerns(event, this)) this.relay(event.detail);
    });
    this.connections.on(window, QeltCustomCssEvent, (event) => {
      if (concerns(event, this)) this.takeCustomCss(event.detail);
    });
  }

  private relay(change: WebCompChange): void {
    if (change.customizerId !== this.data.customizerid) return;
    // Redraws the outlines at the new size before the host hears of it.
    if (change.type === WebCompChangeType.UPDATE) this.update();
    this.emit(change);
  }

  private takeCustomCss({ target, data, fontPrefix }: WebCompCustomCss): void {
    if (target !== this.data.uuid) return;
    // Unchanged text keeps the present sheet. If parsing throws, customCss still holds the old
    // text, so the same event sent again is tried anew.
    if (data !== this.customCss) this.customStyles = createStyleSheet(JSON.parse(data), fontPrefix);
    this.customCss = data;
    this.updateChildren();
    this.updateStyles();
  }
}
