import { existsSync, statSync, writeFileSync } from "node:fs";

/** The suffix of the file beside an archive. */
const SUFFIX = ".unlisted";

/** What the file says in each state. Only whether it is empty counts: a full disk can still store an empty one. */
const TEXTS = { arrived: "", deleted: "deleted" };

type MarkState =
  /** The page has still to list the archive. */
  | "arrived"
  /** The archive could not be deleted, so nobody may see it any more. */
  | "deleted"
  /** There is no such file: the archive may be listed. */
  | null;

/** Tells an archive that was never listed, or should be gone, from one whose entry in the list of downloads was lost. */
export class ArchiveMark {
  private readonly path: string;

  constructor(readonly archive: string) {
    this.path = archive + SUFFIX;
  }

  /** The mark whose file this is; null for other files. */
  static at(path: string): ArchiveMark | null {
    return path.endsWith(SUFFIX) ? new ArchiveMark(path.slice(0, -SUFFIX.length)) : null;
  }

  get state(): MarkState {
    if (!existsSync(this.path)) return null;
    return statSync(this.path).size === 0 ? "arrived" : "deleted";
  }

  set(state: NonNullable<MarkState>): void {
    writeFileSync(this.path, TEXTS[state]);
  }
}
