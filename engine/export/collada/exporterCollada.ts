/*
 * Turns prepared export data into one `.dae` file. `export` first walks the tree of objects, which
 * collects the geometries on the way, then puts nodes, geometries, materials and effects into
 * their libraries and writes the whole as XML. The parts are linked by ids: an instance points to
 * a geometry and a material, a material to its effect, so both ends of a link must build the id in
 * the same way. The collected geometries and the names taken stay with the exporter, so each
 * export needs a new one.
 */
import { NamedBlob } from "../../core/files/files";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { type ExportMesh, ExportObjectData } from "../../scene/plugin/exportObjectData";
import type { ExportData, Exporter, ExportHeaderData } from "../model/exportData";
import { ExportMaterialData } from "../model/exportMaterialData";
import { type ExportGeometryData, getIndexedGeometryData } from "../model/geometryData";
import { TextFile } from "../model/textFile";
import { UniqueNames } from "../model/uniqueNames";
import { element, writeXml, type XmlElement } from "./xmlElement";

const NAMESPACE = "http://www.collada.org/2005/11/COLLADASchema";

/** Ties the polygons of a geometry to the material of each of its instances. */
const MATERIAL_SYMBOL = "material";

/**
 * An empty id leaves out the separator as well: "" gives `__EFFECT_pbr`, "7" gives
 * `__EFFECT_pbr_7`.
 */
const getEffectId = (materialId: string) => `__EFFECT_pbr${materialId && `_${materialId}`}`;
const getMaterialId = (id: string) => `__MAT_${id}`;
/**
 * An XML id can't hold blanks or brackets, so each such character becomes an underscore: "Door 2"
 * turns into "Door_2". An id can't start with a digit either, which the prefixes of the callers
 * prevent.
 */
const toId = (name: string) => name.replace(/[^\p{L}\p{N}_.-]/gu, "_");

/** Writes COLLADA 1.4.1: the tree, polygon meshes, and a colour and an opacity for each material. */
export class ExporterCollada implements Exporter {
  /**
   * Keyed by the buffer object itself, so meshes that share one have it written once, in the order
   * of first use.
   */
  private readonly geometries = new Map<QeltBufferGeometry, XmlElement>();
  /**
   * All geometries ask for the same name, `__GEOM_`, and are told apart only by what this adds.
   */
  private readonly geometryNames = new UniqueNames();
  /**
   * `toId` is passed in so that the cleaned ids are unique: "Door 2" and "Door_2" differ as names
   * but not once cleaned.
   */
  private readonly nodeIds = new UniqueNames(toId);

  export({ header, objects, materials }: ExportData): NamedBlob[] {
    const sceneId = toId(`__SCENE_${header.project}`);
    // Must run before the libraries are built below: `createNode` fills `geometries`, which would
    // otherwise still be empty when it is listed.
    const nodes = ExportObjectData.getRootObjectData(objects).map((root) => this.createNode(root, objects));
    // Without materials, a default one supplies the single effect, so that library isn't empty.
    // The `scene` element comes last, as the COLLADA schema demands.
    const root = element("COLLADA", { xmlns: NAMESPACE, version: "1.4.1" }, [
      createAsset(header),
      element(
        "library_effects",
        {},
        (materials.length > 0 ? materials : [new ExportMaterialData()]).map(createEffect),
      ),
      element("library_materials", {}, materials.map(createMaterial)),
      element("library_geometries", {}, [...this.geometries.values()]),
      element("library_visual_scenes", {}, [
        element("visual_scene", { id: sceneId, name: header.project }, nodes),
      ]),
      element("scene", {}, [element("instance_visual_scene", { url: `#${sceneId}` })]),
    ]);
    const file = new TextFile().writeLine('<?xml version="1.0" encoding="utf-8"?>');
    writeXml(file, root);
    return [new NamedBlob(file.toBlob("model/vnd.collada+xml;charset=utf-8"), `${header.baseName}.dae`)];
  }

  /**
   * Recurses over `children`, which hold keys into `records` and not the records themselves, so
   * the whole collection is handed down.
   */
  private createNode(record: ExportObjectData, records: ExportData["objects"]): XmlElement {
    // COLLADA lists a matrix row by row. The transpose brings the elements, stored by columns,
    // into that order, so a translation lands in the 4th, 8th and 12th number.
    return element("node", { id: this.nodeIds.take(`__NODE_${record.name}`), name: record.name }, [
      element("matrix", {}, { numbers: record.getMatrix().transpose().elements }),
      ...(record.hasGeometry() ? [this.createInstance(record)] : []),
      ...record.children.map((child) => this.createNode(records[child], records)),
    ]);
  }

  private createInstance(mesh: ExportMesh): XmlElement {
    // The right side runs only for a geometry that isn't known yet, so a shared one neither takes
    // a second name nor is converted again.
    const geometry =
      this.geometries.get(mesh.geometry) ??
      createGeometry(this.geometryNames.take("__GEOM_"), getIndexedGeometryData(mesh));
    // For a known geometry this stores the same element again, which doesn't change its place in
    // the map.
    this.geometries.set(mesh.geometry, geometry);
    const target = `#${getMaterialId(mesh.getMaterialId())}`;
    const binding = element("bind_material", {}, [
      element("technique_common", {}, [element("instance_material", { symbol: MATERIAL_SYMBOL, target })]),
    ]);
    // The id is read from the element, so it fits whatever name the geometry got. A mesh without a
    // material has no binding, and the one built above is dropped.
    return element(
      "instance_geometry",
      { url: `#${geometry.attributes.id}` },
      mesh.material ? [binding] : [],
    );
  }
}

function createAsset(header: ExportHeaderData): XmlElement {
  const { author, tool, comment, copyright } = header;
  const credits = Object.entries({ author, authoring_tool: tool, comment, copyright });
  // Taken once, so that both times in the file are equal.
  const now = new Date().toISOString();
  return element("asset", {}, [
    element(
      "contributor",
      {},
      credits.flatMap(([tag, text]) => (text ? element(tag, {}, text) : [])),
    ),
    element("created", {}, now),
    element("modified", {}, now),
    element("unit", { name: header.unitName, meter: header.unitMeters }),
    element("up_axis", {}, "Z_UP"),
  ]);
}

/** Common readers don't resolve parameters, so each material has an effect that also spells out its values. */
function createEffect({ id, color, opacity }: ExportMaterialData): XmlElement {
  // In the format's default mode a transparency of 1 is opaque, so the opacity is written as it
  // is, say 0.25, and left out when full.
  const phong = element("phong", {}, [
    element("diffuse", {}, [element("color", {}, { numbers: [...color, 1] })]),
    ...(opacity < 1 ? [element("transparency", {}, [element("float", {}, { numbers: [opacity] })])] : []),
  ]);
  // White and 1 are only the defaults of the parameters; each material sets its own through
  // `setparam`.
  return element("effect", { id: getEffectId(id), name: "Physically based material" }, [
    element("profile_COMMON", {}, [
      element("newparam", { sid: "color" }, [element("float3", {}, "1.0 1.0 1.0")]),
      element("newparam", { sid: "opacity" }, [element("float", {}, "1.0")]),
      element("technique", { sid: "basic" }, [phong]),
    ]),
  ]);
}

/**
 * Each `ref` must equal the `sid` of a parameter in `createEffect`, or the value has nothing to
 * set.
 */
function createMaterial({ id, name, color, opacity }: ExportMaterialData): XmlElement {
  return element("material", { id: getMaterialId(id), name }, [
    element("instance_effect", { url: `#${getEffectId(id)}` }, [
      element("setparam", { ref: "color" }, [element("float3", {}, { numbers: color })]),
      element("setparam", { ref: "opacity" }, [element("float", {}, { numbers: [opacity] })]),
    ]),
  ]);
}

function createGeometry(name: string, data: ExportGeometryData): XmlElement {
  const id = toId(name);
  // Positions come first and stay even when empty. Normals and texture coordinates without indices
  // drop out before the offsets are given, so without normals the texture coordinates move up to
  // offset 1.
  const attributes = [
    {
      semantic: "VERTEX",
      source: "positions",
      params: "XYZ",
      values: data.vertexData,
      indices: data.faceData,
    },
    {
      semantic: "NORMAL",
      source: "normal",
      params: "XYZ",
      values: data.normalData,
      indices: data.faceNormalData,
    },
    { semantic: "TEXCOORD", source: "texcoord", params: "ST", values: data.uvData, indices: data.faceUVData },
  ].filter(({ indices }, offset) => offset === 0 || indices.length > 0);
  // The positions are reached through the `vertices` element, as the format demands of a VERTEX
  // input; the others point straight to their source.
  const inputs = attributes.map(({ semantic, source }, offset) =>
    element("input", { semantic, source: `#${id}-${offset === 0 ? "vertices" : source}`, offset }),
  );
  const width = attributes.length;
  // Mixes the index lists corner by corner: positions 0 1 2 and normals 5 5 6 become 0 5 1 5 2 6.
  // Each list needs one index per corner, since a missing one would be stored as 0.
  const interleaved = new Uint32Array(width * data.faceData.length).map(
    (_, i) => attributes[i % width].indices[Math.floor(i / width)],
  );
  // `vcount` keeps polygons whole: a quad and a triangle give a count of 2, "4 3" and seven
  // corners in `p`.
  return element("geometry", { id, name }, [
    element("mesh", {}, [
      ...attributes.map(({ source, values, params }) => createSource(`${id}-${source}`, values, [...params])),
      element("vertices", { id: `${id}-vertices` }, [
        element("input", { semantic: "POSITION", source: `#${id}-positions` }),
      ]),
      element("polylist", { count: data.faceCounts.length, material: MATERIAL_SYMBOL }, [
        ...inputs,
        element("vcount", {}, { numbers: data.faceCounts }),
        element("p", {}, { numbers: interleaved }),
      ]),
    ]),
  ]);
}

/**
 * One letter of `params` stands for one number, so "XYZ" makes a stride of 3, and 24 numbers are
 * counted as 8 entries.
 */
function createSource(id: string, numbers: Float32Array, params: readonly string[]): XmlElement {
  const stride = params.length;
  const accessor = element(
    "accessor",
    { source: `#${id}-array`, count: numbers.length / stride, stride },
    params.map((name) => element("param", { name, type: "float" })),
  );
  return element("source", { id }, [
    element("float_array", { id: `${id}-array`, count: numbers.length }, { numbers }),
    element("technique_common", {}, [accessor]),
  ]);
}
