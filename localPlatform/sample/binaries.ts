import { createHash } from "node:crypto";
import { contentType } from "../../shared/contentType";

export interface Binary {
  readonly hash: string;
  readonly type: string;
  readonly bytes: Uint8Array;
}

const files = import.meta.glob<string>("./pictures/*", {
  query: "?inline",
  import: "default",
  eager: true,
});

function readDataUrl(url: string): Buffer {
  const comma = url.indexOf(",");
  const body = url.slice(comma + 1);
  return url.slice(0, comma).endsWith(";base64")
    ? Buffer.from(body, "base64")
    : Buffer.from(decodeURIComponent(body));
}

const byName = new Map<string, Binary>();
const byHash = new Map<string, Binary>();
for (const [path, url] of Object.entries(files)) {
  const name = path.slice(path.lastIndexOf("/") + 1);
  const bytes = readDataUrl(url);
  const hash = createHash("sha1").update(bytes).digest("hex");
  const binary = { hash, bytes, type: contentType(name) };
  byName.set(name, binary);
  byHash.set(hash, binary);
}

/** A file of the sample pictures, by its name or by the hash of its bytes. */
export const findBinary = (nameOrHash: string): Binary | undefined =>
  byName.get(nameOrHash) ?? byHash.get(nameOrHash);

/** Where the delivery host keeps the bytes of a hash. */
export function binaryPath(name: string): string {
  const binary = byName.get(name);
  if (binary === undefined) throw new Error(`There is no sample picture ${name}`);
  const { hash } = binary;
  return `/${hash.slice(0, 2)}/${hash.slice(2, 4)}/${hash.slice(4, 6)}/${hash}`;
}
