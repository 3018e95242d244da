import type { ChangeRecord } from "./changeRecord";
import { LibraryObject } from "./libraryObject";

export const QeltEventChangeType = {
  NAME: "NAME",
  ADD: "ADD",
  REMOVE: "REMOVE",
  TRIGGERED_EVENT: "TRIGGERED_EVENT",
} as const;
export type QeltEventChangeType = (typeof QeltEventChangeType)[keyof typeof QeltEventChangeType];

export type QeltEventChange = ChangeRecord<QeltEvent, QeltEventChangeType>;

/** A named event of a scene, which interactions and the embedding page raise and listen to. */
export class QeltEvent extends LibraryObject<QeltEventChange> {
  readonly derivationKeys: readonly string[] = [];
  private triggered = false;

  constructor(
    private name = "event_name 1",
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, instanceId);
  }

  getName(): string {
    return this.name;
  }

  setName(name: string): void {
    if (name === this.name) return;
    this.name = name;
    this.sigChange.emit({ self: this, type: QeltEventChangeType.NAME, data: name });
  }

  trigger(): void {
    this.triggered = true;
    this.sigChange.emit({ self: this, type: QeltEventChangeType.TRIGGERED_EVENT, data: undefined });
  }

  /** Stays true for the life of the event; projects don't store it. */
  wasTriggered(): boolean {
    return this.triggered;
  }

  deriveValueForExpression(_key: string): never {
    throw new Error("Method not implemented.");
  }
}
