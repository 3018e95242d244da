import { Quaternion, Vector3 } from "../../core/math";
import { getUuidV4String } from "../../core/uuid";

/** The value of a state field; null for none. */
export type StateValue = boolean | string | number | Vector3 | Quaternion | null;

/** A named snapshot of state fields. */
export class State {
  private name = "Current";
  private ownerId: string | null = null;
  private locked = false;
  private readonly id = getUuidV4String();
  private properties: Map<string, StateValue>;

  constructor(pairs: Iterable<readonly [key: string, value: StateValue]> = []) {
    this.properties = new Map(pairs);
  }

  getDatabaseId(): string {
    return this.id;
  }

  get(key: string): StateValue | undefined {
    return this.properties.get(key);
  }

  getCopy(key: string): StateValue {
    return this.propertyCopy(this.get(key));
  }

  /** The state's own map. */
  getAll(): Map<string, StateValue> {
    return this.properties;
  }

  /** Without `override`, a field that is there keeps its value. */
  set(key: string, value: StateValue, override = true): void {
    if (override || !this.properties.has(key)) this.properties.set(key, value);
  }

  clear(): void {
    this.properties = new Map();
  }

  /** Binds the state to an object, once and for all. */
  sign(signature: string): void {
    if (this.ownerId !== null) throw new Error("This state has already been signed!");
    this.ownerId = signature;
  }

  /** The database id of the object that the state belongs to. */
  signature(): string | null {
    return this.ownerId;
  }

  /** Only a mark: a locked state can be changed. */
  setLocked(locked: boolean): this {
    this.locked = locked;
    return this;
  }

  isLocked(): boolean {
    return this.locked;
  }

  setName(name: string): this {
    this.name = name;
    return this;
  }

  getName(): string {
    return this.name;
  }

  /** The fields that both states have, with different values. */
  getDiffKeys(other: State): string[] {
    return [...this.properties.keys()].filter(
      (key) => other.properties.has(key) && !this.propertyEquals(this.get(key), other.get(key)),
    );
  }

  /** An unlocked state that belongs to no object yet. */
  clone(): State {
    return new State(Array.from(this.properties, ([key, value]) => [key, this.propertyCopy(value)]));
  }

  /** Exact; none equals nothing. */
  propertyEquals(a: StateValue | undefined, b: StateValue | undefined): boolean {
    if (a instanceof Vector3) return b instanceof Vector3 && a.equals(b);
    if (a instanceof Quaternion) return b instanceof Quaternion && a.equals(b);
    return a === b && a !== null && a !== undefined;
  }

  propertyCopy(value: StateValue | undefined): StateValue {
    return value instanceof Vector3 || value instanceof Quaternion ? value.clone() : (value ?? null);
  }
}
