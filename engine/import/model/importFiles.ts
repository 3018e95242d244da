import { getFileNameFromPath } from "../../core/files/fileNames";
import { type NamedBlob, readArrayBuffer } from "../../core/files/files";

/** Receives what an importer is doing, and its warnings. Messages are markup. */
export type ImportProgress = (message: string, isWarning?: boolean, isMissingFiles?: boolean) => void;

export function readImportFile(blob: Blob, name = "", progress?: ImportProgress): Promise<ArrayBuffer> {
  progress?.(`Reading file ${name}`, false);
  return readArrayBuffer(blob);
}

export function normalizeFileReference(reference: string): string {
  return reference.replaceAll("\\", "/").replace(/^\.\//, "");
}

function percentDecoded(reference: string): string {
  try {
    return decodeURIComponent(reference);
  } catch {
    return reference; // a "%" of its own
  }
}

/** From the best kind of match to the worst: "wood.png" takes "darkwood.png" only if nothing matches better. */
const MATCHES: readonly ((name: string, reference: string) => boolean)[] = [
  (name, reference) => name === reference,
  (name, reference) => name.endsWith(`/${reference}`),
  (name, reference) => getFileNameFromPath(name) === getFileNameFromPath(reference),
  (name, reference) => name.includes(reference),
];

/** Finds the file that a model refers to among those imported with it. */
export function findFileCandidate(files: readonly NamedBlob[], reference: string): NamedBlob | null {
  if (reference === "") return null;
  const decoded = percentDecoded(reference);
  for (const matches of MATCHES) {
    const file = files.find(({ name }) => matches(name, reference) || matches(name, decoded));
    if (file) return file;
  }
  return null;
}
