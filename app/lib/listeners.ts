import type { Unsubscribe } from "../../shared/desktopApi";

/** The listeners of one event. Registering a callback twice adds two listeners. */
export class Listeners<T = void> {
  private readonly registrations = new Set<{ readonly callback: (value: T) => void }>();

  readonly add = (callback: (value: T) => void): Unsubscribe => {
    const registration = { callback };
    this.registrations.add(registration);
    return () => void this.registrations.delete(registration);
  };

  /** Returns whether there was a listener. */
  notify(value: T): boolean {
    const registrations = [...this.registrations];
    for (const { callback } of registrations) callback(value);
    return registrations.length > 0;
  }
}
