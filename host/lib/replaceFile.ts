import { renameSync, writeFileSync } from "node:fs";

/** Writes a file whose name leads to the old text until all of the new one is on the disk. */
export function replaceFileSync(path: string, text: string): void {
  const fresh = `${path}.new`;
  writeFileSync(fresh, text, { flush: true });
  renameSync(fresh, path);
}
