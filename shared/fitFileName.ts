/** Linux allows 255 bytes, of which the browser needs some while it saves a file, or to tell two apart. */
const MAX_BYTES = 200;

/** Shortens a file's name until it can be saved, and keeps its ending: by default, the extension. */
export function fitFileName(name: string, ending = /(?:\.\w{1,9})?$/.exec(name)?.[0] ?? ""): string {
  const bytes = new TextEncoder().encode(name);
  if (bytes.length <= MAX_BYTES) return name;
  const start = bytes.subarray(0, MAX_BYTES - new TextEncoder().encode(ending).length);
  // As a stream, the decoder leaves out a character that is cut in two.
  return new TextDecoder().decode(start, { stream: true }).trimEnd() + ending;
}
