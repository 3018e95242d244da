/**
 * Maps a file's extension to the media type to serve it with; text formats also name their
 * charset, and unlisted extensions count as plain bytes.
 */
const TEXT = "; charset=utf-8";

const CONTENT_TYPES: Readonly<Record<string, string>> = {
  ".css": `text/css${TEXT}`,
  ".csv": `text/csv${TEXT}`,
  ".gif": "image/gif",
  ".glb": "model/gltf-binary",
  ".gltf": "model/gltf+json",
  ".html": `text/html${TEXT}`,
  ".ico": "image/x-icon",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".js": `text/javascript${TEXT}`,
  ".json": "application/json",
  ".mjs": `text/javascript${TEXT}`,
  ".mp3": "audio/mpeg",
  ".mp4": "video/mp4",
  ".otf": "font/otf",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".ttf": "font/ttf",
  ".txt": `text/plain${TEXT}`,
  ".wasm": "application/wasm",
  ".wav": "audio/wav",
  ".webm": "video/webm",
  ".webp": "image/webp",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
};

/** A file's media type, by its extension. */
export function contentType(path: string): string {
  // Only the last extension counts: "app.min.JS" gives ".JS", looked up as ".js". Without a match
  // the ending is empty.
  const [ending = ""] = /\.\w+$/.exec(path) ?? [];
  return CONTENT_TYPES[ending.toLowerCase()] ?? "application/octet-stream";
}
