import type { Signal, SignalCallback } from "./signal";

type EventOf<Type> = Type extends keyof WindowEventMap ? WindowEventMap[Type] : Event;

/** Signal connections, event listeners and other things that are undone together. Reusable after `clear`. */
export class Connections {
  private readonly disposers = new Set<() => void>();

  /** Returns a function that runs the disposer early. */
  add(dispose: () => void): () => void {
    this.disposers.add(dispose);
    return () => {
      if (this.disposers.delete(dispose)) dispose();
    };
  }

  /** Returns a function that disconnects this callback alone. */
  connect<T>(signal: Signal<T>, callback: SignalCallback<T>): () => void {
    signal.connect(callback, this);
    return this.add(() => signal.disconnect(callback, this));
  }

  /** Listeners are active, so that they can prevent scrolling. Returns a function that removes this one alone. */
  listen<Type extends string>(
    target: EventTarget,
    type: Type,
    listener: (event: EventOf<Type>) => void,
  ): () => void {
    target.addEventListener(type, listener as EventListener, { passive: false });
    return this.add(() => target.removeEventListener(type, listener as EventListener));
  }

  isEmpty(): boolean {
    return this.disposers.size === 0;
  }

  /** Undoes the newest first. With `onError`, a disposer that throws doesn't stop the others. */
  clear(onError?: (error: unknown) => void): void {
    const disposers = [...this.disposers].reverse();
    this.disposers.clear();
    for (const dispose of disposers) {
      try {
        dispose();
      } catch (error) {
        if (!onError) throw error;
        onError(error);
      }
    }
  }
}
