/*
 * Saves a texture as a node with at most one binary, and loads it again, leaving what differs
 * between kinds to the format table. Both directions look up the format first, and an unknown type
 * throws there. Drawn kinds finish early with no binary; the others pass their file through the
 * helpers. Each tracked texture adds its name, file size and dimensions to the statistics, for
 * files once the blob is ready.
 */
import { ErrorReportCategory, ErrorReportType } from "../../core/enums";
import { SerializationError } from "../../core/files/serializationError";
import { HDRImageTexture } from "../../textures/hdr/hdrImageTexture";
import type { QeltTexture, TextureType } from "../../textures/qeltTexture";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { toBlob } from "../data/storedBinary";
import type { NodeSource, ReportHooks, SerializedObject } from "../serializer";
import { isStoredResolution, TEXTURE_FORMATS, type TextureFormat, type TextureNode } from "./textureFormats";

/** Writes and reads textures of every kind, by the table of `textureFormats.ts`. */
export class TextureSerializer {
  /**
   * Both hooks are optional; without them a missing file is just logged to the console.
   */
  constructor(private readonly hooks: ReportHooks = {}) {}

  serialize(
    tracker: FileStatisticsTracker,
    texture: QeltTexture,
    serializeBinaryData = true,
    helper = new DataSerializerHelper(),
  ): SerializedObject<TextureNode> {
    const [type, name] = [texture.getType(), texture.getName()];
    const format = getFormat(type);
    // A spread of `undefined` or `false` adds no key, so the node has just the keys its kind uses.
    // Their order shows in the saved JSON.
    const node: TextureNode = {
      type,
      name,
      ...(format.writeSettings && { settings: format.writeSettings(texture) }),
      nodeDependencies: [],
      binaryDependencies: [],
      ...(format.has === "referenceDependencies" && { referenceDependencies: [] }),
      instanceId: texture.getInstanceId(),
      ...(format.has === "isNormalMap" && { isNormalMap: texture.isNormalMap() }),
    };
    // Returns the file it was given, so it can sit in the promise chain without changing the
    // result.
    const track = (file: Blob | null) => {
      const { width, height } = format.getSize(texture);
      tracker.textures.push({ name, filesize: file?.size ?? 0, width, height });
      return file;
    };
    if ("fromSettings" in format) {
      track(null);
      return { node, binaryDependencies: [] };
    }

    const binary =
      texture instanceof HDRImageTexture
        ? helper.serializeHdrImage(texture, serializeBinaryData)
        : helper.serializeTexture(texture, serializeBinaryData);
    node.binaryDependencies.push(binary.binaryDependencyFileName);
    // When the helper gives no promise, the place is filled with null, so names and blobs stay
    // matched by index, and nothing is tracked for this texture.
    return { node, binaryDependencies: [binary.binaryDependencyPromiseBlob?.then(track) ?? null] };
  }

  /** Returns null, and warns, when the file of the texture is missing. */
  deserialize(source: NodeSource<TextureNode>): QeltTexture | null {
    const { id, node, instanceId, dataDeserializerHelper: helper = new DataDeserializerHelper() } = source;
    const { name, isNormalMap } = node;
    const format = getFormat(node.type);
    // The settings are spread first, so a stray `id` or `name` among them cannot replace the
    // node's own. The copy also lets the resolution be changed without touching the node.
    const stored = { ...node.settings, id, name, instanceId, isNormalMap };
    if (!isStoredResolution(stored.resolution)) stored.resolution = undefined;
    // The texture is built inside a callback, so nothing is constructed until the helper calls it.
    if ("fromSettings" in format) return helper.deserializeTexture(id, () => format.fromSettings(stored));

    const data = source.binaryDependencies?.[0];
    if (data)
      return helper.deserializeTexture(id, () => format.fromFile(toBlob(data, format.mimeType), stored));
    this.reportMissingFile(id, name);
    return null;
  }

  private reportMissingFile(id: string, name: string): void {
    const text = `Missing binary data for texture "${name}" (${id}), skipping this texture.`;
    console.warn(text);
    this.hooks.warningNotification?.({ title: "Missing texture data", text });
    this.hooks.throwSentryError?.(
      ErrorReportType.MESSAGE,
      `Missing binary data for texture: ${name}`,
      { id, name },
      ErrorReportCategory.LOAD,
    );
  }
}

function getFormat(type: TextureType): TextureFormat {
  // The type comes from stored data, so its TypeScript type proves nothing at run time. Inherited
  // names such as "toString" must be refused as well, hence the check for own keys.
  if (!Object.hasOwn(TEXTURE_FORMATS, type)) throw new SerializationError(`Unknown texture type "${type}"`);
  return TEXTURE_FORMATS[type];
}
