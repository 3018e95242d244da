import { createHash } from "node:crypto";

/** The id of something in the sample data: always the same one for the same name. */
export function namedId(name: string): string {
  const hex = createHash("sha1").update(name).digest("hex");
  // Version and variant digits make it a valid UUID.
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-a${hex.slice(17, 20)}-${hex.slice(20, 32)}`;
}
