import type { NodeInfoFields } from "../../api/records/nodeInfo";
import { ErrorReportType } from "../../core/enums";
import { NamedBlob } from "../../core/files/files";
import { getExtFromMimeType } from "../../core/files/fileTypes";
import { computeHash } from "../../core/files/hash";
import { SerializationError } from "../../core/files/serializationError";
import { getUuidV4String, isValidUuid4 } from "../../core/uuid";
import type { SceneLibrary } from "../../library/sceneLibrary";
import type { PendingBinary, SerializedObject } from "../../serialization/serializer";

type StoredNode = NodeInfoFields["data"];

/** The SHA-1 of no bytes. */
const EMPTY_HASH = "da39a3ee5e6b4b0d3255bfef95601890afd80709";

/** What a saver remembers of binaries from one save to the next. */
export class KnownHashes {
  /** The hash that was last written for each binary name. */
  readonly binaryIdToHashMap = new Map<string, string>();
  /** Hashes that the platform's storage is known to have. */
  readonly verifiedHashesThisSession = new Set<string>();

  /** The hash of a binary that needs no writing, because storage has it. A name that is not an id is a hash. */
  getVerified(name: string | null | undefined): string | undefined {
    const hash = name && isValidUuid4(name) ? this.binaryIdToHashMap.get(name) : name;
    return hash && this.verifiedHashesThisSession.has(hash) ? hash : undefined;
  }
}

/** Collects the binaries of one save, each named by the SHA-1 of its bytes. */
export class BinaryWriter {
  readonly binaries: NamedBlob[] = [];
  /** Thousands of objects may share one geometry, and so one blob. */
  private readonly hashes = new Map<Blob, string>();

  constructor(
    private readonly library: SceneLibrary,
    readonly known: KnownHashes,
  ) {}

  /** Adds a binary to the payload and resolves with its hash. `label` says whose it is, in messages. */
  async write(name: string, pending: PendingBinary | Blob | undefined, label: string): Promise<string> {
    const blob = await pending;
    if (!blob) throw new SerializationError(`Binary data is missing for ${label}! implementation error.`);
    let hash = this.hashes.get(blob);
    if (!hash) {
      hash = await computeHash(blob);
      this.hashes.set(blob, hash);
      this.add(blob, hash, `${label} ${hash}`);
    }
    this.known.binaryIdToHashMap.set(name, hash);
    return hash;
  }

  /** For a binary that hasn't changed. It is written all the same unless storage is known to have it. */
  async resolveHash(name: string, pending: PendingBinary | undefined, nodeName: string): Promise<string> {
    const verified = this.known.getVerified(name);
    if (verified === EMPTY_HASH) this.warn(`Binary hash is for 0 size binary: ${nodeName}`);
    if (verified) return verified;
    if (!pending)
      throw new SerializationError(`Hash was expected for object ${nodeName}! implementation error.`);
    return this.write(name, pending, nodeName);
  }

  /** Adds a node's binaries to the payload, and resolves with the node, which then lists their hashes. */
  async writeAll<Node extends StoredNode>(
    { node, binaryDependencies }: SerializedObject<Node>,
    label: string,
  ): Promise<Node> {
    const names = node.binaryDependencies;
    for (const [i, pending] of binaryDependencies.entries()) {
      if (pending) names[i] = await this.write(names[i], pending, `${label} ${i}`);
    }
    return node;
  }

  /** As `writeAll`, for binaries that haven't changed. */
  async resolveAll<Node extends StoredNode>(
    { node, binaryDependencies }: SerializedObject<Node>,
    nodeName: string,
  ): Promise<Node> {
    const names = node.binaryDependencies;
    for (const [i, name] of names.entries())
      names[i] = await this.resolveHash(name, binaryDependencies[i], nodeName);
    return node;
  }

  /** Resolves with the thumbnail's name, or null for a render that produced nothing. */
  async writeThumbnail(blob: Blob | null | undefined, label: string): Promise<string | null> {
    if (blob?.size) return this.write(getUuidV4String(), blob, label);
    const text = `Thumbnail render produced no image: ${label}`;
    console.error(text);
    this.library.throwSentryErrorCb(ErrorReportType.MESSAGE, text);
    return null;
  }

  writeScreenshot(blob: Blob): string {
    const name = `${getUuidV4String()}.render${getExtFromMimeType(blob.type)}`;
    this.add(blob, name, name);
    return name;
  }

  private add(blob: Blob, name: string, label: string): void {
    if (blob.size === 0) this.warn(`Binary has 0 size: ${label}`);
    this.binaries.push(new NamedBlob(blob, name));
  }

  private warn(text: string): void {
    this.library.sigImportWarning.emit({ title: "Saving", text });
    console.error(text);
    this.library.throwSentryErrorCb(ErrorReportType.MESSAGE, text);
  }
}
