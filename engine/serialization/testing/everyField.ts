/*
 * Lets tests cover settings without naming their fields: one function lists all values, the other
 * alters them. Both walk the field names and descend into nested owners, so a newly added field is
 * covered without touching the test.
 */
import { Vector3 } from "../../core/math";
import { type FieldOwner, getFieldNames } from "../../core/settings/fields";

const isOwner = (value: unknown): value is FieldOwner =>
  typeof value === "object" && value !== null && "onFieldChange" in value;

/** The values of all fields, those of nested settings under "part.field". */
export function getFieldValues(owner: FieldOwner, prefix = ""): Record<string, unknown> {
  const entries = getFieldNames(owner).map((name) => {
    const value = Reflect.get(owner, name);
    // The prefix grows on the way down: field "size" inside "bevel" ends up under "bevel.size".
    return isOwner(value) ? getFieldValues(value, `${prefix}${name}.`) : { [prefix + name]: value };
  });
  return Object.assign({}, ...entries);
}

/**
 * For example 2 becomes 3, "a" becomes "a1" and true becomes false.
 */
function change(value: unknown): unknown {
  if (value instanceof Vector3) return new Vector3(0, 0, 1);
  if (typeof value === "number") return value + 1;
  return typeof value === "string" ? `${value}1` : !value;
}

/** Gives every field, except empty references, another value. */
export function changeEveryField(owner: FieldOwner): void {
  for (const name of getFieldNames(owner)) {
    const value = Reflect.get(owner, name);
    if (isOwner(value)) changeEveryField(value);
    else if (value !== null) Reflect.set(owner, name, change(value));
  }
}
