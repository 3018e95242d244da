import { renameSync, rmSync, writeFileSync } from "node:fs";

/** Writes a file atomically. */
export function replaceFileSync(path: string, text: string): void {
  const fresh = `${path}.new`;
  try {
    writeFileSync(fresh, text, { flush: true });
    renameSync(fresh, path);
  } finally {
    rmSync(fresh, { force: true }); // a partial file, if the disk is full
  }
}
