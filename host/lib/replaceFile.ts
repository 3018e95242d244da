import { renameSync, rmSync, writeFileSync } from "node:fs";

/** Writes a file whose name leads to the old text until all of the new one is on the disk. */
export function replaceFileSync(path: string, text: string): void {
  const fresh = `${path}.new`;
  try {
    writeFileSync(fresh, text, { flush: true });
    renameSync(fresh, path);
  } finally {
    rmSync(fresh, { force: true }); // half a file, when the disk is full
  }
}
