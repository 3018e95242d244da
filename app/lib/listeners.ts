import type { Unsubscribe } from "../../shared/desktopApi";

/** The listeners of one event. Registering a callback twice adds two listeners. */
export class Listeners<T = void> {
  private readonly registrations = new Set<{ readonly callback: (value: T) => void }>();

  readonly add = (callback: (value: T) => void): Unsubscribe => {
    const registration = { callback };
    this.registrations.add(registration);
    return () => void this.registrations.delete(registration);
  };

  notify(value: T): void {
    for (const { callback } of [...this.registrations]) callback(value);
  }
}
