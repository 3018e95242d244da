import type { Named } from "../../core/model/libraryBase";

/** Warns about a value that doesn't belong in a library, with its name if it has one. */
export function warnOfEntry(message: string, entry: Partial<Named>): void {
  if (typeof entry.getName === "function") console.warn(message, entry.getName());
  else console.warn(message);
}
