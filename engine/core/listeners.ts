import type { Signal, SignalCallback } from "./signal";

type EventMap = HTMLElementEventMap & WindowEventMap & DocumentEventMap;
export type EventOf<Type extends string> = Type extends keyof EventMap ? EventMap[Type] : Event;

/**
 * Listeners of DOM events and signals, and other cleanup steps, that are removed together. Adding one returns a function
 * that removes it early.
 */
export class Listeners {
  private readonly removers = new Set<() => void>();

  on<Type extends string>(
    target: EventTarget,
    types: Type | readonly Type[],
    handler: (event: EventOf<Type>) => void,
    options?: AddEventListenerOptions,
  ): () => void {
    const names = typeof types === "string" ? [types] : types;
    for (const name of names) target.addEventListener(name, handler as EventListener, options);
    return this.add(() => {
      for (const name of names) target.removeEventListener(name, handler as EventListener, options);
    });
  }

  /** Does nothing without a signal, which suits the optional parts of a component. */
  connect<T>(signal: Signal<T> | undefined, callback: SignalCallback<T>): () => void {
    signal?.connect(callback, this);
    return this.add(() => signal?.disconnect(callback, this));
  }

  /** Adds a cleanup step of any kind. */
  add(remove: () => void): () => void {
    this.removers.add(remove);
    return () => {
      if (this.removers.delete(remove)) remove();
    };
  }

  isEmpty(): boolean {
    return this.removers.size === 0;
  }

  /** The newest first. With `onError`, a step that throws doesn't stop the others. */
  removeAll(onError?: (error: unknown) => void): void {
    const removers = [...this.removers].reverse();
    this.removers.clear();
    for (const remove of removers) {
      try {
        remove();
      } catch (error) {
        if (!onError) throw error;
        onError(error);
      }
    }
  }
}
