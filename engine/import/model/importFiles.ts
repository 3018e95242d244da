import { readArrayBuffer } from "../../core/files/files";

/** Receives what an importer is doing, and its warnings. Messages are markup. */
export type ImportProgress = (
  message: string,
  isWarning?: boolean,
  isMissingFiles?: boolean,
  isUnreadableImages?: boolean,
) => void;

export function readImportFile(blob: Blob, name = "", progress?: ImportProgress): Promise<ArrayBuffer> {
  progress?.(`Reading file ${name}`, false);
  return readArrayBuffer(blob);
}
