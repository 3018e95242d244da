import { type BinaryData, toBinaryBytes } from "./binary";

/** Two digits for each byte, of which the last 40 are kept: the length of a content hash. */
export function uint8ArrayToHexString(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0"))
    .join("")
    .slice(-40);
}

/** The key under which the platform stores and serves a binary: its SHA-1. */
export async function computeHash(data: BinaryData): Promise<string> {
  const bytes = await toBinaryBytes(data, "computeHash");
  return uint8ArrayToHexString(new Uint8Array(await crypto.subtle.digest("SHA-1", bytes)));
}

export async function computeSHA256Base64(data: BinaryData): Promise<string> {
  const bytes = await toBinaryBytes(data, "computeSHA256Base64");
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", bytes));
  return btoa(String.fromCharCode(...digest));
}
