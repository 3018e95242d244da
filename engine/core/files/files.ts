import { getExtensionFromFileName, removeExtension } from "./fileNames";
import { getMimeTypeFromExt } from "./fileTypes";

/** A file being imported: its extension is in lower case and has no dot. */
export interface FileData {
  readonly file: Blob;
  readonly name: string;
  readonly extension: string;
}

/** Given a `File` and no name, it uses the file's name. */
export class NamedBlob {
  readonly name: string;

  constructor(
    readonly blob: Blob,
    name = "",
  ) {
    this.name = name || (blob instanceof File ? blob.name : "");
  }
}

export class NamedArrayBuffer {
  constructor(
    readonly arrayBuffer: ArrayBuffer,
    readonly name = "",
  ) {}
}

export async function readArrayBuffer(file: Blob): Promise<ArrayBuffer> {
  try {
    return await file.arrayBuffer();
  } catch (cause) {
    throw new Error("Could not read imported file", { cause });
  }
}

/** Reads a chosen file into memory, typed by its extension when it has no type of its own. */
export async function processImportedData(file: Blob, name: string): Promise<FileData> {
  const extension = getExtensionFromFileName(name);
  const type = file.type || (getMimeTypeFromExt(`.${extension}`) ?? "");
  return {
    file: new Blob([await readArrayBuffer(file)], { type }),
    name: removeExtension(name),
    extension,
  };
}

/** The file of an archive entry, which is JSON unless its extension differs. The name is kept in full. */
export function fileDataFromBuffer(buffer: BlobPart, name: string): FileData {
  const extension = getExtensionFromFileName(name) || "json";
  const type = extension === "json" ? "application/json" : `image/${extension}`;
  return { file: new Blob([buffer], { type }), name, extension };
}
