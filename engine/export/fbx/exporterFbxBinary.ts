/*
 * Turns prepared scene data into one binary FBX blob, followed by the image files that it names.
 * The export first fills lookup tables for bones, materials and textures, then walks the object
 * tree depth first. The walk appends records to one shared list and links between their ids to
 * another, and the hierarchy exists only in those links. Both lists are serialized after the walk,
 * because a record's size is fixed when it is created. The id counter, the lists and the geometry
 * cache aren't reset, so an instance serves a single export.
 */
import { NamedBlob } from "../../core/files/files";
import { FBX_NAME_SEPARATOR } from "../../formats/fbx/constants";
import { ExportCameraData } from "../../scene/cameras/exportCameraData";
import { ExportLightData } from "../../scene/lights/exportLightData";
import { type ExportMesh, ExportObjectData } from "../../scene/plugin/exportObjectData";
import { bakeTexturePlaces } from "../model/bakeRecords";
import { type ExportData, type Exporter, type ExportHeaderData, toTextureFile } from "../model/exportData";
import type { ExportMaterialDataPBR, ExportSlot } from "../model/exportMaterialData";
import {
  createFbxFile,
  createFieldNodes,
  createNode,
  createProperties70,
  createPropertyNode,
  FBX_VERSION,
  type FbxBinaryNode,
  FbxPropertyEncoder,
  fromHex,
  P70,
} from "./fbxBinaryNode";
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

/**
 * Upper-case codes encode a single value and lower-case ones an array, so `I` and `i` can't stand
 * in for each other.
 */
const { C, I, L, S, R, d, i } = FbxPropertyEncoder;

/** Readers check these two against each other and against the footer. */
const FILE_ID = fromHex("28 B3 2A EB B6 24 CC C2 BF C8 B0 2A A9 2B FC F1");
/**
 * A constant, because it has to go with FILE_ID. The real time of the export is written in the
 * header's CreationTimeStamp.
 */
const CREATION_TIME = "1970-01-01 10:00:00:000";

/**
 * Pairs a slot of the material with the FBX property that its texture is connected to. The name
 * goes into the connection as well as into the texture's own record.
 */
const TEXTURE_PROPERTIES: readonly (readonly [ExportSlot, string])[] = [
  ["baseColorConfig", "DiffuseColor"],
  ["reflectivityConfig", "SpecularMap"],
  ["normalConfig", "NormalMap"],
  ["occlusionConfig", "AmbientColor"],
  ["opacityConfig", "TransparencyColor"],
  ["roughnessConfig", "Maya|TEX_roughness_map"],
  ["metallicConfig", "Maya|TEX_metallic_map"],
];

/** Writes binary FBX 7.4 with its images beside it. Skins and animations are left out. */
export class ExporterFbxBinary implements Exporter {
  /**
   * Counts up from 1000000, which keeps every object clear of ROOT_ID, the 0 that stands for the
   * scene itself.
   */
  private currentId = FIRST_ID;
  /**
   * In the order in which records are finished, which says nothing about parents and children.
   */
  private readonly objects: FbxBinaryNode[] = [];
  private readonly connections: FbxConnection[] = [];
  /**
   * From the database id of a geometry to the id of its record, so meshes that share a geometry
   * also share one record.
   */
  private readonly geometryCache = new Map<string, number>();
  private bareBones = new Set<ExportObjectData>();
  private materialData = new Map<string, ExportMaterialDataPBR>();
  /**
   * By texture id. All of these are returned as files, whether or not a written material uses
   * them.
   */
  private textureData = new Map<string, NamedBlob>();

  export(data: ExportData): NamedBlob[] {
    const { header, objects, textures } = data;
    bakeTexturePlaces(data);
    this.bareBones = findBareBones(objects);
    this.materialData = getPbrMaterials(data);
    // Each file is made once here, so the name inside the FBX records and the name of the returned
    // blob come from the same object.
    this.textureData = new Map(Array.from(textures, ([id, texture]) => [id, toTextureFile(texture, id)]));
    for (const root of ExportObjectData.getRootObjectData(objects)) this.addTree(root, ROOT_ID, objects);

    const headerFields = getHeaderFields(header, { FBXVersion: FBX_VERSION, EncryptionType: 0 });
    // Must come after the walk: `createNode` adds up the sizes of its children at once, so a
    // record pushed later would not be counted.
    const file = createFbxFile([
      createNode("FBXHeaderExtension", [], createFieldNodes(headerFields)),
      createGlobalSettings(header),
      createNode("Objects", [], this.objects),
      createPropertyNode("FileId", R(FILE_ID)),
      createPropertyNode("CreationTime", S(CREATION_TIME)),
      createNode("Connections", [], this.connections.map(createConnection)),
    ]);
    return [new NamedBlob(file, `${header.baseName}.fbx`), ...this.textureData.values()];
  }

  private getUniqueId(): number {
    return this.currentId++;
  }

  /**
   * Returns the id it was given, which lets callers create a record and link it in one expression.
   */
  private addObject(
    id: number,
    [type, name, subclass]: readonly string[],
    children: FbxBinaryNode[],
  ): number {
    this.objects.push(createNode(type, [L(id), S(name + FBX_NAME_SEPARATOR + type), S(subclass)], children));
    return id;
  }

  /**
   * Writes a record with all that hangs from it. The links of the children come before the link of
   * the record to its own parent.
   */
  private addTree(record: ExportObjectData, parentId: number, records: ExportData["objects"]): void {
    // Returns before the children are visited, so whatever lies below a bare bone is left out with
    // it.
    if (this.bareBones.has(record)) return;
    const id = this.createModel(record);
    if (record.hasGeometry()) {
      this.connections.push({ to: this.getGeometry(record), from: id });
      // A material id without an entry in the map leaves the mesh without a material link.
      const material = this.materialData.get(record.getMaterialId());
      if (material) this.connections.push({ to: this.createMaterial(material), from: id });
    }
    // `children` holds indices into the flat list, which is why the whole list is handed down.
    for (const child of record.children) this.addTree(records[child], id, records);
    this.connections.push({ to: id, from: parentId });
  }

  /** Cameras and lights keep only their place. */
  private createModel(record: ExportObjectData): number {
    const { translation, rotation, scaling } = getTransform(record);
    const transform = [
      P70.vectorA("Lcl Translation", ...translation),
      P70.vectorA("Lcl Rotation", ...rotation),
      P70.vectorA("Lcl Scaling", ...scaling),
    ];
    const version = createPropertyNode("Version", I(232));
    const common = [P70.int("DefaultAttributeIndex", 0), P70.enum("InheritType", 1)];
    const isCamera = record instanceof ExportCameraData;
    // Meshes and plain groups end here. `reverse` changes the array in place, which nothing else
    // sees because this branch returns.
    if (!isCamera && !(record instanceof ExportLightData)) {
      const names = ["Model", record.name, record.hasGeometry() ? "Mesh" : "Null"];
      return this.addObject(this.getUniqueId(), names, [
        version,
        createProperties70([...transform.reverse(), ...common]),
      ]);
    }
    // Built for lights too, but only a camera's properties take it in.
    const view = [
      P70.enum("ResolutionMode", 0),
      P70.double("AspectW", 1920),
      P70.double("AspectH", 1080),
      P70.bool("ViewFrustum", true),
      P70.enum("BackgroundMode", 0),
      P70.bool("ForegroundTransparent", true),
    ];
    return this.addObject(
      this.getUniqueId(),
      ["Model", "", isCamera ? "Camera" : "Light"],
      [
        version,
        createProperties70([...transform, ...common, ...(isCamera ? view : [])]),
        ...createFieldNodes({ MultiLayer: 0, MultiTake: 0 }),
        createPropertyNode("Shading", C(true)),
        createPropertyNode("Culling", S("CullingOff")),
      ],
    );
  }

  /**
   * A second mesh with the same geometry gets the first one's id, and with it the name of the
   * first mesh. Both the new id and the vertex data are made only on a miss.
   */
  private getGeometry(mesh: ExportMesh): number {
    const key = mesh.geometry.getDatabaseId();
    const id =
      this.geometryCache.get(key) ??
      this.addObject(this.getUniqueId(), ["Geometry", mesh.name, "Mesh"], createGeometryNodes(mesh));
    this.geometryCache.set(key, id);
    return id;
  }

  /** Each mesh gets a material of its own. */
  private createMaterial(material: ExportMaterialDataPBR): number {
    // Taken before the textures are added, because their links need it, although the material's
    // own record is pushed last. For a scene of one textured mesh the ids run: model 1000000,
    // geometry 1000001, material 1000002, texture 1000003, video 1000004.
    const id = this.getUniqueId();
    for (const [slot, mappingProperty] of TEXTURE_PROPERTIES) {
      // A slot whose id finds no file gets neither a texture nor a link.
      const file = this.textureData.get(material[slot]?.textureId ?? "");
      if (file)
        this.connections.push({
          to: this.createTexture(mappingProperty, file.name),
          from: id,
          mappingProperty,
        });
    }
    return this.addObject(
      id,
      ["Material", material.name, ""],
      [
        ...createFieldNodes({ Version: 102, ShadingModel: "Phong", Multilayer: 0 }),
        createProperties70([
          P70.colorA("EmissiveColor", ...material.emissiveFactor),
          P70.numberA("EmissiveFactor", 1),
          P70.colorA("DiffuseColor", ...material.color),
          P70.numberA("DiffuseFactor", 1),
          P70.colorA("TransparentColor", 1, 1, 1),
          P70.colorA("SpecularColor", 1, 1, 1),
          P70.numberA("SpecularFactor", material.reflectivityFactor),
          P70.numberA("Opacity", material.opacity),
          P70.colorA("AmbientColor", 0, 0, 0),
          P70.float("Maya|roughness", material.roughnessFactor),
          P70.float("Maya|metallic", material.metallicFactor),
        ]),
      ],
    );
  }

  /**
   * Adds two records: a video that names the image, and a texture that the video is linked to. The
   * caller links the texture to the material. `TextureName` has a capital because the shorthand
   * below makes it the name of a field.
   */
  private createTexture(TextureName: string, fileName: string): number {
    const id = this.getUniqueId();
    // Both paths are the bare file name, since the images lie beside the FBX. The same nodes go
    // into both records, which works because nodes are read-only.
    const names = createFieldNodes({ FileName: fileName, RelativeFilename: fileName });
    const video = this.addObject(
      this.getUniqueId(),
      ["Video", "", "Clip"],
      [createPropertyNode("Type", S("Clip")), createPropertyNode("UseMipMap", C(false)), ...names],
    );
    this.connections.push({ to: video, from: id });
    return this.addObject(
      id,
      ["Texture", "", ""],
      [
        ...createFieldNodes({ Type: "TextureVideoClip", Version: 102, TextureName }),
        createProperties70([P70.enum("CurrentTextureBlendMode", 0), P70.bool("UseMaterial", true)]),
        ...names,
        createPropertyNode("ModelUVTranslation", d([0, 0])),
        createPropertyNode("ModelUVScaling", d([1, 1])),
        createPropertyNode("Texture_Alpha_Source", S("None")),
        createPropertyNode("Cropping", d([0, 0, 0, 0])),
      ],
    );
  }
}

/**
 * The unit factor is in centimetres: a header with `unitMeters` of 0.01 gives 1, and one of 1
 * gives 100.
 */
function createGlobalSettings(header: ExportHeaderData): FbxBinaryNode {
  return createNode(
    "GlobalSettings",
    [],
    [
      createPropertyNode("Version", I(1000)),
      createProperties70([
        ...AXIS_SETTINGS.map(([name, value]) => P70.int(name, value)),
        P70.double("UnitScaleFactor", getUnitScaleFactor(header)),
        P70.double("OriginalUnitScaleFactor", 1),
        P70.colorRGB("AmbientColor", 0, 0, 0),
        P70.string("DefaultCamera", "Producer Perspective"),
        P70.enum("TimeMode", 11),
        P70.enum("TimeProtocol", 2),
        P70.enum("SnapOnFrameMode", 0),
        P70.time("TimeSpanStart", 0),
        P70.time("TimeSpanStop", 1),
        P70.double("CustomFrameRate", -1),
        P70.int("CurrentTimeMarker", -1),
      ]),
    ],
  );
}

/** Only the first UV set is written. */
function createGeometryNodes(mesh: ExportMesh): FbxBinaryNode[] {
  // The end of a polygon is marked in the indices themselves: a triangle of vertices 0, 1 and 2
  // arrives as 0, 1, -3.
  const { vertices, polygonVertexIndex, normals, uvSets } = getFBXVertexData(mesh);
  // Undefined for a mesh without a first UV set; the spread below then adds no UV element, and the
  // layer doesn't name one either.
  const uvs = uvSets.find(({ channel }) => channel === 1);
  // The keys serve twice, as names of the element records and as the `Type` entries of the layer,
  // so the two can't drift apart.
  const elements: Record<string, FbxBinaryNode[]> = {
    LayerElementNormal: [
      ...createFieldNodes(getLayerElementFields("", "Direct")),
      createPropertyNode("Normals", d(normals)),
    ],
    ...(uvs && {
      LayerElementUV: [
        ...createFieldNodes(getLayerElementFields("", "IndexToDirect")),
        createPropertyNode("UV", d(uvs.values)),
        createPropertyNode("UVIndex", i(uvs.indices)),
      ],
    }),
    LayerElementMaterial: [
      ...createFieldNodes(MATERIAL_ELEMENT_FIELDS),
      createPropertyNode("Materials", i([0])),
    ],
  };
  // Strict readers only use the elements that a layer names.
  const references = Object.keys(elements).flatMap((Type) =>
    createFieldNodes({ LayerElement: { Type, TypedIndex: 0 } }),
  );
  // Each element carries the index 0, which is the `TypedIndex` that the layer refers to.
  return [
    createPropertyNode("GeometryVersion", I(124)),
    createPropertyNode("Vertices", d(vertices)),
    createPropertyNode("PolygonVertexIndex", i(polygonVertexIndex)),
    createPropertyNode("Edges", i([0, 1])),
    ...Object.entries(elements).map(([name, children]) => createNode(name, [I(0)], children)),
    createNode("Layer", [I(0)], [createPropertyNode("Version", I(100)), ...references]),
  ];
}

/**
 * "OO" links an object to an object. "OP" links it to a property and needs the property's name as
 * a fourth value.
 */
function createConnection({ to, from, mappingProperty }: FbxConnection): FbxBinaryNode {
  return createNode(
    "C",
    mappingProperty ? [S("OP"), L(to), L(from), S(mappingProperty)] : [S("OO"), L(to), L(from)],
  );
}
