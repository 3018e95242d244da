import { SerializationError } from "../../core/files/serializationError";

/** A value that every layout of a record has. */
export function getRequired<Data extends object, Key extends keyof Data & string>(
  data: Data,
  key: Key,
): NonNullable<Data[Key]> {
  const value = data[key];
  if (value === undefined || value === null) throw new SerializationError(`Missing "${key}"`);
  return value;
}
