/*
 * Holds a value in memory and writes it out as a whole. Changes to `value` reach the disk only
 * through `save`.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

/** A value stored in a small JSON file, which is replaced atomically. */
export class JsonFile<T> {
  value: T;

  constructor(
    private readonly path: string,
    private readonly initial: () => T,
  ) {
    mkdirSync(dirname(path), { recursive: true });
    // The initial value isn't written until the first `save` or `reset`.
    this.value = existsSync(path) ? (JSON.parse(readFileSync(path, "utf8")) as T) : initial();
  }

  save(): void {
    // Lies in the same folder, so the rename stays within one file system.
    const next = `${this.path}.next`;
    writeFileSync(next, JSON.stringify(this.value, null, 2));
    renameSync(next, this.path);
  }

  reset(): void {
    this.value = this.initial();
    this.save();
  }
}
