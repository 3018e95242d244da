import { type PlatformRequest, type PlatformResponse, text } from "../http";
import type { Platform } from "../platform";
import { findBinary } from "../sample/binaries";

/** An image, texture or other file, by the hash of its bytes or by its name. */
export function serveBinary(_: Platform, request: PlatformRequest): PlatformResponse {
  const binary = findBinary(request.params.name);
  if (binary === undefined) return text("Not Found", 404);
  return {
    status: 200,
    headers: { "Content-Type": binary.type, "Cache-Control": "max-age=31536000, immutable" },
    body: binary.bytes,
  };
}
