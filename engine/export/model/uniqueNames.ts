import { nextAvailableName } from "../../core/values/nextAvailableName";

/** Hands out each name once: "Door", "Door 1", "Door 2". */
export class UniqueNames {
  private readonly taken = new Set<string>();
  /** Numbering continues from the last result; otherwise thousands of clones would each start from 1. */
  private readonly lastResults = new Map<string, string>();

  /** Hands out the normal forms. Names count as equal when their keys are. */
  constructor(
    private readonly normalize = (name: string) => name,
    private readonly toKey = normalize,
  ) {}

  take(name: string): string {
    const isTaken = { has: (candidate: string) => this.taken.has(this.toKey(candidate)) };
    const unique = nextAvailableName(this.lastResults.get(name) ?? name, isTaken);
    this.lastResults.set(name, unique);
    this.taken.add(this.toKey(unique));
    return this.normalize(unique);
  }
}

/** Blanks out what ends a line, and what XML or JSON readers refuse even when it is escaped. */
export function toPrintable(name: string): string {
  return name.replace(/[\p{Cc}\p{Cs}\u2028\u2029\ufffe\uffff]/gu, " ");
}

/** Names come from imported files. As a path, one could lead out of the archive that an export is packed into. */
export function toFileName(name: string): string {
  return toPrintable(name).replace(/[\\/:*?"<>|]/g, "_");
}

export function replaceWhitespace(name: string): string {
  return name.replace(/\s/g, "_");
}
