/*
 * Turns the bytes of a glTF or GLB file into a document with loaded buffers and images. One of the
 * two parsers yields a container with the JSON, and `loadImagesAndBuffers` then resolves the URIs
 * in it from data URIs, the web or the files of the import context. The accessors are built over
 * the loaded buffers, and images that lie in a buffer view are cut out last, because they need
 * those accessors. A missing image becomes null, while a missing buffer ends the import.
 */
import { errorMessage } from "../../../shared/errorMessage";
import { fetchAnswer, receiveBytes } from "../../api/qeltFetch";
import { ErrorImport, ErrorMissingFiles } from "../../core/errors";
import { arrayBufferToObject, base64ToBinaryConvert } from "../../core/files/binary";
import { NamedBlob } from "../../core/files/files";
import { notifications } from "../../core/messages/notifications";
import { getOrAdd } from "../../core/values/getOrAdd";
import { GLB } from "../../formats/gltf/constants";
import type { GltfJson } from "../../formats/gltf/gltfJson";
import type { ImportContext } from "../model/importerBase";
import { GltfAccessors } from "./gltfAccessors";

type Bytes = Uint8Array<ArrayBuffer>;

export const { FAILED } = notifications.IMPORT.GLB;

/** The name of images that don't come from a file. */
const TEXTURE_NAME = "Gltf Import";
/**
 * The groups are the media type and the parameters: "data:;base64,AAAA" gives "" and ";base64",
 * "data:image/png,paint" gives "image/png" and "".
 */
const DATA_URI = /^data:([^,;]*)((?:;[^,]*)?),/;
const WEB_URL = /^(https?:)?\/\//i;

export interface GltfContainer {
  readonly json: GltfJson;
  readonly binaryChunk?: Bytes;
}

/** A document with all that it refers to. */
export interface GltfFile {
  readonly json: GltfJson;
  readonly accessors: GltfAccessors;
  /** Null for those that are missing. */
  readonly imageFiles: readonly (NamedBlob | null)[];
}

export function parseBinary(bytes: ArrayBuffer): GltfContainer {
  const view = new DataView(bytes);
  const read = (offset: number) => view.getUint32(offset, true);
  const jsonStart = GLB.HEADER_SIZE + GLB.CHUNK_HEADER_SIZE;
  // The length is tested first, since a DataView throws a RangeError on reading past its end, and
  // the checks below read as far as the type of the first chunk.
  if (bytes.byteLength < jsonStart || read(0) !== GLB.MAGIC)
    throw new ErrorImport(FAILED.WRONG_GLB_FILE.text());
  if (read(4) !== GLB.VERSION) throw new ErrorImport(FAILED.WRONG_GLB_VERSION.text(read(4)));
  if (read(16) !== GLB.JSON_CHUNK) throw new ErrorImport(FAILED.NO_JSON_FILE.text());
  const json = arrayBufferToObject(
    new Uint8Array(bytes).subarray(jsonStart, jsonStart + read(12)),
  ) as GltfJson;

  const end = Math.min(read(8), bytes.byteLength);
  let chunk = jsonStart + read(12);
  let binaryChunk: Bytes | undefined;
  // Skips chunks of other types up to the first binary one. Each round moves on by at least a
  // chunk header, so the loop ends even on lengths of 0. Afterwards `chunk` is where the last
  // visited chunk claims to end, which may lie beyond the file; `subarray` cuts that off.
  while (!binaryChunk && chunk + GLB.CHUNK_HEADER_SIZE <= end) {
    const start = chunk + GLB.CHUNK_HEADER_SIZE;
    const isBinary = read(chunk + 4) === GLB.BINARY_CHUNK;
    chunk = start + read(chunk);
    if (isBinary) binaryChunk = new Uint8Array(bytes).subarray(start, chunk);
  }
  // Some programs state too large a length, which matters only when the document needs what would be there.
  const isCutOff = (binaryChunk ? chunk : read(8)) > bytes.byteLength;
  const { uri, byteLength = 0 } = json.buffers?.[0] ?? {};
  // If a chunk claims 40 bytes but 36 are left, a buffer of 36 passes and one of 40 is refused. A
  // first buffer with a URI doesn't use the chunk at all.
  if (isCutOff && uri === undefined && byteLength > (binaryChunk?.length ?? 0))
    throw new ErrorImport("The GLB file is corrupted: it ends too early.");
  // Without a binary chunk, the walk must end exactly at the end of the file. Left-over bytes or a
  // chunk that overshoots the stated length are an error.
  if (!binaryChunk && !isCutOff && chunk !== end) throw new ErrorImport(FAILED.NO_BINARY_FILE.text());
  return { json, binaryChunk: binaryChunk ?? new Uint8Array() };
}

export function parseNonBinary(bytes: ArrayBuffer): GltfContainer {
  const json = arrayBufferToObject(bytes) as GltfJson;
  const version = String(json.asset?.version);
  // A document without a version gives the text "undefined" and is refused as well.
  if (!version.startsWith("2")) throw new ErrorImport(FAILED.WRONG_GLTF_VERSION.text(version));
  return { json };
}

/** Missing files are noted. Without all its buffers, a model can't be read. */
export async function loadImagesAndBuffers(
  { json, binaryChunk }: GltfContainer,
  context: ImportContext,
): Promise<GltfFile> {
  if (!json.buffers) throw new ErrorImport(FAILED.NO_BUFFERS.text());
  const load = async (uri: string) => {
    const file = await loadUri(uri, context);
    if (!file) context.missingFiles.add(uri);
    return file;
  };
  // Thousands of buffers may name one file.
  const bytesByUri = new Map<string, Promise<Bytes | null>>();
  const readBuffer = async (uri: string) => {
    const file = await load(uri);
    return file && new Uint8Array(await file.blob.arrayBuffer());
  };
  const buffers = await Promise.all(
    json.buffers.map(({ uri }, index) => {
      // Without an address, any but the first only stands for what an extension holds.
      if (uri === undefined) return (index === 0 && binaryChunk) || new Uint8Array();
      // Buffers with the same URI get the same array, which `GltfAccessors` then counts once when
      // it derives its allowance from the file size.
      return getOrAdd(bytesByUri, uri, () => readBuffer(uri));
    }),
  );
  const images = json.images ?? [];
  const files = await Promise.all(images.map(({ uri }) => (uri === undefined ? null : load(uri))));
  // Checked after the images have loaded too, so that the report covers missing images along with
  // missing buffers.
  if (!buffers.every((buffer) => buffer !== null)) {
    context.reportMissingFiles();
    const [missingBuffer] = context.missingFiles;
    throw new ErrorMissingFiles(FAILED.NO_FILE.text(missingBuffer));
  }

  const accessors = new GltfAccessors(json, buffers);
  const imageFiles = images.map(({ uri, bufferView, mimeType }, index) => {
    if (uri !== undefined) return files[index];
    return new NamedBlob(new Blob([accessors.getView(bufferView)], { type: mimeType }), TEXTURE_NAME);
  });
  return { json, accessors, imageFiles };
}

/**
 * Null means not found, which the caller notes as missing. A download that breaks off throws
 * instead.
 */
async function loadUri(uri: string, context: ImportContext): Promise<NamedBlob | null> {
  // Decoded here, because a page's content policy may forbid fetching data URIs.
  const [header, type, parameters] = DATA_URI.exec(uri) ?? [];
  if (header) {
    const data = parameters.endsWith(";base64")
      ? base64ToBinaryConvert(uri)
      : percentDecode(uri.slice(header.length));
    return new NamedBlob(new Blob([data], { type }), TEXTURE_NAME);
  }
  if (WEB_URL.test(uri)) return download(uri);
  const file = context.findFile(uri);
  return file && new NamedBlob(file.blob, file.name.slice(file.name.lastIndexOf("/") + 1));
}

async function download(url: string): Promise<NamedBlob | null> {
  try {
    // An answer such as 404 counts as a missing file, but a failed connection or a timeout ends
    // the import with its own message.
    const response = await fetchAnswer(url, { credentials: "omit" });
    if (!response.ok) return null;
    const type = response.headers.get("Content-Type") ?? "";
    return new NamedBlob(new Blob([await receiveBytes(response)], { type }), TEXTURE_NAME);
  } catch (cause) {
    throw new ErrorImport(errorMessage(cause), { cause });
  }
}

/**
 * Works on bytes, not on text: "A%20b" gives 65, 32, 98, and "%FF" gives 255, where
 * `decodeURIComponent` would throw because that isn't valid UTF-8.
 */
function percentDecode(text: string): Bytes {
  const characters = text.replace(/%([\da-f]{2})/gi, (_, hex) =>
    String.fromCharCode(Number.parseInt(hex, 16)),
  );
  return Uint8Array.from(characters, (character) => character.charCodeAt(0));
}
