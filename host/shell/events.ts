/*
 * Each event has its own set of wrapped listeners, and `on` returns the function that removes just
 * that wrapper.
 */
import type { Unsubscribe } from "../../shared/desktopApi";

type Listener = (...args: never[]) => void;

/** A typed event emitter that calls listeners in registration order. */
export class Events<Listeners extends { [Event in keyof Listeners]: Listener }> {
  private readonly listeners = new Map<keyof Listeners, Set<Listener>>();

  on<Event extends keyof Listeners>(event: Event, listener: Listeners[Event]): Unsubscribe {
    const registered: Listener = (...args) => listener(...args); // the same function may listen twice
    const listeners = this.listeners.get(event) ?? new Set();
    this.listeners.set(event, listeners.add(registered));
    return () => listeners.delete(registered);
  }

  emit<Event extends keyof Listeners>(event: Event, ...args: Parameters<Listeners[Event]>): void {
    // Iterates over a copy, so listeners added or removed during the call take effect from the
    // next `emit`. A listener that throws stops the remaining ones.
    for (const listener of [...(this.listeners.get(event) ?? [])]) listener(...args);
  }
}
