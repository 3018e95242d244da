import { createHash, createHmac, randomBytes, randomUUID } from "node:crypto";
import {
  createWriteStream,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { type Binary, findBinary } from "../sample/binaries";
import { STOCK_ENVIRONMENTS } from "../sample/stockEnvironments";

const UPLOAD_TYPE = "application/octet-stream";

export const isHash = (value: string): boolean => /^[0-9a-f]{40}$/.test(value);

export interface Digests {
  /** SHA-1, in hexadecimal. */
  readonly hash: string;
  /** SHA-256, in Base64. */
  readonly sha256Checksum: string;
}

const findSample = (name: string): Binary | undefined =>
  STOCK_ENVIRONMENTS.find(({ binary }) => binary.hash === name)?.binary ?? findBinary(name);

/** Files by the hash of their bytes: the samples, and all that was uploaded. A file appears whole or not at all. */
export class BinaryStore {
  private readonly folder: string;
  private readonly signingKey = randomBytes(32);

  constructor(dataFolder: string) {
    this.folder = join(dataFolder, "binaries");
    mkdirSync(this.folder, { recursive: true });
  }

  has(hash: string): boolean {
    return isHash(hash) && (findSample(hash) !== undefined || existsSync(join(this.folder, hash)));
  }

  /** Like `find`, without reading the file. */
  describe(name: string): { type: string; size: number } | undefined {
    const sample = findSample(name);
    if (sample !== undefined) return { type: sample.type, size: Buffer.byteLength(sample.bytes) };
    return this.has(name) ? { type: UPLOAD_TYPE, size: statSync(join(this.folder, name)).size } : undefined;
  }

  /** Samples are also found by name. */
  find(name: string): Binary | undefined {
    const sample = findSample(name);
    if (sample !== undefined || !this.has(name)) return sample;
    return { hash: name, type: UPLOAD_TYPE, bytes: readFileSync(join(this.folder, name)) };
  }

  /** Returns the hash. */
  add(bytes: Uint8Array | string): string {
    const hash = createHash("sha1").update(bytes).digest("hex");
    const partial = join(this.folder, randomUUID());
    writeFileSync(partial, bytes);
    renameSync(partial, join(this.folder, hash));
    return hash;
  }

  /** Stores a stream if it has both digests, and resolves with whether it had. */
  async receive(body: AsyncIterable<Uint8Array>, { hash, sha256Checksum }: Digests): Promise<boolean> {
    const [sha1, sha256] = [createHash("sha1"), createHash("sha256")];
    const partial = join(this.folder, randomUUID());
    async function* digested() {
      for await (const chunk of body) {
        sha1.update(chunk);
        sha256.update(chunk);
        yield chunk;
      }
    }
    try {
      await pipeline(digested, createWriteStream(partial));
      const isIntact = sha1.digest("hex") === hash && sha256.digest("base64") === sha256Checksum;
      if (isIntact) renameSync(partial, join(this.folder, hash));
      return isIntact;
    } finally {
      rmSync(partial, { force: true });
    }
  }

  /** The signature of an upload link. */
  sign(hash: string, expires: string): string {
    return createHmac("sha256", this.signingKey).update(`${hash} ${expires}`).digest("hex");
  }

  reset(): void {
    rmSync(this.folder, { recursive: true, force: true });
    mkdirSync(this.folder);
  }
}
