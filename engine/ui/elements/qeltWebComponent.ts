import { Listeners } from "../../core/listeners";
import { clamp } from "../../core/math/scalars";
import { QeltBubbleEvent, sendFrom, WebCompChangeType, type WebCompMessage } from "./events";
import type { QeltCustomizerPopup } from "./qeltCustomizerPopup";
import { TemplateBuilder } from "./templateBuilder";
import { getObservedAttributes, getTagName, WebCompData, WebCompDataArray, WebCompType } from "./vocabulary";

/** The attributes that an element has taken in, by name. */
export type ElementData = Record<string, string | undefined>;

/** A border as CSS values. */
export interface Stroke {
  readonly width: string;
  readonly radius: string;
  readonly color: string;
  readonly hoverColor: string;
  /** What a content box loses to the border on both sides. */
  readonly inset: string;
}

/** The attribute value that runs `update` and keeps the stored value. */
const FORCE_UPDATE = "update";

/** Lets the module load where there is no DOM. */
const BaseElement = globalThis.HTMLElement ?? (class {} as typeof HTMLElement);

function isAllZero({ x, y, width, height }: DOMRectReadOnly): boolean {
  return x === 0 && y === 0 && width === 0 && height === 0;
}

export function getUuid(target: EventTarget | null): string | undefined {
  return (target as Element | null)?.getAttribute("uuid") ?? undefined;
}

/**
 * The base of the elements that customizers are made of. Every input arrives as an attribute, which is moved into
 * `data`; every output is a window event, which the element's popup passes on to the host.
 */
export abstract class QeltWebComponent extends BaseElement {
  static get observedAttributes(): string[] {
    return getObservedAttributes();
  }

  static readonly stopPropagationCb = (event: Event): void => event.stopPropagation();

  /** Where the pointer listeners go. Subclasses may point it at an inner node. */
  protected _eventTarget: HTMLElement = this;
  protected readonly _attributesToKeep: string[] = ["style", "uuid", "class", ...WebCompDataArray];
  /** The attributes that rebuild the style. */
  protected readonly _styleAttributes = [
    "border_color",
    "border_thickness",
    "border_radius",
    "update_styles",
  ];
  /** Removed when the element is disconnected. */
  protected readonly connections = new Listeners();
  protected readonly root = this.attachShadow({ mode: "open" });
  private _data: ElementData = Object.fromEntries(getObservedAttributes().map((name) => [name, undefined]));
  private _isStrokeReady = false;
  private isProcessing = false;
  private readonly _oldSlots = new Set<HTMLSlotElement>();
  private readonly listeners = new Listeners();
  /** The rules of `getCustomStyles`. */
  private readonly ownStyles = new CSSStyleSheet();
  private ownText = "";

  constructor(readonly type: WebCompType) {
    super();
    this.root.append(TemplateBuilder.getTemplate(type));
    this.root.adoptedStyleSheets = [this.ownStyles];
  }

  /** Runs after every pass over the attributes that found a change. */
  abstract update(): void;

  /** Subclass constructors set this once, to the current record plus their own keys. */
  set initialData(data: ElementData) {
    this._data = data;
    this.processAttributes();
  }

  get data(): ElementData {
    return this._data;
  }

  /** Merges the given keys. */
  set data(changes: ElementData) {
    this._data = { ...this._data, ...changes };
  }

  getDatabaseId(): string | undefined {
    return this._data.uuid;
  }

  getcustomizerid(): string | undefined {
    return this._data.customizerid;
  }

  /** Returns a node that the template is known to have. */
  protected getPart<Part extends Element = HTMLElement>(selector: string): Part {
    return this.root.querySelector(selector) as Part;
  }

  // Attributes

  attributeChangedCallback(name: string, _oldValue: string | null, newValue: string | null): void {
    // A repeated request changes no data, but the customizer's custom CSS may have changed since the last one.
    if (name === "update_styles" && newValue === this._data.update_styles) this.updateStyles();
    this.processAttributes();
  }

  processAttributes(): void {
    if (this.isProcessing) return; // removing an attribute below calls back
    const attributes = [...this.attributes];
    const data = this._data;
    if (!attributes.some(({ name, value }) => name in data && value !== (data[name] ?? "null"))) return;

    this.isProcessing = true;
    for (const { name, value } of attributes) {
      if (value !== FORCE_UPDATE) data[name] = value;
      if (!this._attributesToKeep.includes(name)) this.removeAttribute(name);
    }
    this.isProcessing = false;
    if (attributes.some(({ name }) => this._styleAttributes.includes(name))) this.updateStyles();
    this.update();
  }

  // Styles

  updateStyles(): void {
    const popup = this.closest<QeltCustomizerPopup>(getTagName(WebCompType.CUSTOMIZER_POPUP));
    const sheets = popup ? [popup.customStyles, this.ownStyles] : [this.ownStyles];
    if (this.root.adoptedStyleSheets[0] !== sheets[0]) this.root.adoptedStyleSheets = sheets;
    const ownText = this.getCustomStyles();
    if (this.ownText !== ownText) this.ownStyles.replaceSync(ownText);
    this.ownText = ownText;
  }

  /** The rules that follow the base style and the custom CSS. Here, a frame over the nodes with the border marker. */
  getCustomStyles(): string {
    const stroke = this.getStroke();
    if (!stroke) return "";
    const node = `[${WebCompData.BORDER}]`;
    const size = `calc(100% - ${stroke.inset})`;
    return `
      ${node}::after { ${this.getFrame(stroke, this.root.querySelector(node) ?? this, size)} }
      ${node}:hover::after { border-color: ${stroke.hoverColor}; }
      [${WebCompData.BORDER_RADIUS}] { border-radius: ${stroke.radius}; }`;
  }

  /** Null without a thickness, or without a border colour, a hover colour and `otherColor`. */
  protected getStroke(otherColor?: string): Stroke | null {
    const { border_thickness, border_radius, border_color, border_hover_color } = this._data;
    if (!border_thickness || !(border_color || border_hover_color || otherColor)) return null;
    const color = border_color || "transparent";
    return {
      width: `${border_thickness}px`,
      radius: `${border_radius}px`,
      color,
      hoverColor: border_hover_color || color,
      inset: `${clamp(Math.ceil(2 * Number.parseFloat(border_thickness)), 0, 999)}px`,
    };
  }

  /** The declarations of a frame over `target`. It shows once the element was seen, or if it isn't laid out yet. */
  protected getFrame({ width, color, radius }: Stroke, target: Element, size = "100%"): string {
    this._isStrokeReady ||= isAllZero(target.getBoundingClientRect());
    return `
      content: " "; display: ${this._isStrokeReady ? "block" : "none"}; position: absolute; top: 0; left: 0;
      box-sizing: border-box; width: ${size}; height: ${size}; pointer-events: none;
      border: ${width} solid ${color}; border-radius: ${radius};`;
  }

  // Reports

  emit({ type, data }: WebCompMessage): void {
    const detail = { self: this._data.uuid, type, data, customizerId: this._data.customizerid };
    sendFrom(this, QeltBubbleEvent, detail);
  }

  protected report(type: WebCompChangeType, data?: unknown): void {
    this.emit({ type, self: this._data.uuid, data });
  }

  onEnter(event: MouseEvent): void {
    this.report(WebCompChangeType.MOUSE_ENTER, getUuid(event.target));
  }

  onLeave(event: MouseEvent): void {
    this.report(WebCompChangeType.MOUSE_LEAVE, getUuid(event.target));
  }

  onMove({ target, clientX, clientY }: MouseEvent): void {
    this.emit({
      type: WebCompChangeType.MOUSE_MOVE,
      self: this._data.uuid,
      data: getUuid(target),
      mouseCoordinates: { x: clientX, y: clientY },
    });
  }

  onClick(): void {
    this.report(WebCompChangeType.CLICK, this._data.href);
  }

  // Connection

  connectedCallback(): void {
    const { connections, _eventTarget: target } = this;
    connections.on(target, "mouseenter", (event) => this.onEnter(event));
    connections.on(target, "mouseleave", (event) => this.onLeave(event));
    connections.on(target, "click", () => this.onClick());
    connections.on(target, "mousemove", (event) => this.onMove(event));
    // A press on a panel must not start to turn the camera.
    const presses = ["mousedown", "pointerdown", "touchstart", "touchend"] as const;
    connections.on(target, presses, QeltWebComponent.stopPropagationCb, { passive: true });

    const observer = new IntersectionObserver((entries) => {
      if (entries.every(({ intersectionRect }) => isAllZero(intersectionRect))) return;
      observer.disconnect();
      this._isStrokeReady = true;
      this.updateStyles();
    });
    observer.observe(this);
    connections.add(() => observer.disconnect());
  }

  disconnectedCallback(): void {
    this.connections.removeAll();
    this.disconnectSlotListeners();
  }

  // Slots

  /** The elements that are assigned to the first slot. */
  getOptions(): HTMLElement[] {
    return (this.root.querySelector("slot")?.assignedElements() ?? []) as HTMLElement[];
  }

  onSlotChange(_nodes: Node[]): void {}

  listenToSlotChanges(): void {
    for (const slot of this.root.querySelectorAll("slot")) {
      this.listeners.on(slot, "slotchange", () => this.onSlotChange(slot.assignedNodes()));
      this._oldSlots.add(slot);
    }
  }

  disconnectSlotListeners(cleanup?: (nodes: Node[]) => void): void {
    this.listeners.removeAll();
    for (const slot of this.root.querySelectorAll("slot")) cleanup?.(slot.assignedNodes());
  }

  disconnectOldSlots(cleanup?: (nodes: Node[]) => void): void {
    for (const slot of this._oldSlots) cleanup?.(slot.assignedNodes());
    this._oldSlots.clear();
  }
}

/** The base of the elements that choose the node which takes their pointer events. */
export abstract class QeltTargetedWebComponent extends QeltWebComponent {
  constructor(type: WebCompType, targetSelector?: string) {
    super(type);
    if (targetSelector) this._eventTarget = this.getPart(targetSelector);
  }
}

/** Follows the common frame, so that its border lies outside its reduced size and it covers the node exactly. */
export const CONTENT_BOX_FRAME = `[${WebCompData.BORDER}]::after { box-sizing: content-box; }`;
