import { open } from "node:fs/promises";
import type { ServerResponse } from "node:http";
import { pipeline } from "node:stream/promises";
import { contentType } from "../../../shared/contentType";

const CHUNK_SIZE = 1 << 20;

/** The first and last byte that a `Range` header selects; null unless it names a single range. */
function parseRange(header: string, size: number): { start: number; end: number } | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? [];
  if (first) return { start: Number(first), end: Math.min(last ? Number(last) : size, size - 1) };
  return last ? { start: Math.max(size - Number(last), 0), end: size - 1 } : null;
}

/** Streams a file, or the requested range of it. Resolves to false when there is no such file. */
export async function sendFile(path: string, response: ServerResponse): Promise<boolean> {
  const file = await open(path).catch(() => null);
  if (file === null) return false;
  try {
    const stats = await file.stat();
    if (!stats.isFile()) return false;
    const range = parseRange(response.req.headers.range ?? "", stats.size);
    response.setHeader("Accept-Ranges", "bytes");
    if (range && range.start > range.end) {
      response.writeHead(416, { "Content-Range": `bytes */${stats.size}` }).end();
      return true;
    }
    if (range) {
      response.statusCode = 206;
      response.setHeader("Content-Range", `bytes ${range.start}-${range.end}/${stats.size}`);
    }
    if (!response.hasHeader("Content-Type")) response.setHeader("Content-Type", contentType(path));
    response.setHeader("Content-Length", range ? range.end - range.start + 1 : stats.size);
    await pipeline(file.createReadStream({ ...range, highWaterMark: CHUNK_SIZE }), response);
    return true;
  } finally {
    await file.close();
  }
}
