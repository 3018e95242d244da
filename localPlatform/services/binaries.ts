import { timingSafeEqual } from "node:crypto";
import { type PlatformRequest, type PlatformResponse, text } from "../http";
import type { Platform } from "../platform";
import { findBinary } from "../sample/binaries";
import { isHash } from "../state/binaryStore";

const UPLOAD_LINK_MS = 3_600_000;

/** Where the delivery host serves a hash, or a sample file. */
export function binaryUrl(request: PlatformRequest, nameOrHash: string): string {
  const hash = findBinary(nameOrHash)?.hash ?? nameOrHash;
  return request.urlOf("cloudfront", `/${hash.slice(0, 6).replace(/../g, "$&/")}${hash}`);
}

/** An image, texture or other file, by the hash of its bytes or by its name. */
export function serveBinary({ binaries }: Platform, request: PlatformRequest): PlatformResponse {
  const binary = binaries.describe(request.params.name);
  if (binary === undefined) return text("Not Found", 404);
  return {
    status: 200,
    headers: {
      "Content-Type": binary.type,
      "Content-Length": String(binary.size),
      "Cache-Control": "max-age=31536000, immutable",
    },
    // Every save checks each of its binaries with HEAD, so that must not read them.
    body: request.method === "HEAD" ? undefined : binaries.find(request.params.name)?.bytes,
  };
}

/** The delivery host has each binary under its hash alone, in folders named after the first six digits. */
export function deliverBinary(platform: Platform, request: PlatformRequest): PlatformResponse {
  const { a, b, c, name } = request.params;
  return isHash(name) && name.startsWith(a + b + c) ? serveBinary(platform, request) : text("Not Found", 404);
}

/** A link with which the bytes of one hash can be stored, without a session. */
export function createUploadLink({ binaries }: Platform, request: PlatformRequest, hash: string) {
  const expires = String(Date.now() + UPLOAD_LINK_MS);
  const query = new URLSearchParams({ expires, signature: binaries.sign(hash, expires) });
  return { hash, key: hash, uploadUrl: request.urlOf("cloudfront", `/upload/${hash}?${query}`) };
}

export async function receiveBinary(
  { binaries }: Platform,
  request: PlatformRequest,
): Promise<PlatformResponse> {
  const { hash } = request.params;
  const expires = request.url.searchParams.get("expires") ?? "";
  const given = Buffer.from(request.url.searchParams.get("signature") ?? "");
  const expected = Buffer.from(binaries.sign(hash, expires));
  const isSigned = given.length === expected.length && timingSafeEqual(given, expected);
  if (!isSigned || Number(expires) < Date.now()) return text("The upload link is not valid", 403);
  const sha256Checksum = request.header("x-amz-checksum-sha256") ?? "";
  const isStored = await binaries.receive(request.chunks(), { hash, sha256Checksum });
  return isStored ? text("") : text("The checksum doesn't match the bytes", 400);
}
