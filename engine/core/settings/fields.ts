// biome-ignore-all lint/suspicious/noExplicitAny: TypeScript requires this constructor signature of mixins

import { equalsFloat } from "../math/scalars";
import type { Signal } from "../signal";

/*
 * The one way to declare settings: a table of fields, from which a class gets accessors that store, compare and
 * report changes.
 *
 *   class BloomOptions extends withFields(Settings, {
 *     size: 1,
 *     strength: field(0.5, { limit: clamp01 }),
 *     color: copied(new Vector3(1, 1, 1)),
 *     noise: part(() => new NoiseOptions()),
 *   }) {}
 *
 * What a change emits is up to the class (`onFieldChange`); `Settings` is the base for the usual case.
 */

/** How a field treats its values. By default it takes any value and compares with `===`. */
export interface FieldRules<Value> {
  /** The setter ignores values for which this returns false. */
  accepts?(value: Value): boolean;
  /** Returns the nearest allowed value. The setter applies it before it compares. */
  limit?(value: Value): Value;
  /** The setter compares the value as it was given, so that one beyond the limit always counts as a change. */
  readonly comparesBeforeLimit?: boolean;
  equals?(a: Value, b: Value): boolean;
  /** Replaces `equals` in the setter, where it decides whether a value is new. */
  isCurrent?(given: Value, current: Value): boolean;
  /** For mutable values: the accessors copy them in and out. */
  clone?(value: Value): Value;
}

class Field<Value> {
  constructor(
    readonly initial: Value,
    readonly rules: FieldRules<Value>,
  ) {}
}

interface OwnedPart {
  readonly sigChange: Pick<Signal<any>, "connect">;
  copy(other: any): unknown;
  equals(other: any): boolean;
}

class PartField<Part> {
  constructor(readonly create: () => Part) {}
}

/** A value with rules. A bare value in a table is a field without any. */
export function field<Value>(initial: Value, rules: FieldRules<NoInfer<Value>> = {}): Field<Value> {
  return new Field(initial, rules);
}

/** A value whose every assignment counts as a change, even that of an equal value. */
export function alwaysNew<Value>(initial: Value): Field<Value> {
  return field(initial, { isCurrent: () => false });
}

/** A number whose tiny differences don't count. */
export function approximate(initial: number, limit?: (value: number) => number): Field<number> {
  return field(initial, { limit, equals: equalsFloat });
}

/** A vector, colour, quaternion or matrix: compared by value, and never shared with a caller. */
export function copied<Value extends { clone(): Value; equals(other: Value): boolean }>(initial: Value) {
  return field(initial, { clone: (value) => value.clone(), equals: (a, b) => a.equals(b) });
}

/** An object that its owner keeps for life, such as an expression or nested settings. Its changes are the owner's. */
export function part<Part extends OwnedPart>(create: () => Part): PartField<Part> {
  return new PartField(create);
}

/** The properties that a table declares. */
export type FieldsOf<Table> = {
  -readonly [K in keyof Table]: Table[K] extends PartField<infer Part>
    ? Part
    : Table[K] extends Field<infer Value>
      ? Value
      : Table[K];
};

export interface FieldOwner {
  /** Called after a setter has stored a new value, and when a part has changed. */
  onFieldChange(name: string): void;
}

type Class<Instance> = abstract new (...args: any[]) => Instance;

interface Slot {
  readonly name: string;
  readonly index: number;
  readonly field: Field<unknown> | PartField<OwnedPart>;
}

/** The slots are on the prototype, inherited ones first; an instance keeps its values in the same order. */
interface Storage extends FieldOwner {
  fieldSlots?: ReadonlyMap<string, Slot>;
  fieldValues: unknown[];
}

const isSame = (a: unknown, b: unknown) => a === b;
const NO_SLOTS: ReadonlyMap<string, Slot> = new Map();
const slotsOf = (owner: FieldOwner) => (owner as Storage).fieldSlots ?? NO_SLOTS;
const valuesOf = (owner: FieldOwner) => (owner as Storage).fieldValues;

/** Extends a class by the fields of a table. A field that the base has already is redefined in its place. */
export function withFields<Base extends Class<FieldOwner>, Table extends object>(
  base: Base,
  table: Table,
): Base & Class<FieldsOf<Table>> {
  const slots = new Map(slotsOf(base.prototype));
  const ownSlots = Object.entries(table).map(([name, entry]): Slot => {
    const isDeclared = entry instanceof Field || entry instanceof PartField;
    const slot = {
      name,
      index: slots.get(name)?.index ?? slots.size,
      field: isDeclared ? entry : field(entry),
    };
    slots.set(name, slot);
    return slot;
  });

  abstract class WithFields extends base {
    constructor(...args: any[]) {
      super(...args);
      const storage = this as FieldOwner as Storage;
      storage.fieldValues ??= new Array(slotsOf(this).size);
      for (const slot of ownSlots) storage.fieldValues[slot.index] = createValue(this, slot);
    }
  }
  Object.defineProperty(WithFields.prototype, "fieldSlots", { value: slots });
  for (const slot of ownSlots) Object.defineProperty(WithFields.prototype, slot.name, createAccessor(slot));
  return WithFields as Base as Base & Class<FieldsOf<Table>>;
}

function createValue(owner: FieldOwner, { name, field }: Slot): unknown {
  if (field instanceof Field) return field.initial; // stored values are replaced, never modified, so they can be shared
  const part = field.create();
  part.sigChange.connect(() => owner.onFieldChange(name));
  return part;
}

function createAccessor({ name, index, field }: Slot): PropertyDescriptor & ThisType<Storage> {
  if (field instanceof PartField) {
    return {
      get() {
        return this.fieldValues[index];
      },
    };
  }
  const { accepts, limit, comparesBeforeLimit, clone, equals = isSame, isCurrent = equals } = field.rules;
  return {
    get() {
      return clone ? clone(this.fieldValues[index]) : this.fieldValues[index];
    },
    set(given: unknown) {
      if (accepts && !accepts(given)) return;
      const value = limit ? limit(given) : given;
      if (isCurrent(comparesBeforeLimit ? given : value, this.fieldValues[index])) return;
      this.fieldValues[index] = clone ? clone(value) : value;
      this.onFieldChange(name);
    },
  };
}

/** The names of all fields, in the order of their declaration. */
export function getFieldNames(owner: FieldOwner): string[] {
  return [...slotsOf(owner).keys()];
}

/** Returns a stored value without copying it or calling an overridden getter. It must not be modified. */
export function peekField<Owner extends FieldOwner, Name extends keyof Owner & string>(
  owner: Owner,
  name: Name,
): Owner[Name] {
  return valuesOf(owner)[slotsOf(owner).get(name)!.index] as Owner[Name];
}

/** Stores values as they are: no limits apply and no change is reported. Other keys and parts are skipped. */
export function storeFields<Owner extends FieldOwner>(owner: Owner, values: Partial<NoInfer<Owner>>): void {
  for (const { name, index, field } of slotsOf(owner).values()) {
    if (!(field instanceof Field && name in values)) continue;
    const value = Reflect.get(values, name);
    valuesOf(owner)[index] = field.rules.clone ? field.rules.clone(value) : value;
  }
}

/** Copies the named fields, by default all, without reporting a change. Parts report what their own `copy` reports. */
export function copyFields<Owner extends FieldOwner>(
  target: Owner,
  source: Owner,
  names: Iterable<string> = slotsOf(target).keys(),
): void {
  for (const name of names) {
    const { index, field } = slotsOf(target).get(name)!;
    const value = readStored(source, name);
    if (field instanceof Field) valuesOf(target)[index] = value;
    else (valuesOf(target)[index] as OwnedPart).copy(value);
  }
}

/** Compares the named fields, by default all. */
export function equalFields<Owner extends FieldOwner>(
  a: Owner,
  b: Owner,
  names: Iterable<string> = slotsOf(a).keys(),
): boolean {
  for (const name of names) {
    const { index, field } = slotsOf(a).get(name)!;
    const first = valuesOf(a)[index];
    const second = readStored(b, name);
    if (field instanceof PartField) {
      if (!(first as OwnedPart).equals(second)) return false;
    } else if (!(field.rules.equals ?? isSame)(first, second)) return false;
  }
  return true;
}

/** Goes by name, since the two sides of a copy may be different classes that share some fields. */
function readStored(owner: FieldOwner, name: string): unknown {
  const slot = slotsOf(owner).get(name);
  return slot ? valuesOf(owner)[slot.index] : Reflect.get(owner, name);
}
