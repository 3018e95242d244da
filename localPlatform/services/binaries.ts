import { type Answer, type PlatformRequest, text } from "../http";
import type { Platform } from "../platform";
import { findBinary } from "../sample/binaries";

/** A picture, texture or other file, by the hash of its bytes or by its name. */
export function answerBinary(_: Platform, request: PlatformRequest): Answer {
  const binary = findBinary(request.params.name);
  if (binary === undefined) return text("Not Found", 404);
  return {
    status: 200,
    headers: { "Content-Type": binary.type, "Cache-Control": "max-age=31536000, immutable" },
    body: binary.bytes,
  };
}
