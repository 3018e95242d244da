import type { Signal, SignalCallback } from "../../core/signal";

type EventMap = HTMLElementEventMap & WindowEventMap & DocumentEventMap;
export type EventOf<Type extends string> = Type extends keyof EventMap ? EventMap[Type] : Event;

/** Listeners of DOM events and signals that are removed together. */
export class Listeners {
  private removers: (() => void)[] = [];

  on<Type extends string>(
    target: EventTarget,
    types: Type | readonly Type[],
    handler: (event: EventOf<Type>) => void,
    options?: AddEventListenerOptions,
  ): void {
    for (const type of typeof types === "string" ? [types] : types) {
      target.addEventListener(type, handler as EventListener, options);
      this.add(() => target.removeEventListener(type, handler as EventListener, options));
    }
  }

  /** Does nothing without a signal, which suits the optional parts of a component. */
  connect<T>(signal: Signal<T> | undefined, callback: SignalCallback<T>): void {
    signal?.connect(callback, this);
    this.add(() => signal?.disconnect(callback, this));
  }

  /** Adds a cleanup step of any kind. */
  add(remove: () => void): void {
    this.removers.push(remove);
  }

  removeAll(): void {
    const removers = this.removers;
    this.removers = [];
    for (const remove of removers) remove();
  }
}
