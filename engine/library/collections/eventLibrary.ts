/*
 * Stores events and passes on their triggers, so that a listener needs one signal for the whole
 * scene. An event is connected while it is a member: each way in connects it, and each way out,
 * clear included, disconnects it.
 */
import { type QeltEvent, type QeltEventChange, QeltEventChangeType } from "../../core/model/qeltEvent";
import { Signal } from "../../core/signal";
import type { Recorder } from "../../core/undoRedo";
import { KeyedLibrary } from "./keyedLibrary";

/** The named events of a scene. */
export class EventLibrary extends KeyedLibrary<QeltEvent> {
  readonly sigEventAdded = new Signal<QeltEvent>();
  readonly sigEventRemoved = new Signal<QeltEvent>();
  readonly sigTriggeredEvent = new Signal<QeltEventChange>();

  add(event: QeltEvent, undoredo?: Recorder, keepName = false): boolean {
    return this.addUndoably(event, undoredo, () => this.atomicAdd(event, keepName));
  }

  remove(event: QeltEvent, undoredo?: Recorder): boolean {
    // Restores with keepName set, so an event returns under its own name even if another has taken
    // it meanwhile. Lookups by name then find the first of the two.
    return this.removeUndoably(event, undoredo, (next) => this.atomicAdd(event, true, next));
  }

  atomicAdd(event: QeltEvent, keepName = false, before: QeltEvent | null = null): void {
    if (!keepName) event.setName(this.getNextAvailableName(event.getName()));
    event.sigChange.connect(this.forwardTrigger, this);
    this.insert(event, before);
    this.sigEventAdded.emit(event);
  }

  atomicRemove(event: QeltEvent): void {
    // Leaves before the signals, so removing an event twice emits once.
    if (!this.entries.delete(event.databaseId)) return;
    event.sigChange.disconnect(this.forwardTrigger, this);
    this.sigEventRemoved.emit(event);
  }

  /** Triggers the first event of that name, if there is one. */
  caughtEvent(name: string): void {
    this.getByName(name)?.trigger();
  }

  getEventByName(name: string): QeltEvent | null {
    return this.getByName(name);
  }

  /** Whether renaming an event would give it the name of another. */
  isInvalidName(name: string, currentName?: string): boolean {
    // An unchanged name is valid despite spaces around it: " open " passes for the event "open".
    return name.trim() !== currentName && this.getByName(name.trim()) !== null;
  }

  override clear(): void {
    // Without this, events that outlive the clearing would still reach the listeners of
    // sigTriggeredEvent.
    for (const event of this.entries.values()) event.sigChange.disconnect(this.forwardTrigger, this);
    super.clear();
  }

  private forwardTrigger(change: QeltEventChange): void {
    // Other changes, such as a new name, stop here.
    if (change.type === QeltEventChangeType.TRIGGERED_EVENT) this.sigTriggeredEvent.emit(change);
  }
}
