/*
 * Turns prepared export data into one text document plus its texture files. A depth-first walk
 * over the object trees fills two collections, a map of objects by id and a list of connections
 * between ids. The document is laid out only after the walk, because its definitions count all
 * objects and its connections name both ends. The functions below the class build objects from
 * their arguments alone, while the class hands out ids and links them. Ids and collections are not
 * reset, so an instance is good for a single export.
 */
import { NamedBlob } from "../../core/files/files";
import { getOrAdd } from "../../core/values/getOrAdd";
import { UV_TYPE } from "../../geometry/geometry";
import { ExportCameraData } from "../../scene/cameras/exportCameraData";
import { ExportLightData } from "../../scene/lights/exportLightData";
import { type ExportMesh, ExportObjectData } from "../../scene/plugin/exportObjectData";
import { type ExportData, type Exporter, PLAIN_TEXT, toTextureFile } from "../model/exportData";
import {
  type ExportMaterialDataPBR,
  type ExportSlot,
  type ExportTextureConfig,
  getOffsetFromBottom,
} from "../model/exportMaterialData";
import { TextFile } from "../model/textFile";
import {
  block,
  createCommentLine,
  DIVIDER,
  type FbxAsciiNode,
  fields,
  Properties70Type,
  properties70,
  quote,
  stringifyFbxTree,
  valueArray,
} from "./fbxAsciiNode";
import {
  AXIS_SETTINGS,
  type FbxConnection,
  FIRST_ID,
  findBareBones,
  getFBXVertexData,
  getHeaderFields,
  getLayerElementFields,
  getPbrMaterials,
  getTransform,
  getUnitScaleFactor,
  MATERIAL_ELEMENT_FIELDS,
  ROOT_ID,
} from "./fbxScene";

const { INT, FLOAT, ENUM, STRING, BOOLEAN, VECTOR_A, COLOR_A, NUMBER_A } = Properties70Type;

/**
 * Goes into the header as a number; the first line of the document spells the version out
 * separately, so the two have to change together.
 */
const FBX_VERSION = 7300;
const OBJECT_TYPES = ["Model", "Geometry", "Material", "Texture", "Video"] as const;

/**
 * Pairs a material slot with the material property that its texture is connected to. A slot that
 * isn't listed gets no Texture object.
 */
const TEXTURE_PROPERTIES: readonly (readonly [ExportSlot, string])[] = [
  ["baseColorConfig", "DiffuseColor"],
  ["opacityConfig", "TransparentColor"],
  ["normalConfig", "NormalMap"],
  ["emissiveConfig", "EmissiveColor"],
  ["roughnessConfig", "RoughnessMap"],
  ["metallicConfig", "MetallicMap"],
  ["occlusionConfig", "AOMap"],
];

/**
 * The id isn't kept here but is the key in `objects`; `name` goes without the type prefix that
 * getFullName adds.
 */
interface FbxAsciiObject {
  readonly objectType: (typeof OBJECT_TYPES)[number];
  readonly name: string;
  readonly subclass: string;
  readonly children: readonly FbxAsciiNode[];
}

const lerp = (from: number, to: number, fraction: number) => (1 - fraction) * from + fraction * to;
/**
 * Used by both createGeometry and createTexture, since a texture refers to its UV set by this
 * name.
 */
const getChannelName = (channel: number) => `UVChannel_${channel}`;

/** Writes FBX 7.3 as text, with its images beside it. Cameras, lights, skins and animations are left out. */
export class ExporterFbxASCII implements Exporter {
  private currentId = FIRST_ID;
  private readonly objects = new Map<number, FbxAsciiObject>();
  /**
   * `to` is the child and `from` its parent or user: a geometry is `to`, the model that shows it
   * `from`.
   */
  private readonly connections: FbxConnection[] = [];
  /** The ids of the geometries, materials and videos, which are written once. */
  private readonly sharedIds = new Map<object, number>();
  private bareBones = new Set<ExportObjectData>();
  private materialData = new Map<string, ExportMaterialDataPBR>();
  /**
   * By texture id. The same instances are the keys for videos in `sharedIds` and the files
   * returned, so each is made just once.
   */
  private textureData = new Map<string, NamedBlob>();

  export(data: ExportData): NamedBlob[] {
    const { header, objects, textures } = data;
    // The walk reads these three lookups, so they are filled first; an image missing from
    // `textureData` is skipped without an error.
    this.bareBones = findBareBones(objects);
    this.materialData = getPbrMaterials(data);
    this.textureData = new Map(Array.from(textures, ([id, texture]) => [id, toTextureFile(texture)]));
    for (const root of ExportObjectData.getRootObjectData(objects)) this.addTree(root, ROOT_ID, objects);

    const section = (title: string, node: FbxAsciiNode) => [
      "",
      createCommentLine(title),
      ...DIVIDER,
      "",
      node,
    ];
    const settings = properties70([
      ...AXIS_SETTINGS.map(([name, value]) => [name, INT, value] as const),
      ["UnitScaleFactor", FLOAT, getUnitScaleFactor(header)],
      ["OriginalUnitScaleFactor", FLOAT, 1],
    ]);
    // Takes the id after the last one handed out, so it can't clash with an object. The document
    // isn't in `objects` and so isn't counted in the definitions.
    const document = block("Document", fields({ RootNode: ROOT_ID }), `${this.currentId}, "", "Scene"`);
    const file = new TextFile();
    stringifyFbxTree(file, [
      createCommentLine("FBX 7.3.0 project file"),
      ...DIVIDER,
      block("FBXHeaderExtension", fields(getHeaderFields(header, { FBXVersion: FBX_VERSION }))),
      block("GlobalSettings", [...fields({ Version: 1000 }), settings]),
      ...section("Documents Description", block("Documents", [...fields({ Count: 1 }), document])),
      ...section("Object definitions", this.createDefinitions()),
      ...section("Object properties", this.createObjects()),
      ...section("Object connections", this.createConnections()),
    ]);
    // The document leads, as ExportController.export promises. All images follow, including those
    // that no material refers to.
    return [new NamedBlob(file.toBlob(PLAIN_TEXT), `${header.baseName}.fbx`), ...this.textureData.values()];
  }

  /** The id is taken before those of the objects that `create` adds. */
  private addObject(create: (id: number) => FbxAsciiObject): number {
    const id = this.currentId++;
    // `create` may add objects itself, so this entry can land in the map after entries with higher
    // ids.
    this.objects.set(id, create(id));
    return id;
  }

  /**
   * Sharing goes by object identity, not by equal content. `create` runs for the first user only,
   * so a geometry used by two meshes is named after the first, but each call adds its own
   * connection.
   */
  private connectShared(source: object, from: number, create: (id: number) => FbxAsciiObject): void {
    const to = getOrAdd(this.sharedIds, source, () => this.addObject(create));
    this.connections.push({ to, from });
  }

  private addTree(record: ExportObjectData, parentId: number, records: ExportData["objects"]): void {
    // Children are reached only through the loop below, so a record that stops here leaves out its
    // whole subtree.
    if (this.bareBones.has(record) || record instanceof ExportCameraData || record instanceof ExportLightData)
      return;
    const id = this.addObject(() => createModel(record));
    if (record.hasGeometry()) {
      this.connectShared(record.geometry, id, () => createGeometry(record));
      // A mesh whose material id has no entry is written without a material connection.
      const material = this.materialData.get(record.getMaterialId());
      if (material)
        this.connectShared(material, id, (materialId) => this.createMaterial(material, materialId));
    }
    for (const child of record.children) this.addTree(records[child], id, records);
    this.connections.push({ to: id, from: parentId });
  }

  /**
   * Each slot with an image gets its own Texture, since offset, scale and UV set belong to the
   * slot, while slots with the same image share one Video. Two such slots on material 10 give
   * textures 11 and 13 and, if the image is new, video 12.
   */
  private createMaterial(material: ExportMaterialDataPBR, id: number): FbxAsciiObject {
    for (const [slotName, mappingProperty] of TEXTURE_PROPERTIES) {
      const slot = material[slotName];
      const file = slot && this.textureData.get(slot.textureId);
      if (!file) continue;
      const texture = this.addObject(() => createTexture(file.name, slot));
      this.connectShared(file, texture, () => createVideo(file.name));
      this.connections.push({ to: texture, from: id, mappingProperty });
    }
    const { name, color, opacity, metallicFactor: metalness, roughnessFactor: roughness } = material;
    // Metalness and roughness become phong terms, and the raw factors are written too. Metalness
    // 0.5 gives a DiffuseFactor of 0.48 and a SpecularFactor of 0.52, which add up to 1, and turns
    // a colour channel of 0.2 into 0.6 in SpecularColor. Roughness 0.5 gives a ShininessExponent
    // of 255 * 0.75 = 191.25.
    const properties = properties70([
      ["EmissiveColor", COLOR_A, material.emissiveColor],
      ["EmissiveFactor", NUMBER_A, material.emissiveMultiplier],
      ["DiffuseColor", COLOR_A, color],
      ["DiffuseFactor", NUMBER_A, lerp(0.96, 0, metalness)],
      ["Opacity", NUMBER_A, opacity],
      ["TransparentColor", COLOR_A, [1, 1, 1]],
      ["TransparencyFactor", NUMBER_A, 1 - opacity],
      ["SpecularColor", COLOR_A, color.map((value) => lerp(1, value, metalness))],
      ["SpecularFactor", NUMBER_A, lerp(0.04, 1, metalness)],
      ["ShininessExponent", NUMBER_A, lerp(255, 0, roughness * roughness)],
      ["NormalFactor", NUMBER_A, material.normalFactor],
      ["RoughnessFactor", NUMBER_A, roughness],
      ["MetallicFactor", NUMBER_A, metalness],
    ]);
    const children = [...fields({ Version: 102, ShadingModel: "phong", MultiLayer: 0 }), properties];
    return { objectType: "Material", name, subclass: "", children };
  }

  /**
   * The total includes GlobalSettings, which isn't in `objects`: a single mesh with a material and
   * no images makes 3 objects and a Count of 4. Types without objects are still listed, with 0.
   */
  private createDefinitions(): FbxAsciiNode {
    const objects = [...this.objects.values()];
    const define = (type: string, Count: number) => block("ObjectType", fields({ Count }), quote(type));
    return block("Definitions", [
      ...fields({ Version: 100, Count: objects.length + 1 }),
      define("GlobalSettings", 1),
      ...OBJECT_TYPES.map((type) =>
        define(type, objects.filter(({ objectType }) => objectType === type).length),
      ),
    ]);
  }

  /**
   * ROOT_ID serves as a parent without being added to `objects`, so it gets the fallback
   * `Model::RootNode`.
   */
  private getFullName(id: number): string {
    const { objectType, name } = this.objects.get(id) ?? { objectType: "Model", name: "RootNode" };
    return `${objectType}::${name}`;
  }

  /**
   * Sorting restores id order after nested additions: material 10 with texture 11 and video 12
   * enters the map as 11, 12, 10.
   */
  private createObjects(): FbxAsciiNode {
    const nodes = [...this.objects]
      .sort(([a], [b]) => a - b)
      .map(([id, { objectType, subclass, children }]) =>
        block(objectType, children, `${id}, ${quote(this.getFullName(id))}, ${quote(subclass)}`),
      );
    return block("Objects", nodes);
  }

  /**
   * The child's id comes before the parent's. "OP" links an object to a named property of the
   * parent, "OO" links two objects.
   */
  private createConnections(): FbxAsciiNode {
    const lines = this.connections.flatMap(({ to, from, mappingProperty }) => [
      "",
      createCommentLine(`${this.getFullName(to)}, ${this.getFullName(from)}`),
      mappingProperty ? `C: "OP",${to},${from}, ${quote(mappingProperty)}` : `C: "OO",${to},${from}`,
    ]);
    return block("Connections", lines);
  }
}

function createModel(record: ExportObjectData): FbxAsciiObject {
  const { translation, rotation, scaling } = getTransform(record);
  const properties = properties70([
    ["InheritType", ENUM, 1],
    ["DefaultAttributeIndex", INT, 0],
    ["Lcl Translation", Properties70Type.LCL_TRANSLATION_A, translation],
    ["Lcl Rotation", Properties70Type.LCL_ROTATION_A, rotation],
    ["Lcl Scaling", Properties70Type.LCL_SCALE_A, scaling],
  ]);
  // A record without geometry stays as a "Null" node, so its transform still applies to its
  // children.
  const subclass = record.hasGeometry() ? "Mesh" : "Null";
  return {
    objectType: "Model",
    name: record.name,
    subclass,
    children: [...fields({ Version: 232 }), properties],
  };
}

function createGeometry(mesh: ExportMesh): FbxAsciiObject {
  const { vertices, polygonVertexIndex, normals, uvSets } = getFBXVertexData(mesh);
  const refer = (Type: string, TypedIndex: number) => fields({ LayerElement: { Type, TypedIndex } });
  // The first UV set joins the normals and the material in layer 0, and each further set gets a
  // layer of its own. Two sets give layers 0 and 1; with none, the `[]` default leaves layer 0
  // without UVs.
  const [firstUVs = [], ...otherUVs] = uvSets.map((_, index) => refer("LayerElementUV", index));
  const layers = [
    [...refer("LayerElementNormal", 0), ...refer("LayerElementMaterial", 0), ...firstUVs],
    ...otherUVs,
  ];
  // The material index is 0 because addTree connects at most one material to a model, which also
  // lets models with different materials share a geometry.
  const children = [
    ...fields({ GeometryVersion: 124 }),
    valueArray("Vertices", vertices),
    valueArray("PolygonVertexIndex", polygonVertexIndex),
    block(
      "LayerElementNormal",
      [...fields(getLayerElementFields("", "Direct")), valueArray("Normals", normals)],
      0,
    ),
    ...uvSets.map(({ channel, values, indices }, index) => {
      // The name carries the channel, but the block and its TypedIndex use the position in
      // `uvSets`: a sole set on channel 2 is `UVChannel_2` at index 0.
      const head = fields(getLayerElementFields(getChannelName(channel), "IndexToDirect"));
      return block(
        "LayerElementUV",
        [...head, valueArray("UV", values), valueArray("UVIndex", indices)],
        index,
      );
    }),
    block("LayerElementMaterial", [...fields(MATERIAL_ELEMENT_FIELDS), valueArray("Materials", [0])], 0),
    ...layers.map((references, index) => block("Layer", [...fields({ Version: 100 }), ...references], index)),
  ];
  return { objectType: "Geometry", name: mesh.name, subclass: "Mesh", children };
}

/** The slot's rotation isn't written. */
function createTexture(name: string, slot: ExportTextureConfig): FbxAsciiObject {
  // The offset is computed with rotation 0 to agree with what is written. TEXCOORD0 maps to
  // channel 1 and any other UV set to channel 2.
  const children = [
    ...fields({ Type: "TextureVideoClip", Version: 202, TextureName: name }),
    properties70([
      ["Translation", VECTOR_A, [...getOffsetFromBottom({ ...slot, rotation: 0 }), 0]],
      ["Scaling", VECTOR_A, [...slot.scale, 1]],
      ["UVSet", STRING, getChannelName(slot.uv === UV_TYPE.TEXCOORD0 ? 1 : 2)],
      ["UseMaterial", BOOLEAN, 1],
    ]),
    ...fields({ FileName: name, RelativeFilename: name }),
  ];
  return { objectType: "Texture", name, subclass: "", children };
}

/**
 * Holds only the file name, not the image data, so the image has to be delivered along with the
 * document.
 */
function createVideo(name: string): FbxAsciiObject {
  const children = fields({ Type: "Clip", FileName: name, RelativeFilename: name });
  return { objectType: "Video", name, subclass: "Clip", children };
}
