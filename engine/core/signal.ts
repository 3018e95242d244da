export type SignalCallback<T> = (payload: T) => unknown;

/**
 * One connection of a signal: a callback and, optionally, the receiver it is called on. The callback is typed as
 * a method so that the signal of a specific payload is assignable to one of a general payload.
 */
export interface Slot<T> {
  callback(payload: T): unknown;
  readonly object: object | undefined;
}

const NO_RESULTS: readonly unknown[] = Object.freeze([]);

/**
 * Emits its owner's changes to any number of listeners, synchronously and in connection order.
 *
 * Connecting appends to the slot array and disconnecting replaces it, so a loop that remembers the array and
 * its length is never disturbed by its callbacks.
 */
export class Signal<T = void> {
  private slots: Slot<T>[] | null = null; // most signals never get a listener
  private enabled = true;
  private connectHook: ((count: number) => void) | null = null;
  private disconnectHook: ((count: number) => void) | null = null;

  connect(callback: SignalCallback<T>, object?: object): void {
    if (typeof callback !== "function") return;
    const slot = { callback, object };
    const { slots } = this;
    // `push` would allocate space for 17, and the many objects of a scene have one or two listeners each.
    if (slots === null) this.slots = [slot];
    else if (slots.length === 1) this.slots = [slots[0], slot];
    else slots.push(slot);
    this.connectHook?.(this.connNo());
  }

  /** Without a receiver, removes every slot of the callback; with one, only those bound to it. */
  disconnect(callback: SignalCallback<T>, object?: object): void {
    if (typeof callback !== "function") return;
    if (this.slots !== null) {
      this.slots = this.slots.filter(
        (slot) => slot.callback !== callback || (object !== undefined && slot.object !== object),
      );
    }
    this.disconnectHook?.(this.connNo());
  }

  disconnectAll(): void {
    this.slots = null;
    this.disconnectHook?.(0);
  }

  /** Calls every slot with the payload and returns their results; a frozen signal drops the payload. */
  emit(payload: T): readonly unknown[] {
    const slots = this.slots;
    if (slots === null || slots.length === 0 || !this.enabled) return NO_RESULTS;
    const results: unknown[] = [];
    for (let i = 0, count = slots.length; i < count; i++) {
      const { callback, object } = slots[i];
      results.push(object === undefined ? callback(payload) : callback.call(object, payload));
    }
    return results;
  }

  freeze(): void {
    this.enabled = false;
  }

  unfreeze(): void {
    this.enabled = true;
  }

  isFrozen(): boolean {
    return !this.enabled;
  }

  /** Whether the callback is connected, with or without a receiver. */
  has(callback: SignalCallback<T>): boolean {
    const slots = this.slots;
    if (slots === null) return false;
    for (let i = 0; i < slots.length; i++) if (slots[i].callback === callback) return true;
    return false;
  }

  connNo(): number {
    return this.slots?.length ?? 0;
  }

  /** Installs the hook that receives the number of slots after each connection. */
  onConnect(hook: (count: number) => void): void {
    this.connectHook = hook;
  }

  /** Installs the hook that receives the number of remaining slots after each disconnection. */
  onDisconnect(hook: (count: number) => void): void {
    this.disconnectHook = hook;
  }

  /** Visits the slots as they are now, oldest first; the visitor may disconnect them. */
  forEachSlot(visit: (slot: Slot<T>, index: number) => void): void {
    const slots = this.slots;
    if (slots === null) return;
    for (let i = 0, count = slots.length; i < count; i++) visit(slots[i], i);
  }
}
