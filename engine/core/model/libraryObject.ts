import { Signal } from "../signal";
import { getUuidV4String } from "../uuid";

/**
 * The root of every object of a scene's data model. State fields are the named properties that configurator
 * states and interactions write and read without knowing the object's class.
 *
 * `Change` is what the class emits on `sigChange`, normally a change record.
 */
export class LibraryObject<Change = unknown> {
  // Created lazily: most of a scene's many thousand expressions have no listener, and their ids are never read.
  protected signal: Signal<Change> | null = null;
  private ownDatabaseId: string | undefined;
  private ownInstanceId: string | null | undefined;

  constructor(databaseId?: string | null, instanceId?: string | null) {
    this.ownDatabaseId = databaseId || undefined;
    this.ownInstanceId = instanceId === null ? null : instanceId || undefined;
  }

  get sigChange(): Signal<Change> {
    this.signal ??= new Signal();
    return this.signal;
  }

  /** The object's identity in stored projects and in every cross reference. */
  get databaseId(): string {
    this.ownDatabaseId ??= getUuidV4String();
    return this.ownDatabaseId;
  }

  set databaseId(id: string) {
    this.ownDatabaseId = id;
  }

  /** Distinguishes placed copies that share a database id. */
  get instanceId(): string | null {
    if (this.ownInstanceId === undefined) this.ownInstanceId = getUuidV4String();
    return this.ownInstanceId;
  }

  set instanceId(id: string | null) {
    this.ownInstanceId = id;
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
