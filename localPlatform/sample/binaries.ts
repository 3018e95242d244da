/*
 * Loads the sample images and project archives, which the bundler inlines as data URLs, into two
 * maps when the module is first imported. Each file is found by its name and by the SHA-1 of its
 * bytes. The binaries packed inside an archive are entered by hash alone.
 */
import { createHash } from "node:crypto";
import { unzipSync } from "fflate";
import { contentType } from "../../shared/contentType";

export interface Binary {
  readonly hash: string;
  readonly type: string;
  readonly bytes: Uint8Array;
}

// `npm run samples` makes the archives and their card images from the folder `sampleProjects/`.
const files = import.meta.glob<string>(["./images/*", "./projects/*"], {
  query: "?url&inline",
  import: "default",
  eager: true,
});

function readDataUrl(url: string): Buffer {
  const comma = url.indexOf(",");
  const body = url.slice(comma + 1);
  // Data URLs carry either base64 or percent-encoded text, and the part before the comma tells
  // which.
  return url.slice(0, comma).endsWith(";base64")
    ? Buffer.from(body, "base64")
    : Buffer.from(decodeURIComponent(body));
}

const byName = new Map<string, Binary>();
const byHash = new Map<string, Binary>();

function store(name: string, bytes: Uint8Array): Binary {
  // The hash depends on the bytes alone, so equal content under two names shares one entry by
  // hash, with the type of the name stored last.
  const binary = { hash: createHash("sha1").update(bytes).digest("hex"), bytes, type: contentType(name) };
  byHash.set(binary.hash, binary);
  return binary;
}

for (const [path, url] of Object.entries(files)) {
  const name = path.slice(path.lastIndexOf("/") + 1);
  const bytes = readDataUrl(url);
  byName.set(name, store(name, bytes));
  if (!name.endsWith(".qelt3")) continue;
  // The filter keeps the archive's node files from being unpacked here.
  const entries = unzipSync(bytes, { filter: (entry) => entry.name.startsWith("binaries/") });
  for (const [entryName, content] of Object.entries(entries)) store(entryName, content);
}

/** A sample file by its name, or by its hash, which also finds the binaries inside the archives. */
export const findBinary = (nameOrHash: string): Binary | undefined =>
  byName.get(nameOrHash) ?? byHash.get(nameOrHash);

export function getBinary(nameOrHash: string): Binary {
  const binary = findBinary(nameOrHash);
  if (binary === undefined) throw new Error(`There is no sample file ${nameOrHash}`);
  return binary;
}
