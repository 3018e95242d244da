import { Signal } from "./signal";
import { getUuidV4String } from "./uuid";

/**
 * The root of every object of a scene's data model. State fields are the named properties that configurator
 * states and interactions write and read without knowing the object's class.
 *
 * `Change` is what the class emits on `sigChange`, normally a change record.
 */
export class LibraryObject<Change = unknown> {
  readonly sigChange = new Signal<Change>();
  /** The object's identity in stored projects and in every cross reference. */
  databaseId: string;
  /** Tells apart placed copies that share a database id. */
  instanceId: string | null;

  constructor(databaseId?: string | null, instanceId?: string | null) {
    this.databaseId = databaseId || getUuidV4String();
    this.instanceId = instanceId === null ? null : instanceId || getUuidV4String();
  }

  getDatabaseId(): string {
    return this.databaseId;
  }

  setDatabaseId(id: string): void {
    this.databaseId = id;
  }

  setStateField(_key: string, _value: unknown): void {}

  /** The field's evaluated value or, with `getValue` false, its stored input. */
  getStateField(_key: string, _getValue?: boolean): unknown {
    return [];
  }

  getInstanceId(): string | null {
    return this.instanceId;
  }

  setInstanceId(id: string | null): void {
    this.instanceId = id;
  }
}
