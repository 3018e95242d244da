/*
 * Wraps custom elements in components whose children may be other such components or plain DOM
 * elements. The list of children is kept apart from the DOM: before the element exists, changes
 * are only stored, and creating the element appends the children and writes the stored attributes.
 * Later changes are reconciled with the live children. Searches and the customizer id walk the
 * list, not the DOM, so what lies inside a plain element is not reached.
 */
import { getTagName, type WebCompType } from "../elements/vocabulary";
import { Component, type ComponentProps } from "../framework/component";
import { presentItems } from "../framework/container";

export type Slotted = WebComp | Element;
export type SlotList = readonly (Slotted | null | undefined | false)[];
export type WebCompAttributes = Readonly<Record<string, unknown>>;

export interface WebCompProps extends ComponentProps {
  type: WebCompType;
  slots?: SlotList;
  /** The slot that the children go to; empty for the default slot. */
  slotName?: string;
  webCompAttributes?: WebCompAttributes;
}

export function getSlottedDatabaseId(item: Slotted | null | undefined): string | undefined {
  // A plain element carries its id in the `uuid` attribute, which the constructor of `WebComp`
  // writes as well.
  return item instanceof WebComp ? item.getDatabaseId() : (item?.getAttribute("uuid") ?? undefined);
}

/** Returns the item's element, assigned to the named slot. A `WebComp` updates its own children first. */
export function convertSlottedToHTMLElement(item: Slotted, slotName?: string): Element;
export function convertSlottedToHTMLElement(item?: Slotted | null, slotName?: string): Element | undefined;
export function convertSlottedToHTMLElement(item?: Slotted | null, slotName = ""): Element | undefined {
  const element = item instanceof WebComp ? item.setChildren().element() : item;
  // An empty name is written too, which puts back into the default slot an element that had been
  // assigned to another.
  element?.setAttribute("slot", slotName);
  return element ?? undefined;
}

/** A component that is rendered as one of the in-scene custom elements. */
export class WebComp extends Component {
  private readonly type: WebCompType;
  private readonly slotName: string;
  private slots: Slotted[];
  private webCompAttributes: WebCompAttributes;
  private focused = false;

  constructor(props: WebCompProps) {
    super(props);
    this.type = props.type;
    this.slots = presentItems(props.slots);
    this.slotName = props.slotName ?? "";
    this.webCompAttributes = props.webCompAttributes ?? {};
    if (props.databaseId !== undefined) this.setAttribute("uuid", props.databaseId);
  }

  static getElement(slot: Slotted): Element {
    return convertSlottedToHTMLElement(slot);
  }

  getType(): WebCompType {
    return this.type;
  }

  createMarkup(): string {
    return `<${getTagName(this.type)}></${getTagName(this.type)}>`;
  }

  /** Children that are at their place already aren't touched, so they keep their focus and their frames. */
  setChildren(list: SlotList | null = this.slots): this {
    // Null leaves the children alone, whereas calling without an argument applies the stored list
    // again.
    if (!list) return this;
    this.slots = presentItems(list);
    const parent = this._element;
    if (!parent) return this;
    const children = this.slots.map((slot) => convertSlottedToHTMLElement(slot, this.slotName));
    const kept = new Set(children);
    // `parent.children` is live, so the loop runs over a copy. Removing first spares moves: going
    // from A, B, C to A, C, the removal of B already brings C to index 1, and nothing is inserted.
    for (const child of [...parent.children]) if (!kept.has(child)) child.remove();
    for (const [index, child] of children.entries()) {
      // After each step the children up to `index` are in their final order. Past the last child
      // the reference is null, which makes `insertBefore` append.
      if (parent.children[index] !== child) parent.insertBefore(child, parent.children[index] ?? null);
    }
    return this;
  }

  removeChild(slot: Slotted | null | undefined): void {
    // Dropped from the list as well, or the next `setChildren()` would bring it back.
    this.slots = this.slots.filter((other) => other !== slot);
    (slot instanceof WebComp ? slot.getElement() : slot)?.remove();
  }

  /** Searches all depths. A deeper or later match wins. */
  getItemById(id: string): Slotted | undefined {
    let match: Slotted | undefined;
    for (const slot of this.slots) {
      if (getSlottedDatabaseId(slot) === id) match = slot;
      // Runs after the check of the slot itself, so a match inside it replaces the slot; `??`
      // keeps the earlier match when there is none inside.
      if (slot instanceof WebComp) match = slot.getItemById(id) ?? match;
    }
    return match;
  }

  /** All descendants, each after its own. */
  getSlots(): Slotted[] {
    return this.slots.flatMap((slot) => (slot instanceof WebComp ? [...slot.getSlots(), slot] : slot));
  }

  setCustomizerId(id: string): this {
    for (const each of [this, ...this.getSlots()]) each.setAttribute("customizerid", id);
    return this;
  }

  /** Null and undefined are written as empty strings. */
  setWebCompAttributes(attributes: WebCompAttributes = {}): this {
    this.webCompAttributes = attributes;
    // Attributes of an earlier call that are missing from the new set are not removed.
    for (const [name, value] of Object.entries(attributes)) this.setAttribute(name, value ?? "");
    return this;
  }

  isFocused(): boolean {
    return this.focused;
  }

  setFocused(focused: boolean): this {
    this.focused = focused;
    return this;
  }

  setEditing(editing: boolean): this {
    return this.toggleClass("editing", editing);
  }

  override content(): HTMLElement {
    return document.createElement(getTagName(this.type));
  }

  override onElementCreate(): void {
    for (const slot of this.slots) {
      const child = slot instanceof WebComp ? slot.element() : slot;
      // Without a slot name, a `slot` attribute that the child already has stays as it is here.
      if (this.slotName) child.setAttribute("slot", this.slotName);
      this._element?.append(child);
    }
    this.setWebCompAttributes(this.webCompAttributes);
  }
}
