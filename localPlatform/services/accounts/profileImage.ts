/*
 * Accepts an upload of a profile image, checks that it belongs to the signed-in account, and
 * stores a 150-pixel PNG in place of the sent bytes.
 */
import { json, type PlatformRequest, type PlatformResponse, text } from "../../http";
import type { Platform } from "../../platform";
import { readUpload } from "../staticFiles";

const SIZE = 150;
const SIZE_NAME = `${SIZE}x${SIZE}`;
/**
 * Limits the product of width and height, 67,108,864 pixels, not either side: 16384 × 4096 just
 * fits.
 */
const MAX_PIXELS = 8192 ** 2;
const FORMATS = ["jpeg", "png", "gif", "svg"];

/** The middle square of an image as a PNG; null for a damaged or oversized one, and for other formats. */
async function toThumbnail(bytes: Uint8Array): Promise<Uint8Array | null> {
  // Loaded on demand, so the image library is needed only once somebody uploads.
  const { default: sharp } = await import("sharp");
  try {
    const image = sharp(bytes, { limitInputPixels: MAX_PIXELS, autoOrient: true });
    // The format is read from the bytes themselves, whatever the file is called.
    if (!FORMATS.includes((await image.metadata()).format)) return null;
    return await image.resize(SIZE, SIZE).ensureAlpha().png().toBuffer();
  } catch {
    return null;
  }
}

/** Stores an account's own image as a small square. */
export async function uploadProfileImage(
  platform: Platform,
  request: PlatformRequest,
): Promise<PlatformResponse> {
  const account = platform.accountOf(request);
  if (account === null) return text("Unauthorized", 401);
  const sent = await readUpload(request);
  // Without a match both names stay undefined, which ends in the 400 below. "/profile/u1/face.png"
  // gives owner "u1" and name "face", stored as "profile/u1/face_150x150.png".
  const [, owner, name] = /^\/profile\/([^/]+)\/(\w+)\.png$/.exec(sent?.filePath ?? "") ?? [];
  if (!sent || !name || request.url.searchParams.get("targetSizes") !== SIZE_NAME)
    return text("Bad Request", 400);
  if (owner !== account.id) return text("Forbidden", 403);
  const thumbnail = await toThumbnail(sent.bytes);
  if (thumbnail === null) return text("Unsupported Media Type", 415);
  const filePath = `profile/${owner}/${name}_${SIZE_NAME}.png`;
  platform.staticFiles.write("user", "", { [filePath]: thumbnail });
  return json({ filePath: `/${filePath}` });
}
