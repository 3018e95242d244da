import { convertIndexedToRgb, decode, encode } from "fast-png";
import { json, type PlatformRequest, type PlatformResponse, text } from "../http";
import type { Platform } from "../platform";
import { readUpload } from "./staticFiles";

const SIZE = 150;
const SIZE_NAME = `${SIZE}x${SIZE}`;
const MAX_PIXELS = 8192 ** 2;
/** Where red, green, blue and alpha are in a pixel, by its number of channels. */
const CHANNEL_OFFSETS = [[], [0, 0, 0], [0, 0, 0, 1], [0, 1, 2], [0, 1, 2, 3]];

/** Null for anything but a PNG of a usable size and depth. */
function readPng(bytes: Uint8Array) {
  try {
    const header = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    if (header.getUint32(16) * header.getUint32(20) > MAX_PIXELS) return null;
    const png = decode(bytes);
    if (png.channels === 1 && png.palette)
      return { ...png, data: convertIndexedToRgb(png), channels: png.palette[0].length, depth: 8 };
    return png.depth < 8 ? null : png;
  } catch {
    return null;
  }
}

/** The middle square of an image as a PNG, each pixel the mean of those that it covers. */
function toThumbnail(bytes: Uint8Array): Uint8Array | null {
  const png = readPng(bytes);
  if (png === null) return null;
  const { width, height, channels, depth } = png;
  const side = Math.min(width, height);
  const getSpan = (index: number, length: number) => {
    const at = (i: number) => ((length - side) >> 1) + Math.floor((i * side) / SIZE);
    return [at(index), Math.max(at(index + 1), at(index) + 1)];
  };
  const data = new Uint8Array(SIZE * SIZE * 4).fill(255);
  for (let pixel = 0; pixel < SIZE * SIZE; pixel++) {
    const [left, right] = getSpan(pixel % SIZE, width);
    const [top, bottom] = getSpan(Math.floor(pixel / SIZE), height);
    for (const [channel, offset] of CHANNEL_OFFSETS[channels].entries()) {
      let sum = 0;
      for (let y = top; y < bottom; y++)
        for (let x = left; x < right; x++) sum += png.data[(y * width + x) * channels + offset];
      data[pixel * 4 + channel] = (sum / ((right - left) * (bottom - top))) >> (depth - 8);
    }
  }
  return encode({ width: SIZE, height: SIZE, data });
}

/** Stores an account's own image as a small square. This platform decodes PNG only. */
export async function uploadProfileImage(
  platform: Platform,
  request: PlatformRequest,
): Promise<PlatformResponse> {
  const account = platform.accountOf(request);
  if (account === null) return text("Unauthorized", 401);
  const sent = await readUpload(request);
  const [, owner, name] = /^\/profile\/([^/]+)\/(\w+)\.png$/.exec(sent?.filePath ?? "") ?? [];
  if (!sent || !name || request.url.searchParams.get("targetSizes") !== SIZE_NAME)
    return text("Bad Request", 400);
  if (owner !== account.id) return text("Forbidden", 403);
  const thumbnail = toThumbnail(sent.bytes);
  if (thumbnail === null) return text("Unsupported Media Type", 415);
  const filePath = `profile/${owner}/${name}_${SIZE_NAME}.png`;
  platform.staticFiles.write("user", "", { [filePath]: thumbnail });
  return json({ filePath: `/${filePath}` });
}
