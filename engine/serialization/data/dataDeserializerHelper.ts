/*
 * Resolves what a node refers to by index: one position gives the name in the node's
 * `binaryDependencies` and the bytes in the binaries loaded beside it. That name is the usual key
 * into the caches of the load and the maps of the scene, though the order in which these are asked
 * differs by kind of asset. Texture slots of the newer layout index the node dependencies instead,
 * which must be deserialized by then. While nodes are read, flags collect whether a record had
 * another version than the current one, so their getters are to be asked after the reading.
 */
import type { BinaryData } from "../../core/files/binary";
import type { Matrix4 } from "../../core/math";
import { notifications } from "../../core/messages/notifications";
import { getOrAdd } from "../../core/values/getOrAdd";
import { DataSet, parseStoredTable } from "../../expressions/dataSet";
import { bufferGeometryToStructured } from "../../geometry/conversions";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { isOneOf } from "../../interactions/model/interactionTypes";
import { HDRImage } from "../../materials/environment/hdrImage";
import { SVGShapes } from "../../objects/svg/svgShapes";
import { isTextureLike } from "../../textures/isTextureLike";
import type { QeltTexture } from "../../textures/qeltTexture";
import { TextureConfig, WrapMode } from "../../textures/settings/textureConfig";
import { TextureMapSettings } from "../../textures/settings/textureMapSettings";
import { Sound } from "../../textures/sound";
import { ImageTexture } from "../../textures/still/imageTexture";
import { SVGTexture } from "../../textures/svg/svgTexture";
import { QeltFont } from "../../ui/model/qeltFont";
import type { UserInterface } from "../../ui/model/userInterface";
import { deserialize } from "../geometry/geometryFormat";
import type { GeometryStreams } from "../geometry/geometryStreams";
import { deserializePlacement, type PrimitiveRecord } from "../geometry/primitiveRecord";
import type { Binaries, Dependencies, NodeRecord } from "../nodeRecord";
import { readFields } from "../records/fieldTable";
import {
  currentBufferGeometryVersion,
  currentEnvironmentVersion,
  currentMaterialVersion,
} from "../records/formatVersions";
import type { LibraryObjectNode } from "../records/libraryObjectNode";
import { deserializeMaterialList, type MaterialList } from "../records/materialListRecord";
import {
  FILTER_FIELDS,
  MAPPING_KEYS,
  SLOT_MAPPING_FIELDS,
  type TextureMappingRecord,
  type TextureSlotRecord,
} from "../records/textureSlotRecord";
import { deserializeExpression } from "../records/valueEncodings";
import type { ReportHooks } from "../serializer";
import { toBlob, toRawBytes } from "./storedBinary";

/** The kinds of assets, as load messages name them. */
export const LibraryType = {
  IMAGE: "IMAGE",
  HDR: "ENVIRONMENT",
  SVG: "SVG",
  FONT: "FONT",
  SOUND: "SOUND",
  TEXTURE: "TEXTURE",
  GEOMETRY: "GEOMETRY",
  GEOMETRY_UV1: "GEOMETRY UV1",
  DATASET: "DATASET",
} as const;
/**
 * The union of the values, such as "ENVIRONMENT", and not of the keys, such as `HDR`.
 */
export type LibraryType = (typeof LibraryType)[keyof typeof LibraryType];

/**
 * The same stored triangles can be read into either form. Callers choose with `resultStructured`,
 * but an object that the scene already holds keeps its own class.
 */
type MeshGeometry = QeltBufferGeometry | StructuredGeometry;
/** A node's `binaryDependencies`. */
type BinaryNames = readonly string[];
/**
 * Null and undefined are allowed, so that callers can pass an optional record without checking it
 * first.
 */
type Versioned = { readonly version?: number } | null | undefined;
type MeshNode = Pick<LibraryObjectNode, "name" | "primitives" | "binaryDependencies">;

/** What the scene holds already, by id, and where the load's new assets go. */
export interface DataDeserializerOptions {
  /**
   * Indexed by database id in the constructor. These objects are refilled by the load and not
   * replaced.
   */
  readonly existingGeometries?: Iterable<MeshGeometry>;
  /**
   * Asked before a binary is read, by binary name or, for older nodes, by URL.
   */
  readonly existingFonts?: ReadonlyMap<string, QeltFont>;
  /**
   * By file name without its extensions, as `deserializeSound` cuts it.
   */
  readonly existingSounds?: ReadonlyMap<string, Sound>;
  readonly existingTextures?: ReadonlyMap<string, QeltTexture>;
  /**
   * Asked only when the binary has not come with the load.
   */
  readonly existingSVGShapes?: ReadonlyMap<string, SVGShapes>;
  /**
   * By binary name, and like the shapes asked only when the binary has not come.
   */
  readonly existingGeometryUV1?: ReadonlyMap<string, Float32Array>;
  /** Receives the data sets that are read, by binary name. */
  readonly existingDataSets?: Map<string, DataSet>;
  /** Receives the textures that are read, by node id or binary name. */
  readonly deserializedTexturesCache?: Map<string, QeltTexture>;
  /** Shared by all geometries of the load. Without it, each stream counts as a file of its own. */
  readonly geometryStreams?: GeometryStreams;
  /** Turns the link of an old widget into an interaction. */
  readonly createdInteractionCb?: (ui: UserInterface, href: string, appendParams: boolean) => void;
}

/** The identity of an asset that is a node of its own. */
interface AssetIdentity {
  readonly id: string;
  readonly name?: string;
  /**
   * Null and undefined differ for data sets: null is passed on to the data set, undefined leaves
   * it untouched.
   */
  readonly instanceId?: string | null;
}

/**
 * Turns the binaries of nodes into assets. It lives for one load, in which each binary becomes one asset however many
 * nodes name it. A missing binary is logged and gives null.
 */
export class DataDeserializerHelper {
  /**
   * By database id, for finding the object that a binary belongs to.
   */
  private readonly existingGeometries = new Map<string, MeshGeometry>();
  /**
   * Can be the caller's own map, which then fills up during the load.
   */
  private readonly deserializedTexturesCache: Map<string, QeltTexture>;
  /**
   * What this load is done with, including geometries whose reading failed. An id in here is not
   * read again.
   */
  private readonly deserializedGeometriesCache = new Map<string, MeshGeometry>();
  /**
   * Keyed by binary name or, for older nodes, by URL.
   */
  private readonly deserializedFontsCache = new Map<string, QeltFont>();
  private readonly deserializedSoundsCache = new Map<string, Sound>();
  private readonly deserializedSVGShapesDataCache = new Map<string, SVGShapes>();
  private readonly deserializedHDRDataCache = new Map<string, HDRImage>();
  /**
   * Holds the objects themselves, so a copy of a customizer is not found.
   */
  private readonly listOfOldCustomizersRelativeToInteractions = new Set<unknown>();
  /**
   * Each flag starts as false and, once true, stays true for the life of the helper.
   */
  private readonly changedVersions = { geometry: false, material: false, environment: false };

  constructor(private readonly options: DataDeserializerOptions = {}) {
    for (const geometry of options.existingGeometries ?? []) {
      const id = geometry.getDatabaseId();
      // Several geometries can share one id. The first one wins, so the order of the iterable
      // decides which object is refilled.
      if (!this.existingGeometries.has(id)) this.existingGeometries.set(id, geometry);
    }
    this.deserializedTexturesCache = options.deserializedTexturesCache ?? new Map();
  }

  // Geometries

  /** Returns the geometry and placement of the node's first primitive. A geometry of the scene is refilled. */
  deserializeGeometry(
    node: MeshNode,
    binaries: Binaries = [],
    hooks: ReportHooks = {},
    resultStructured = false,
  ): { geometry: MeshGeometry | null; matrix: Matrix4 } {
    const primitive = getPrimitive(node);
    // Without a primitive or a geometry record the index is -1. Reading an array there gives
    // undefined, so id and data are both undefined and nothing is read below.
    const index = primitive?.geometry?.binNodeDependencyIdx ?? -1;
    const [id, data] = [node.binaryDependencies[index], binaries[index]];
    // The load's own result comes before the scene's object, as it has been filled already.
    let geometry = this.deserializedGeometriesCache.get(id) ?? this.existingGeometries.get(id) ?? null;

    // Without data, a geometry found in the scene is returned unchanged. With data, it is
    // overwritten the first time its id comes up in this load.
    if (primitive && id && data && !this.deserializedGeometriesCache.has(id)) {
      // The mismatch is only logged. The class of the object that was found decides the branch
      // below, so the result can differ from what `resultStructured` asks for.
      if (geometry && geometry instanceof StructuredGeometry !== resultStructured) {
        console.error("Deserializing to a wrong type of geometry");
      }
      // Fills the given buffer in place. The data must be raw bytes, since `toRawBytes` throws for
      // a Blob.
      const read = (buffer: QeltBufferGeometry) => {
        deserialize(
          buffer,
          primitive.geometry,
          toRawBytes(data),
          hooks.throwSentryError,
          this.options.geometryStreams,
        );
        return buffer;
      };
      // Polygons are stored as triangles, so they are read into a temporary buffer and converted.
      // Copying the result into the scene's object, in place of returning a new one, keeps valid
      // what already points to that object.
      if (geometry instanceof StructuredGeometry || (!geometry && resultStructured)) {
        const polygons = bufferGeometryToStructured(read(new QeltBufferGeometry()), id);
        geometry?.copy(polygons);
        geometry ??= polygons;
      } else {
        geometry ??= new QeltBufferGeometry(id);
        // One unreadable geometry must not end the load. The error becomes a warning that names
        // the node, and the buffer is kept in whatever state the reading left it.
        try {
          read(geometry);
        } catch (error) {
          const text = `Geometry for object "${node.name}" failed to load. <br />${error}`;
          hooks.warningNotification?.({ title: notifications.IMPORT.WARNING.title(), text });
        }
      }
      // This also runs after a failure, so ten nodes that share a broken geometry cause one
      // warning and get the same object.
      this.deserializedGeometriesCache.set(id, geometry);
    }
    if (!geometry) console.error(`${LibraryType.GEOMETRY} LOADER: missing binary dependency for:`, node.name);
    this.updateGeometryChangedVersion(node);
    // The placement belongs to the primitive and not to the binary, so it is returned even when
    // the geometry is null.
    return { geometry, matrix: deserializePlacement(primitive) };
  }

  /**
   * Leaves out the placement. Callers that need the matrix have to use `deserializeGeometry`,
   * which costs no second read because the geometry is cached.
   */
  deserializeGeometryAndMaterial(
    node: MeshNode,
    binaries: Binaries = [],
    nodeDependencies: Dependencies = [],
    hooks: ReportHooks = {},
    resultStructured = false,
  ): MaterialList & { g: MeshGeometry | null } {
    const { geometry } = this.deserializeGeometry(node, binaries, hooks, resultStructured);
    return { ...deserializeMaterialList(getPrimitive(node) ?? {}, nodeDependencies), g: geometry };
  }

  deserializeGeometryUV1Data(names: BinaryNames, binaries: Binaries, index: number): Float32Array | null {
    // Written as a negation so that undefined and NaN, for which each comparison is false, are
    // turned away together with -1.
    if (!(index >= 0)) return null;
    const [name, data] = [names[index], binaries[index]];
    if (!name || !data) {
      return (
        this.options.existingGeometryUV1?.get(name) ?? this.missingBinary(LibraryType.GEOMETRY_UV1, index)
      );
    }
    // A copy: the bytes need not start on a multiple of four, and other nodes may name them too.
    const { buffer } = new Uint8Array(toRawBytes(data));
    // Bytes after the last full float are dropped: 10 bytes give 2 floats. The view starts at 0
    // because the copy has a buffer of its own.
    return new Float32Array(buffer, 0, Math.floor(buffer.byteLength / 4));
  }

  // Textures

  /** `parent` is the node that holds the slot; the binaries and dependencies are its own. */
  deserializeTextureConfig(
    record: TextureSlotRecord | null | undefined,
    parent: Pick<NodeRecord, "binaryDependencies">,
    binaries: Binaries = [],
    nodeDependencies: Dependencies = [],
  ): TextureConfig | null {
    // A slot without a record gives null, while a record without a usable texture gives a config
    // whose texture is left as constructed.
    if (!record) return null;
    const { version, imageDependencyIdx: index = -1, wrapping, mapping, postprocessing } = record;
    const config = new TextureConfig();
    // An unknown wrapping is ignored, which leaves the default of the new config.
    if (isOneOf(WrapMode, wrapping)) config.wrapping = wrapping;
    if (mapping) readFields(SLOT_MAPPING_FIELDS, mapping, config.mapping);
    if (postprocessing) readFields(FILTER_FIELDS, postprocessing, config.filters);

    // The version decides which list the index points into: the parent's binaries below 2, the
    // node dependencies from 2 on. A record without a version counts as 2, so index 3 then means
    // the fourth node dependency.
    if ((version ?? 2) < 2) {
      config.texture = this.deserializeImageTexture(
        record.imageName,
        parent.binaryDependencies,
        binaries,
        index,
      );
    } else if (index !== -1) {
      // The cast is only for the log message. Whether the dependency can serve as a texture is
      // checked on the next line, and any other object is skipped with a warning.
      const dependency = nodeDependencies[index] as { getName?(): string } | null | undefined;
      if (isTextureLike(dependency)) config.texture = dependency;
      else
        console.warn(
          "deserializeTextureConfig: dependency is not texture-like, skipping",
          dependency?.getName?.(),
        );
    }
    return config;
  }

  /** Unlike in a slot, numbers are taken as held values. */
  deserializeTextureMapping(record: TextureMappingRecord): TextureMapSettings {
    const mapping = new TextureMapSettings();
    for (const key of MAPPING_KEYS) {
      // Compared with null and not by truthiness, so that a stored 0 is applied. Missing keys keep
      // the default of the new settings.
      const stored = record[key] ?? null;
      if (stored !== null) deserializeExpression(mapping[`${key}Exp`], stored);
    }
    if (record.objectFit) mapping.objectFit = record.objectFit;
    return mapping;
  }

  /** Returns the texture of that id, which is only created when neither this load nor the scene has it. */
  deserializeTexture(key: string, create: () => QeltTexture): QeltTexture {
    // The cache is asked first. A texture taken from the scene is added to it as well, so the
    // caller's map lists it among those of the load.
    return getOrAdd(
      this.deserializedTexturesCache,
      key,
      () => this.options.existingTextures?.get(key) ?? create(),
    );
  }

  /** For older nodes, which have their images among their own binaries. */
  deserializeImageTexture(
    name: string | undefined,
    names: BinaryNames,
    binaries: Binaries,
    index = -1,
  ): QeltTexture | null {
    // An index of -1 means that there is no image, so null is returned without the warning for a
    // missing binary.
    if (!(index >= 0)) return null;
    const texture = this.getOwnTexture(
      names[index],
      binaries[index],
      (data) => new ImageTexture(toBlob(data), name),
    );
    return texture ?? this.missingBinary(LibraryType.TEXTURE, index);
  }

  deserializeSVGTexture(name: string, names: BinaryNames, binaries: Binaries, index = 0): SVGTexture | null {
    const create = (data: BinaryData) => new SVGTexture(toBlob(data, "image/svg+xml"), name);
    const texture = this.getOwnTexture(names[index], binaries[index], create);
    // The cache is shared by textures of several classes, so the class is checked before the
    // result is handed out.
    return texture instanceof SVGTexture ? texture : this.missingBinary(LibraryType.SVG, index);
  }

  private getOwnTexture(
    key: string | undefined,
    data: Binaries[number],
    create: (data: BinaryData) => QeltTexture,
  ): QeltTexture | undefined {
    if (!key) return undefined;
    // Here the scene comes before the cache, and both before the data. A known texture is
    // therefore found even if its binary has not come, and `create` is not called for it.
    const known = this.options.existingTextures?.get(key) ?? this.deserializedTexturesCache.get(key);
    return known ?? (data ? this.deserializeTexture(key, () => create(data)) : undefined);
  }

  deserializeSVGShapes(name: string, names: BinaryNames, binaries: Binaries, index = 0): SVGShapes | null {
    const [id, data] = [names[index], binaries[index]];
    const cache = this.deserializedSVGShapesDataCache;
    // When the bytes are there, new shapes are made even if the scene has some with this id. The
    // scene's shapes serve only as a fallback below.
    if (id && data) return getOrAdd(cache, id, () => new SVGShapes(toBlob(data, "image/svg+xml"), name, id));
    return (
      cache.get(id) ?? this.options.existingSVGShapes?.get(id) ?? this.missingBinary(LibraryType.SVG, index)
    );
  }

  deserializeHDRImage(name: string, names: BinaryNames, binaries: Binaries, index = 0): HDRImage | null {
    if (index < 0) return null;
    const [id, data] = [names[index], binaries[index]];
    const cache = this.deserializedHDRDataCache;
    // Without bytes, only an image that this load has already made can help, as the options hold
    // no HDR images of the scene.
    if (!id || !data) return cache.get(id) ?? this.missingBinary(LibraryType.HDR, index);
    return getOrAdd(cache, id, () => new HDRImage(data, name, id));
  }

  // Fonts, sounds and data sets

  deserializeFont(
    fontFamily: string | undefined,
    fontWeight: string | undefined,
    index: number,
    names: BinaryNames,
    binaries: Binaries,
  ): QeltFont | null {
    if (!(index >= 0)) return null;
    const [id, data] = [names[index], binaries[index]];
    // Unlike shapes, a font of the scene is preferred to the bytes that came with the load.
    const known = this.deserializedFontsCache.get(id) ?? this.options.existingFonts?.get(id);
    if (known || !id || !data) return known ?? this.missingBinary(LibraryType.FONT, index);
    // The empty type is passed on purpose: `toBlob` would take the bytes for an image and detect a
    // type if it were left out.
    const create = () =>
      new QeltFont(toBlob(data, ""), String(fontFamily ?? ""), String(fontWeight ?? ""), id);
    return getOrAdd(this.deserializedFontsCache, id, create);
  }

  /** For older nodes, which name their font by its URL. */
  deserializeFontOld(fontFamily: string, fontWeight: string, url: string): QeltFont {
    // Shares the cache with `deserializeFont`, so nodes with the same URL get one font. The family
    // and weight of the first node count.
    const create = () =>
      this.options.existingFonts?.get(url) ?? new QeltFont(url, String(fontFamily), fontWeight);
    return getOrAdd(this.deserializedFontsCache, url, create);
  }

  deserializeSound(identity: AssetIdentity, names: BinaryNames, binaries: Binaries, index = 0): Sound | null {
    if (index < 0) return null;
    const [fileName, data] = [names[index], binaries[index]];
    if (!fileName || !data) return this.missingBinary(LibraryType.SOUND, index);
    // Cuts at the first dot: "beep.mp3" and "beep.wav" both give the key "beep", and thus one
    // sound.
    const [key] = fileName.split(".");
    const { id, name, instanceId } = identity;
    // Runs once per key, so nodes that share a file also share the sound with the id and name of
    // the first.
    const create = () =>
      this.options.existingSounds?.get(key) ?? new Sound(name, toBlob(data, ""), id, instanceId);
    return getOrAdd(this.deserializedSoundsCache, key, create);
  }

  /** Every node gets a data set of its own, also when another has the same table. */
  deserializeDataSet(
    { id, name, link, instanceId }: AssetIdentity & { readonly link?: string },
    names: BinaryNames,
    binaries: Binaries,
    index: number,
  ): DataSet | null {
    // There is no check for a negative index. It finds no file name, and so it is logged as
    // missing and gives null.
    const [fileName, data] = [names[index], binaries[index]];
    if (!fileName || !data) return this.missingBinary(LibraryType.DATASET, index);
    const { columns, rowCount } = parseStoredTable(new TextDecoder().decode(toRawBytes(data)));
    const dataSet = new DataSet(columns, rowCount, name, link, id);
    if (instanceId !== undefined) dataSet.setInstanceId(instanceId);
    // Keyed by file name, so of several data sets with the same table the map keeps the last one.
    this.options.existingDataSets?.set(fileName, dataSet);
    return dataSet;
  }

  /**
   * Returns null so that readers can end a chain of lookups with it and log only when the others
   * found nothing.
   */
  missingBinary(type: LibraryType, index?: number): null {
    console.warn(`${type} LOADER: Binary${index === undefined ? "" : ` with index ${index}`} is missing.`);
    return null;
  }

  // What old widgets hand over to the readers of interactions

  createInteractionFromUISettings(ui: UserInterface, href: string, appendParams = false): void {
    // Without a callback in the options the link is dropped silently.
    this.options.createdInteractionCb?.(ui, href, appendParams);
  }

  addCustomizerToListOfRelativeToInteractions(customizer: UserInterface): void {
    this.listOfOldCustomizersRelativeToInteractions.add(customizer);
  }

  hasCustomizerRelativeToInteractions(object: unknown): boolean {
    return this.listOfOldCustomizersRelativeToInteractions.has(object);
  }

  // Older layouts, which the next save has to write anew

  getGeometryChangedVersion(): boolean {
    return this.changedVersions.geometry;
  }

  /**
   * A node without a geometry record leaves the flag alone. Any version other than the current one
   * sets it, a higher or absent one too.
   */
  updateGeometryChangedVersion(node: MeshNode): void {
    const record = getPrimitive(node)?.geometry;
    if (record) this.changedVersions.geometry ||= record.version !== currentBufferGeometryVersion;
  }

  getMaterialChangedVersion(): boolean {
    return this.changedVersions.material;
  }

  /**
   * Unlike for geometries, a missing record also sets the flag, since its undefined version
   * differs from the current one.
   */
  updateMaterialChangedVersion(record: Versioned): void {
    this.changedVersions.material ||= record?.version !== currentMaterialVersion;
  }

  getEnvironmentChangedVersion(): boolean {
    return this.changedVersions.environment;
  }

  updateEnvironmentChangedVersion(record: Versioned): void {
    this.changedVersions.environment ||= record?.version !== currentEnvironmentVersion;
  }
}

/**
 * Further primitives of a node are ignored. The cast checks nothing, and the result is undefined
 * when the list is absent or empty.
 */
export function getPrimitive(node: Pick<MeshNode, "primitives">): PrimitiveRecord | undefined {
  return node.primitives?.[0] as PrimitiveRecord | undefined;
}
