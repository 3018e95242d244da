import { reportError } from "../../core/errorReporter";
import type { EventOf } from "../../core/listeners";
import { getOrAdd } from "../../core/values/getOrAdd";
import { QeltChangeEvent } from "../elements/events";
import type { Component } from "./component";
import { CLASS_SHOW_ON_TOP } from "./constants";

export type DocumentRoot = Document | DocumentFragment;

interface ClosableSelect extends Component {
  hideContent(): void;
}

interface Listener {
  readonly component: Component;
  callback(event: Event): void;
}

const WINDOW_EVENTS: readonly string[] = ["mousemove", "resize", QeltChangeEvent];

/**
 * Fans page-level events out to components, through one DOM listener per event and document root. All viewers share the
 * registry, since a component is built before it has a place in the page. What happens in one root, such as a click,
 * reaches only the components that are in it by then.
 */
export class WindowListeners {
  private static page: WindowListeners | null = null;

  /** The box of the page's document element, as of the last dispatched resize. */
  rootClinetRect = document.documentElement.getBoundingClientRect();
  /** One entry for each viewer in a root. */
  private readonly roots: DocumentRoot[] = [document];
  private readonly listeners = new Map<string, Set<Listener>>();
  private readonly selectsSet = new Set<ClosableSelect>();
  private readonly showOnTopSet = new Set<Component>();
  private isDragging = false;

  static get instance(): WindowListeners {
    WindowListeners.page ??= new WindowListeners();
    return WindowListeners.page;
  }

  /** Serves the components in a root until the returned function is called. */
  addRoot(root: DocumentRoot): () => void {
    this.roots.push(root);
    for (const name of this.listeners.keys()) this.attach(name);
    return () => {
      this.roots.splice(this.roots.indexOf(root), 1);
      if (this.roots.includes(root)) return;
      for (const name of this.listeners.keys()) root.removeEventListener(name, this.dispatch);
    };
  }

  /** Returns the function that removes the callback. */
  on<Name extends string>(
    name: Name,
    component: Component,
    callback: (event: EventOf<Name>) => void,
  ): () => void {
    const listeners = getOrAdd(this.listeners, name, () => new Set());
    const listener = { component, callback } as Listener;
    listeners.add(listener);
    this.attach(name);
    return () => listeners.delete(listener);
  }

  addSelect(select: ClosableSelect): void {
    this.selectsSet.add(select);
  }

  removeSelect(select: ClosableSelect): void {
    this.selectsSet.delete(select);
    this.removeShowOnTop(select);
  }

  /** Closes all selects of the viewer but the given one. */
  closeSelects(baseSelect: Component): void {
    const root = this.findRoot(baseSelect);
    for (const select of this.selectsSet)
      if (!select.isSameComp(baseSelect) && this.findRoot(select) === root) select.hideContent();
  }

  addShowOnTopComponent(component: Component): void {
    this.showOnTopSet.add(component);
  }

  removeShowOnTop(component: Component): void {
    this.showOnTopSet.delete(component);
  }

  showOnTop(component: Component): void {
    const root = this.findRoot(component);
    for (const member of this.showOnTopSet)
      if (this.findRoot(member) === root) member.toggleClass(CLASS_SHOW_ON_TOP, member.isSameComp(component));
  }

  /** The innermost of the roots that the component's element is in. */
  private findRoot(component: Component): DocumentRoot | undefined {
    let node: Node | null = component.getElement();
    while (node) {
      const root: Node = node.getRootNode();
      const known = this.roots.find((candidate) => candidate === root);
      if (known) return known;
      node = root instanceof ShadowRoot ? root.host : null;
    }
    return undefined;
  }

  private attach(name: string): void {
    for (const target of WINDOW_EVENTS.includes(name) ? [window] : this.roots)
      target.addEventListener(name, this.dispatch); // once, however often it is added
  }

  private readonly dispatch = (event: Event): void => {
    const { currentTarget, type } = event;
    for (const { component, callback } of this.listeners.get(type) ?? []) {
      try {
        if (currentTarget !== window && this.findRoot(component) !== currentTarget) continue;
        if (this.exceptionsHandler(type, event)) callback(event);
      } catch (error) {
        reportError(error as Error, { tags: { event: type } });
      }
    }
  };

  /** Tracks drags, and returns whether the event may reach a callback. */
  private exceptionsHandler(eventName: string, event: Event): boolean {
    switch (eventName) {
      case "click":
        return !this.isDragging;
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
