import { type EventOf, Listeners } from "../../core/listeners";
import { Signal, type SignalCallback } from "../../core/signal";
import { getUuidV4String } from "../../core/uuid";
import {
  CLASS_ACTIVE,
  CLASS_DISABLED,
  CLASS_HIDDEN,
  CLASS_HIDDEN_OPACITY,
  CLASS_HIDDEN_VISIBILITY,
  CLASS_LOCKED,
  DRAG,
  VISIBILITY_MODE,
} from "./constants";
import { createElement, toRem } from "./markup";
import { type Tooltip, TooltipWrapper } from "./tooltip";
import { WindowListeners } from "./windowListeners";

export type ClassNames = string | readonly string[] | null | undefined;

export interface ComponentProps {
  /** What containers find the component by. */
  name?: string;
  HTMLElementId?: string;
  /** The id of the model object that the component shows. */
  databaseId?: string;
  /** The constructor deletes this entry, so that the same props can be passed on to inner components. */
  css?: ClassNames;
  visible?: boolean;
  visibilityMode?: VISIBILITY_MODE;
  disabled?: boolean;
  active?: boolean;
  /** Enables `sigMouseOver`. */
  hoverable?: boolean;
  /** Enables `sigDoubleClick`. */
  dbclick?: boolean;
  /** These two apply to click and context-menu events. */
  stopPropagation?: boolean;
  preventDefault?: boolean;
  /** Enables the drag signals, driven by mouse events. */
  draggable?: boolean;
  /** Enables native drag and drop, with data of `draggingType`. */
  draggingIcon?: boolean;
  draggingType?: string;
  showDragImage?: boolean;
  /** Keeps the component and its parts alive when it or its owner is disposed. */
  preventDispose?: boolean;
}

/** What a component reports to its owner. */
export interface ComponentState {
  readonly action: string;
  readonly data: unknown;
}

export interface ComponentClick {
  readonly target: Component;
  readonly event?: MouseEvent;
  readonly action?: string;
}

const HOVER_DELAY_MS = 200;

export function visibilityModeToClassName(mode?: VISIBILITY_MODE): string {
  if (mode === VISIBILITY_MODE.OPACITY) return CLASS_HIDDEN_OPACITY;
  return mode === VISIBILITY_MODE.VISIBILITY ? CLASS_HIDDEN_VISIBILITY : CLASS_HIDDEN;
}

function listClasses(names: ClassNames): string[] {
  return [names ?? []].flat().flatMap((name) => name.split(/\s+/).filter(Boolean));
}

function writeStyle(element: HTMLElement, property: string, value: string): void {
  if (property.startsWith("--")) element.style.setProperty(property, value);
  else Reflect.set(element.style, property, value);
}

/**
 * The base of the DOM toolkit: an object that builds its element on first use. Classes, attributes, inline styles and
 * states are kept here and written onto every element it builds.
 */
export class Component {
  name: string | undefined;
  readonly sigVisible = new Signal<boolean>();
  readonly sigClick = new Signal<ComponentClick>();
  readonly sigDoubleClick = new Signal<ComponentClick>();
  readonly sigContextMenu = new Signal<ComponentClick>();
  readonly sigMouseOver = new Signal<boolean>();
  /** A draggable component was released without having moved. */
  readonly sigMouseUp = new Signal<MouseEvent>();
  readonly sigDragStart = new Signal<{ readonly event: MouseEvent; readonly item: Component }>();
  readonly sigDragging = new Signal<MouseEvent>();
  readonly sigDragEnd = new Signal<MouseEvent>();
  readonly sigState = new Signal<ComponentState>();

  /** The inline styles, which may be read and written before the element exists. */
  readonly style: Record<string, string> = new Proxy(
    {},
    {
      get: (_, property: string) =>
        this._inlineStyles.get(property) ||
        (this._element && Reflect.get(this._element.style, property)) ||
        "",
      set: (_, property: string, value: string) => {
        if (this._element && value !== this._inlineStyles.get(property))
          writeStyle(this._element, property, value);
        this._inlineStyles.set(property, value);
        return true;
      },
    },
  );

  protected _element: HTMLElement | null = null;
  protected _tooltip: Tooltip | null = null;
  /** The element's handlers, one per event type. */
  protected readonly _listeners = new Map<string, EventListener>();
  /** What `setConnections` listens to. It is removed before a rebuild and by `disconnectSignals`. */
  protected readonly connections = new Listeners();
  protected readonly _hoverable: boolean;
  private disposed = false;
  private _disabled: boolean;
  private _locked = false;
  private _visible: boolean;
  private _active: boolean;
  private _hideClass: string;
  private _stopPropagation: boolean;
  private _preventDispose: boolean;
  private _HTMLElementId: string | undefined;
  private _databaseId: string | undefined;
  private hoverTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly _doubleClick: boolean;
  private readonly _preventDefault: boolean;
  private readonly dragProps: Pick<
    ComponentProps,
    "draggable" | "draggingIcon" | "draggingType" | "showDragImage"
  >;
  private readonly _componentId = getUuidV4String();
  private readonly _classList: Set<string>;
  private readonly _attributeMap = new Map<string, unknown>();
  private readonly _inlineStyles = new Map<string, string>();

  constructor(props: ComponentProps = {}) {
    const { draggable, draggingIcon, draggingType, showDragImage } = props;
    this.name = props.name;
    this._HTMLElementId = props.HTMLElementId;
    this._databaseId = props.databaseId;
    this._visible = props.visible === undefined || props.visible;
    this._disabled = !!props.disabled;
    this._active = !!props.active;
    this._hoverable = !!props.hoverable;
    this._doubleClick = !!props.dbclick;
    this._stopPropagation = !!props.stopPropagation;
    this._preventDefault = !!props.preventDefault;
    this._preventDispose = !!props.preventDispose;
    this._hideClass = visibilityModeToClassName(props.visibilityMode);
    this.dragProps = { draggable, draggingIcon, draggingType, showDragImage };
    this._classList = new Set(listClasses(props.css));
    delete props.css;
  }

  // Element

  /** Returns the element, and builds it when there is none or `force` is set. */
  element(force = false): HTMLElement {
    if (this._element !== null && !force) return this._element;
    const element = this.content();
    this._element = element;
    this.connections.removeAll();

    this.removeAllEventListeners();
    this.forEachSignal((signal) => signal.freeze());
    this.defineListeners();
    for (const [type, handler] of this._listeners) element.addEventListener(type, handler);
    this.forEachSignal((signal) => signal.unfreeze());

    this.onElementCreate();
    this.setConnections();
    this.__applyMeta(element);
    return element;
  }

  /** Never builds. */
  getElement(): HTMLElement | null {
    return this._element;
  }

  hasElement(): boolean {
    return this._element !== null;
  }

  /** Creates a new element for the component. */
  content(): HTMLElement {
    return createElement("div");
  }

  /** Runs at every build, before `setConnections`. */
  onElementCreate(): void {}

  /** Runs at every build. Overrides connect to the component's parts through `connections`. */
  setConnections(): void {}

  /** Fills the listener table. Overrides call this first, then `defineListener`. */
  defineListeners(): void {
    this.defineListener("click", (event) => {
      if (this.filterClick(event)) this.sigClick.emit({ target: this, event, action: "default" });
    });
    this.defineListener("contextmenu", (event) => {
      if (this.filterClick(event)) this.sigContextMenu.emit({ target: this, event });
    });
    if (this.dragProps.draggingIcon) {
      this.setAttribute("draggable", "true");
      this.defineListener("dragstart", (event) => this.startNativeDrag(event));
    }
    if (this.dragProps.draggable) this.defineListener("mousedown", (event) => this.startMouseDrag(event));
    if (this._hoverable) {
      this.defineListener("mouseenter", () => this.sigMouseOver.emit(true));
      this.defineListener("mouseleave", () => this.sigMouseOver.emit(false));
    }
    if (this._doubleClick) {
      this.defineListener("dblclick", (event) =>
        this.sigDoubleClick.emit({ target: this, event, action: "default" }),
      );
    }
  }

  protected defineListener<Type extends string>(type: Type, handler: (event: EventOf<Type>) => void): void {
    this._listeners.set(type, handler as EventListener);
  }

  /** Listens for as long as `connections` last. */
  protected listenToWindow<Name extends string>(name: Name, callback: (event: EventOf<Name>) => void): void {
    this.connections.add(WindowListeners.instance.on(name, this, callback));
  }

  /** Listens to the reports of a part that have the given action, for as long as `connections` last. */
  protected listenToPart<Data>(
    part: Component | null | undefined,
    action: string,
    callback: (data: Data) => void,
  ): void {
    this.connections.connect(part?.sigState, (state) => {
      if (state.action === action) callback(state.data as Data);
    });
  }

  private __applyMeta(element: HTMLElement): void {
    this.setVisible(this._visible, true);
    this.setDisabled(this.isDisabled());
    this.setActive(this._active);
    if (this._HTMLElementId) element.id = this._HTMLElementId;
    if (this._classList.size > 0) element.classList.add(...this._classList);
    for (const [name, value] of this._attributeMap) element.setAttribute(name, String(value));
    for (const [property, value] of this._inlineStyles) writeStyle(element, property, value);
    if (this._tooltip) this.hookTooltip(element);
  }

  /** Returns whether the click counts. */
  private filterClick(event: Event): boolean {
    if (this._stopPropagation) event.stopPropagation();
    if (this._preventDefault) event.preventDefault();
    return !this._disabled;
  }

  private startNativeDrag(event: DragEvent): void {
    const { draggingType, showDragImage } = this.dragProps;
    event.dataTransfer?.clearData();
    event.dataTransfer?.setData("presets", "");
    if (draggingType) event.dataTransfer?.setData(draggingType, "");
    if (!showDragImage) event.dataTransfer?.setDragImage(createElement("div"), 0, 0);
    this.sigDragStart.emit({ event, item: this });
  }

  private startMouseDrag(event: MouseEvent): void {
    this.sigDragStart.emit({ event, item: this });
    const drag = new Listeners();
    let hasMoved = false;
    drag.on(window, "mousemove", (move) => {
      hasMoved = true;
      this.addClass(DRAG);
      this.sigDragging.emit(move);
    });
    drag.on(window, "mouseup", (release) => {
      drag.removeAll();
      this.removeClass(DRAG);
      (hasMoved ? this.sigDragEnd : this.sigMouseUp).emit(release);
    });
  }

  // States

  isVisible(): boolean {
    return this._visible;
  }

  setVisible(visible = true, force = false): this {
    if (visible !== this._visible || force) {
      this._visible = visible;
      this.sigVisible.emit(visible);
    }
    return this.toggleClass(this._hideClass, !this._visible);
  }

  toggleVisible(): this {
    return this.setVisible(!this._visible);
  }

  setVisibilityMode(mode: VISIBILITY_MODE): this {
    this.removeClass(this._hideClass);
    this._hideClass = visibilityModeToClassName(mode);
    return this.toggleClass(this._hideClass, !this._visible);
  }

  isDisabled(): boolean {
    return this._disabled;
  }

  setDisabled(disabled = true, dispose = false): this {
    this._disabled = disabled;
    this.toggleClass(CLASS_DISABLED, disabled);
    if (dispose) this.dispose();
    return this;
  }

  isActive(): boolean {
    return this._active;
  }

  /** A locked component keeps its state. */
  setActive(active: boolean): this {
    if (this._locked) return this;
    this._active = active;
    return this.toggleClass(CLASS_ACTIVE, active);
  }

  toggleActive(): this {
    return this.setActive(!this._active);
  }

  /** Called by containers that activate the component. */
  onActivation(_changed: boolean): void {}

  isLocked(): boolean {
    return this._locked;
  }

  setLocked(locked = true): this {
    if (locked === this._locked) return this;
    this._locked = locked;
    return this.toggleClass(CLASS_LOCKED, locked);
  }

  setStopPropagation(value: boolean): this {
    this._stopPropagation = value;
    return this;
  }

  // Identity

  getComponentId(): string {
    return this._componentId;
  }

  isSameComp(other: Component | null | undefined): boolean {
    return other?.getComponentId() === this._componentId;
  }

  getDatabaseId(): string | undefined {
    return this._databaseId;
  }

  setDatabaseId(id: string | undefined): this {
    this._databaseId = id;
    return this;
  }

  getHTMLElementId(): string | undefined {
    return this._HTMLElementId;
  }

  setHTMLElementId(id: string): this {
    this._HTMLElementId = id;
    if (this._element) this._element.id = id;
    return this;
  }

  // Classes

  addClass(names: ClassNames): this {
    for (const name of listClasses(names)) {
      this._classList.add(name);
      this.addClassToElement(name);
    }
    return this;
  }

  removeClass(names: ClassNames): this {
    for (const name of listClasses(names)) {
      this._classList.delete(name);
      this.removeClassFromElement(name);
    }
    return this;
  }

  toggleClass(name: string, force: boolean | null = null): this {
    return (force ?? !this._classList.has(name)) ? this.addClass(name) : this.removeClass(name);
  }

  containsClass(name: string): boolean {
    return this._classList.has(name);
  }

  /** Removes the state classes too. */
  clearClassList(): this {
    return this.removeClass([...this._classList]);
  }

  /** Of the state classes, only the active and the hidden one come back. */
  repleaceClassList(names: ClassNames): this {
    return this.clearClassList().addClass(names).setActive(this._active).setVisible(this._visible);
  }

  /** The class is lost with a rebuild. */
  addClassToElement(name: string): this {
    this._element?.classList.toggle(name, true);
    return this;
  }

  removeClassFromElement(name: string): this {
    this._element?.classList.toggle(name, false);
    return this;
  }

  // Attributes

  setAttribute(name: string, value: unknown): boolean {
    if (!name) return false;
    this._attributeMap.set(name, value);
    this._element?.setAttribute(name, String(value));
    return true;
  }

  /** Removes only attributes that were set through the component. */
  removeAttribute(name: string): boolean {
    if (!this._attributeMap.delete(name)) return false;
    this._element?.removeAttribute(name);
    return true;
  }

  /** Reads the element once there is one. */
  getAttribute(name: string): unknown {
    return this._element ? this._element.getAttribute(name) : this._attributeMap.get(name);
  }

  getAttributeValue(name: string): unknown {
    return this._attributeMap.get(name);
  }

  hasAttribute(name: string, value?: unknown): boolean {
    return this._attributeMap.has(name) && (!value || this._attributeMap.get(name) === value);
  }

  toggleAttribute(name: string, value: unknown): boolean {
    return this._attributeMap.has(name) ? this.removeAttribute(name) : this.setAttribute(name, value);
  }

  // Geometry and animations, which need the element

  setScrollTop(value: number): this {
    if (this._element) this._element.scrollTop = value;
    return this;
  }

  setScrollLeft(value: number): this {
    if (this._element) this._element.scrollLeft = value;
    return this;
  }

  /** Keeps the element from reaching below the page's body. */
  setMaxHeight(): this {
    if (this._element) {
      const space = document.body.getBoundingClientRect().bottom - this._element.getBoundingClientRect().top;
      this._element.style.maxHeight = toRem(space);
    }
    return this;
  }

  addAnimation(...animation: Parameters<HTMLElement["animate"]>): this {
    this._element?.animate(...animation);
    return this;
  }

  getAnimations(): Animation[] {
    return this._element?.getAnimations() ?? [];
  }

  // Element events

  /** A handler that this one replaces in the table stays attached to the current element. */
  addEventListener<Type extends string>(type: Type, handler: (event: EventOf<Type>) => void): this {
    this.defineListener(type, handler);
    this._element?.addEventListener(type, handler as EventListener);
    return this;
  }

  removeEvenetListener(type: string): this {
    const handler = this._listeners.get(type);
    if (handler) this._element?.removeEventListener(type, handler);
    this._listeners.delete(type);
    return this;
  }

  /** Detaches the handlers from the element; the table stays. */
  removeAllEventListeners(): void {
    for (const [type, handler] of this._listeners) this._element?.removeEventListener(type, handler);
    this.unhookTooltip();
  }

  /** Visits every field that holds a signal, those of subclasses included. */
  forEachSignal(visit: (signal: Signal<unknown>, field: string) => void): void {
    for (const [field, value] of Object.entries(this)) if (value instanceof Signal) visit(value, field);
  }

  // Reports

  emit({ action, data = null }: { readonly action: string; readonly data?: unknown }): void {
    this.sigState.emit({ action, data });
  }

  /** Listens to the data of one action, or of all. Returns the handle for `disconnect`. */
  connectTo<Data = unknown>(callback: (data: Data) => void, action?: string): SignalCallback<ComponentState> {
    const wrapper = (state: ComponentState) => {
      if (!action || state.action === action) callback(state.data as Data);
    };
    this.sigState.connect(wrapper);
    return wrapper;
  }

  connect(callback: SignalCallback<ComponentState>, receiver?: object): this {
    this.sigState.connect(callback, receiver);
    return this;
  }

  disconnect(callback: SignalCallback<ComponentState>, receiver?: object): this {
    this.sigState.disconnect(callback, receiver);
    return this;
  }

  // Tooltip

  addTooltip(tooltip: Tooltip): this {
    if (this._tooltip === null && this._element) this.hookTooltip(this._element);
    this._tooltip = tooltip;
    return this;
  }

  removeTooltip(): this {
    TooltipWrapper.hideTooltip();
    this._tooltip = null;
    this.unhookTooltip();
    return this;
  }

  delayedHover(element: HTMLElement, show: () => void, cancel: () => void): void {
    element.onmouseover = () => {
      clearTimeout(this.hoverTimer);
      this.hoverTimer = setTimeout(show, HOVER_DELAY_MS);
    };
    element.onmouseout = element.onmouseleave = () => {
      cancel();
      clearTimeout(this.hoverTimer);
    };
  }

  /** Shows the tooltip at once, if there is one. */
  protected showTooltip(): void {
    if (this._tooltip) TooltipWrapper.showTooltip(this._element, this._tooltip);
  }

  private hookTooltip(element: HTMLElement): void {
    this.delayedHover(element, () => this.showTooltip(), TooltipWrapper.hideTooltip);
  }

  private unhookTooltip(): void {
    clearTimeout(this.hoverTimer);
    if (this._element)
      Object.assign(this._element, { onmouseover: null, onmouseout: null, onmouseleave: null });
  }

  // Disposal

  isDisposed(): boolean {
    return this.disposed;
  }

  isPreventDispose(): boolean {
    return this._preventDispose;
  }

  setPreventDispose(value: boolean): this {
    this._preventDispose = value;
    return this;
  }

  /** Disposes this component and every component in its fields. Fields that hold elements become null. */
  dispose(withListeners = true): void {
    const step = (component: Component) => {
      if (component.disposed) return;
      component.disconnectSignals();
      if (withListeners) {
        component.removeAllEventListeners();
        component.derefElement();
      }
      component.disposed = true;
      component.onDispose(withListeners);
    };
    this.forEachSubitemAndThis(this, step, (component) => component.isPreventDispose());
  }

  forEachSubitemAndThis(
    component: Component,
    step: (component: Component) => void,
    skip: (component: Component) => boolean,
    visited = new Set<Component>(),
  ): void {
    if (visited.has(component) || skip(component)) return;
    visited.add(component);
    step(component);
    for (const [field, value] of Object.entries(component)) {
      if (value instanceof Component) this.forEachSubitemAndThis(value, step, skip, visited);
      else if (value instanceof Element) Reflect.set(component, field, null);
    }
  }

  onDispose(_withListeners: boolean): void {}

  disconnectSignals(): void {
    this.connections.removeAll();
    for (const signal of [
      this.sigState,
      this.sigClick,
      this.sigDoubleClick,
      this.sigContextMenu,
      this.sigMouseOver,
      this.sigMouseUp,
      this.sigVisible,
      this.sigDragStart,
      this.sigDragEnd,
      this.sigDragging,
    ])
      signal.disconnectAll();
  }

  derefElement(): void {
    this._element = null;
    this._inlineStyles.clear();
    this._listeners.clear();
  }
}

/** An empty block, to group or to cover others. */
export class Fragment extends Component {}
