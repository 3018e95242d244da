import { reportError } from "../../core/errorReporter";
import type { EventOf } from "../../core/listeners";
import { QeltChangeEvent } from "../elements/events";
import type { Component } from "./component";
import { CLASS_SHOW_ON_TOP } from "./constants";

export type DocumentRoot = Document | DocumentFragment;

interface ClosableSelect extends Component {
  hideContent(): void;
}

const WINDOW_EVENTS: readonly string[] = ["mousemove", "resize", QeltChangeEvent];

/** Fans page-level events out to the components that registered for them, through one DOM listener per event. */
export class WindowListeners {
  private static current: WindowListeners | null = null;

  /** The box of the page's document element, as of the last dispatched resize. */
  rootClinetRect = document.documentElement.getBoundingClientRect();
  private readonly eventMap = new Map<string, Map<number, (event: Event) => void>>();
  private readonly eventIdMap = new Map<string, number>();
  private readonly selectsSet = new Set<ClosableSelect>();
  private readonly showOnTopSet = new Set<Component>();
  private isDragging = false;
  private isTouchDrag = false;

  constructor(readonly documentRoot: DocumentRoot = document) {
    this.on("touchmove", () => {
      this.isTouchDrag = true;
    });
    if (this.ownsPage()) {
      window.onbeforeunload = null;
      window.onunload = null;
    }
  }

  static get instance(): WindowListeners {
    WindowListeners.current ??= new WindowListeners();
    return WindowListeners.current;
  }

  /** The previous registry keeps serving its components, unless its shadow root is reused or has left the page. */
  static setInstance(documentRoot?: DocumentRoot): WindowListeners {
    const former = WindowListeners.current;
    if (former && !former.ownsPage()) {
      if (former.documentRoot === documentRoot || !former.documentRoot.isConnected) former.dispose();
    }
    WindowListeners.current = new WindowListeners(documentRoot);
    return WindowListeners.current;
  }

  ownsPage(): boolean {
    return this.documentRoot instanceof Document;
  }

  getRoot(eventName: string): EventTarget {
    return WINDOW_EVENTS.includes(eventName) ? window : this.documentRoot;
  }

  /** Returns the index that `remove` takes. */
  on<Name extends string>(eventName: Name, callback: (event: EventOf<Name>) => void): number {
    const callbacks = this.eventMap.get(eventName) ?? new Map();
    if (callbacks.size === 0) this.getRoot(eventName).addEventListener(eventName, this.dispatch);
    const index = (this.eventIdMap.get(eventName) ?? 0) + 1;
    this.eventIdMap.set(eventName, index);
    this.eventMap.set(eventName, callbacks.set(index, callback));
    return index;
  }

  remove(eventName: string, index: number): void {
    const callbacks = this.eventMap.get(eventName);
    if (callbacks?.delete(index) && callbacks.size === 0) {
      this.getRoot(eventName).removeEventListener(eventName, this.dispatch);
    }
  }

  /** Drops every callback. Until then the window keeps all registered components, and their viewer, alive. */
  dispose(): void {
    for (const name of this.eventMap.keys()) this.getRoot(name).removeEventListener(name, this.dispatch);
    this.eventMap.clear();
    this.selectsSet.clear();
    this.showOnTopSet.clear();
    if (WindowListeners.current === this) WindowListeners.current = null;
  }

  addSelect(select: ClosableSelect): void {
    this.selectsSet.add(select);
  }

  removeSelect(select: ClosableSelect): void {
    this.selectsSet.delete(select);
    this.removeShowOnTop(select);
  }

  /** Closes all selects but the given one. */
  closeSelects(baseSelect: Component): void {
    for (const select of this.selectsSet) if (!select.isSameComp(baseSelect)) select.hideContent();
  }

  addShowOnTopComponent(component: Component): void {
    this.showOnTopSet.add(component);
  }

  removeShowOnTop(component: Component): void {
    this.showOnTopSet.delete(component);
  }

  showOnTop(component: Component): void {
    for (const member of this.showOnTopSet)
      member.toggleClass(CLASS_SHOW_ON_TOP, member.isSameComp(component));
  }

  private readonly dispatch = (event: Event): void => {
    for (const callback of this.eventMap.get(event.type)?.values() ?? []) {
      try {
        if (this.exceptionsHandler(event.type, event)) callback(event);
      } catch (error) {
        reportError(error as Error, { tags: { event: event.type } });
      }
    }
  };

  /** Tracks drags, and returns whether the event may reach a callback. */
  private exceptionsHandler(eventName: string, event: Event): boolean {
    switch (eventName) {
      case "click":
        return !this.isDragging;
      case "touchend": {
        const wasDrag = this.isTouchDrag;
        this.isTouchDrag = false;
        return wasDrag;
      }
      case "mousedown":
        this.isDragging = false;
        break;
      case "mousemove":
        this.isDragging ||= (event as MouseEvent).buttons > 0;
        break;
      case "resize":
        this.rootClinetRect = document.documentElement.getBoundingClientRect();
        break;
    }
    return true;
  }
}
