import { statSync, writeFileSync } from "node:fs";

/** The suffix of the file beside an archive. */
const SUFFIX = ".unlisted";

/** What the file says in each state. A disk that is full stores an empty one at least. */
const TEXTS = { arrived: "", deleted: "deleted" };

/** Null: nothing keeps the archive off the list of downloads. */
type MarkState =
  /** The page has still to list the archive. */
  | "arrived"
  /** The archive could not be deleted, so nobody may see it any more. */
  | "deleted"
  | null;

/** Keeps an archive off the list of downloads when that list is lost and made anew from the archives. */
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
    const size = statSync(this.path, { throwIfNoEntry: false })?.size;
    if (size === undefined) return null;
    return size === 0 ? "arrived" : "deleted";
  }

  set(state: NonNullable<MarkState>): void {
    writeFileSync(this.path, TEXTS[state]);
  }
}
