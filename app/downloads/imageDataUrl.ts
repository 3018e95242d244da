import { toBase64 } from "../../shared/base64";
import { readBody } from "../lib/readBody";

const IMAGE_MIME_TYPES: Readonly<Record<string, string>> = {
  svg: "image/svg+xml",
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  gif: "image/gif",
  webp: "image/webp",
  avif: "image/avif",
};

/** The first bytes of each format, in Latin-1. Uploaded files are served by their hash, without a type or extension. */
const IMAGE_SIGNATURES: readonly (readonly [start: RegExp, type: string])[] = [
  [/^.PNG/s, "image/png"],
  [/^\xff\xd8\xff/, "image/jpeg"],
  [/^GIF8/, "image/gif"],
  [/^RIFF.{4}WEBP/s, "image/webp"],
];

function mimeTypeFromContent(bytes: Uint8Array): string | undefined {
  const head = String.fromCharCode(...bytes.subarray(0, 12));
  return IMAGE_SIGNATURES.find(([start]) => start.test(head))?.[1];
}

export function mimeTypeFromName(name: string): string | undefined {
  return IMAGE_MIME_TYPES[name.slice(name.lastIndexOf(".") + 1).toLowerCase()];
}

export function mimeTypeFromPath(path: string): string | undefined {
  return mimeTypeFromName(path.split(/[?#]/, 1)[0]);
}

/** A project's author chooses most images, which are stored with the list of downloads. */
const MAX_BYTES = 2 * 1024 * 1024;
const TIMEOUT_MS = 10_000;

/** Fetches an image, by default without cookies, as a data URL; null if the request or the image fails. */
export async function fetchImageAsDataUrl(
  url: string | null,
  credentials: RequestCredentials = "omit",
): Promise<string | null> {
  if (!url) return null;
  if (url.startsWith("data:")) return url.length <= 2 * MAX_BYTES ? url : null;
  try {
    const response = await fetch(url, { credentials, signal: AbortSignal.timeout(TIMEOUT_MS) });
    if (!response.ok) return null;
    const body = await readBody(response, MAX_BYTES);
    const bytes = new Uint8Array(await body.arrayBuffer());
    const type = body.type.startsWith("image/")
      ? body.type
      : (mimeTypeFromPath(url) ?? mimeTypeFromContent(bytes));
    if (!type || body.size === 0) return null;
    return `data:${type};base64,${toBase64(bytes)}`;
  } catch {
    return null;
  }
}
