import type { NamedBlob } from "../../core/files/files";
import { getOrAdd } from "../../core/values/getOrAdd";

/** A path with plain slashes and without "." and "..", the way archives name their files. */
export function normalizeFileReference(reference: string): string {
  const parts: string[] = [];
  for (const part of reference.split(/[\\/:]/)) {
    if (part === "..") parts.pop();
    else if (part !== "" && part !== ".") parts.push(part);
  }
  return parts.join("/");
}

function percentDecoded(reference: string): string {
  try {
    return decodeURIComponent(reference);
  } catch {
    return reference; // a "%" of its own
  }
}

/** The folders and the name of a path. Programs differ in the capitals of names, and in how they store accents. */
const toParts = (path: string) => normalizeFileReference(path).normalize().toLowerCase().split("/");

/** How many entries two lists have in common before they part. */
function countShared(a: readonly string[], b: readonly string[]): number {
  const difference = a.findIndex((part, i) => part !== b[i]);
  return difference < 0 ? a.length : difference;
}

/** The files imported together, among which a model and its side files look up what they refer to. */
export class SideFiles {
  private readonly byPath = new Map<string, NamedBlob[]>();
  private readonly byName = new Map<
    string,
    { readonly file: NamedBlob; readonly path: readonly string[] }[]
  >();

  constructor(files: readonly NamedBlob[]) {
    for (const file of files) {
      const parts = toParts(file.name);
      getOrAdd(this.byPath, parts.join("/"), () => []).push(file);
      getOrAdd(this.byName, parts[parts.length - 1], () => []).push({ file, path: parts });
    }
  }

  /** Looks beside the file that refers to another, whose path is `from`, then from the top, and then everywhere. */
  findFileCandidate(reference: string, from: string): NamedBlob | null {
    const references = [...new Set([reference, percentDecoded(reference)])].filter(normalizeFileReference);
    for (const folder of [`${from}/..`, ""]) {
      for (const wanted of references) {
        const path = `${folder}/${wanted}`;
        const files = this.byPath.get(toParts(path).join("/"));
        if (files) return files.find(({ name }) => name === normalizeFileReference(path)) ?? files[0];
      }
    }
    return this.findByName(references, from) ?? this.findByPartOfName(references);
  }

  /** Among files of one name, takes the one whose folders fit best, and of these the nearest to `from`. */
  private findByName(references: readonly string[], from: string): NamedBlob | null {
    const start = toParts(from);
    let best: NamedBlob | null = null;
    let bestFit = 0;
    for (const wanted of references.map((reference) => toParts(reference).reverse())) {
      for (const { file, path } of this.byName.get(wanted[0]) ?? []) {
        const nearness = countShared(start, path) / (start.length + 1);
        const fit = countShared(wanted, path.toReversed()) + nearness;
        if (fit > bestFit) [best, bestFit] = [file, fit];
      }
    }
    return best;
  }

  private findByPartOfName(references: readonly string[]): NamedBlob | null {
    const parts = references.map((reference) => toParts(reference).join("/"));
    for (const [path, [file]] of this.byPath) if (parts.some((part) => path.includes(part))) return file;
    return null;
  }
}
