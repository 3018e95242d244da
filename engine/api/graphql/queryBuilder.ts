/*
 * Turns a selection object into a GraphQL document and later walks the same selection over the
 * response to convert custom scalars. Both directions start at the root type that Ops names for
 * the operation and look up the next type name at each step, in AllTypesProps for arguments and in
 * ReturnTypes for results. Where a look-up finds nothing the type is undefined, and values are
 * written as plain JSON or returned unchanged. Text that goes out without quotes passes through
 * bare, which throws on anything but a name.
 */
import { bare, scalars } from "./scalars";
import {
  AllTypesProps,
  ENUM_MARKER,
  type OperationKind,
  Ops,
  ReturnTypes,
  SCALAR_MARKER,
} from "./schemaTables";

type Json = Readonly<Record<string, unknown>>;
type Leaf = boolean | number | null | undefined;

/** The fields to ask for: true for a leaf, an object for sub-fields, `[arguments, selection]` to pass arguments. */
export interface Selection {
  readonly [field: string]: Leaf | Selection | readonly [args: Json, selection: Leaf | Selection];
}

/** A type name; undefined where the tables don't know it. */
type Type = string | undefined;

function lookUp(table: unknown, ...path: Type[]): Type {
  let entry = table;
  // A missing key or a non-object entry turns the rest of the walk into undefined instead of
  // throwing. The path Query, project, version ends at "DateTime", while Query alone ends at an
  // object and so gives undefined.
  for (const key of path) entry = typeof entry === "object" && key ? (entry as Json)[key] : undefined;
  return typeof entry === "string" ? entry : undefined;
}

function splitField(field: Selection[string]): readonly [args: Json, selection: Leaf | Selection] {
  return Array.isArray(field) ? [field[0], field[1]] : [{}, field as Leaf | Selection];
}

function writeMembers(members: Json, typeOf: (name: string) => Type): string {
  return Object.entries(members)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${bare(name)}: ${writeValue(value, typeOf(name))}`)
    .join(",\n");
}

function writeValue(value: unknown, type: Type): string {
  const marker = lookUp(AllTypesProps, type);
  if (marker?.startsWith(SCALAR_MARKER)) {
    // Scalars are handled before lists and objects, so a JSONObject goes to its encoder whole and
    // its members are not looked up as input fields.
    return scalars[marker.slice(SCALAR_MARKER.length)]?.encode?.(value) || JSON.stringify(value);
  }
  // List items keep the type of the list, because the tables carry no list marks. An undefined
  // item becomes null, as it would otherwise leave an empty place and shift the items after it.
  if (Array.isArray(value)) return `[${value.map((item) => writeValue(item ?? null, type)).join(", ")}]`;
  if (typeof value === "string" && marker === ENUM_MARKER) return bare(value);
  if (typeof value !== "object" || value === null) return JSON.stringify(value);
  return `{${writeMembers(value as Json, (member) => lookUp(AllTypesProps, type, member))}}`;
}

function writeSelection(selection: Selection, type: Type): string {
  const fields = Object.entries(selection).flatMap(([name, field]) => {
    const [args, nested] = splitField(field);
    if (!nested) return [];
    const written = writeMembers(args, (argument) => lookUp(AllTypesProps, type, name, argument));
    // Arguments that are all undefined leave an empty text, and the brackets are dropped because
    // GraphQL does not allow an empty pair.
    const call = written ? `${bare(name)}(${written})` : bare(name);
    return typeof nested === "object"
      ? `${call}  ${writeSelection(nested, lookUp(ReturnTypes, type, name))}`
      : call;
  });
  return `{${fields.join("\n")}}`;
}

/** The document of an anonymous operation. Uploads declare their variables between the two blanks of its head. */
export function buildQuery(kind: OperationKind, selection: Selection): string {
  return `${kind}  ${writeSelection(selection, Ops[kind])}`;
}

function decode(value: unknown, selection: Leaf | Selection, type: Type): unknown {
  // Null must return before any decoder sees it: new Date(null) would be a date in 1970.
  if (value === null || value === undefined) return value;
  if (Array.isArray(value)) return value.map((item) => decode(item, selection, type));
  if (typeof selection !== "object" || selection === null)
    return scalars[type ?? ""]?.decode?.(value) ?? value;
  // The copy leaves the response object untouched and keeps members that the selection does not
  // name.
  const decoded: Record<string, unknown> = { ...value };
  for (const [name, field] of Object.entries(selection)) {
    const [, nested] = splitField(field);
    if (nested && name in decoded)
      decoded[name] = decode(decoded[name], nested, lookUp(ReturnTypes, type, name));
  }
  return decoded;
}

/** The response data with the custom scalars of the selection decoded. */
export function decodeResponse(kind: OperationKind, selection: Selection, data: unknown): unknown {
  return decode(data, selection, Ops[kind]);
}
