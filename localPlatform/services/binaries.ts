import { type PlatformRequest, type PlatformResponse, text } from "../http";
import type { Platform } from "../platform";
import { findBinary } from "../sample/binaries";
import { DEFAULT_ENVIRONMENT_BINARY } from "./defaultEnvironment";

/** An image, texture or other file, by the hash of its bytes or by its name. */
export function serveBinary(_: Platform, request: PlatformRequest): PlatformResponse {
  const { name } = request.params;
  const binary = name === DEFAULT_ENVIRONMENT_BINARY.hash ? DEFAULT_ENVIRONMENT_BINARY : findBinary(name);
  if (binary === undefined) return text("Not Found", 404);
  return {
    status: 200,
    headers: { "Content-Type": binary.type, "Cache-Control": "max-age=31536000, immutable" },
    body: binary.bytes,
  };
}
