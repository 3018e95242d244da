/*
 * Turns a scene into an OBJ text, an MTL text and the image files that go with them. Material
 * names are settled and transformations baked first; then the meshes are written one after another
 * into a single growing text, which collects the materials they use on the way. OBJ numbers
 * positions, UVs and normals through the whole file, so running offsets carry over from mesh to
 * mesh. The text and the offsets are fields that an export doesn't reset, so each export needs a
 * new instance.
 */
import { NamedBlob } from "../../core/files/files";
import { Box3, Vector3 } from "../../core/math";
import { ExportMeshData, ExportObjectData } from "../../scene/plugin/exportObjectData";
import { bakeTexturePlaces, bakeTransformations } from "../model/bakeRecords";
import { type ExportData, type Exporter, getTexture, PLAIN_TEXT, toTextureFile } from "../model/exportData";
import { type ExportMaterialData, ExportMaterialDataPBR } from "../model/exportMaterialData";
import { type ExportGeometryData, getIndexedGeometryData } from "../model/geometryData";
import { TextFile } from "../model/textFile";
import { replaceWhitespace, UniqueNames } from "../model/uniqueNames";

export interface ExportWavefrontOptions {
  readonly normals: boolean;
  readonly uv: boolean;
  readonly mtl: boolean;
}

const FLOAT_DIGITS = 3;
/** Models below this size get further decimals, so that all keep their shape. */
const SMALL_SIZE = 10;
/**
 * Caps the decimals for tiny models: a size of 0.000001 asks for at least 10 and gets 9.
 */
const MAX_DIGITS = 9;
const NORMAL_AND_UV_DIGITS = 5;

/** Readers trim a name, and take a backslash at its end to continue the line. */
const toStatementName = (name: string) => name.trim().replace(/\\$/, "_");

/**
 * The largest side of the box around the meshes decides, so one number of decimals serves the
 * whole file. A size of 0.5 gives log10(20) ≈ 1.3, rounded up to 2, so 5 decimals. A size of 0
 * would divide to infinity, so it keeps the default.
 */
function getPositionDigits(objects: readonly ExportObjectData[]): number {
  const box = new Box3();
  for (const { geometry } of ExportMeshData.getMeshData(objects)) geometry.getBoundaryBox(box);
  const size = Math.max(...box.getSize(new Vector3()).toArray());
  if (size === 0 || size >= SMALL_SIZE) return FLOAT_DIGITS;
  return Math.min(FLOAT_DIGITS + Math.ceil(Math.log10(SMALL_SIZE / size)), MAX_DIGITS);
}

/** Writes polygons as OBJ, in scene units with y up, and their colours and images as MTL. */
export class ExporterWavefront implements Exporter {
  private readonly obj = new TextFile();
  /** The numbers of the next mesh's first position, UV and normal. */
  private readonly next = { position: 1, uv: 1, normal: 1 };

  constructor(private readonly options: ExportWavefrontOptions = { normals: true, uv: true, mtl: true }) {}

  export({ header, objects, materials, textures }: ExportData): NamedBlob[] {
    const { obj, options } = this;
    obj.writeLine(`# Orbiden OBJ Export units=${header.unitNameShort}`);
    if (options.mtl) obj.writeLine(`mtllib ${header.baseName}.mtl`);
    const names = new UniqueNames();
    // The name is stored on the material itself, so that `usemtl` here and `newmtl` in createMtl
    // agree. This has to happen before the first mesh is written.
    for (const material of materials)
      material.name = names.take(toStatementName(material.name) || "Material");
    // The roots turn before the baking, so that the baked positions include the turn.
    for (const root of ExportObjectData.getRootObjectData(objects)) root.switchUpVectorToY();
    bakeTexturePlaces({ objects, materials });
    bakeTransformations(objects);

    // Measured after the baking, as the size in the file is what counts.
    const positionDigits = getPositionDigits(objects);
    const materialsById = new Map(materials.map((material) => [material.id, material]));
    // A set, so that a material shared by several meshes is defined once, and one without a mesh
    // not at all.
    const used = new Set<ExportMaterialData>();
    for (const [index, mesh] of ExportMeshData.getMeshData(objects).entries()) {
      const name = replaceWhitespace(toStatementName(mesh.name));
      // The index keeps objects apart that share a name: two meshes called "Leg" become `000_Leg`
      // and `001_Leg`.
      obj.writeLine(`o ${String(index).padStart(3, "0")}_${name}`).writeLine(`g ${name}`);
      const material = options.mtl && materialsById.get(mesh.getMaterialId());
      if (material) {
        obj.writeLine(`usemtl ${material.name}`);
        used.add(material);
      }
      this.writeGeometry(getIndexedGeometryData(mesh), positionDigits);
    }

    // The empty array makes flatMap drop materials without an image. The set below then joins
    // these ids with the keys of `textures`, so an image found in both is written once.
    const colorMaps = [...used].flatMap((material) => getColorMapId(material) || []);
    return [
      new NamedBlob(obj.toBlob(PLAIN_TEXT), `${header.baseName}.obj`),
      new NamedBlob(createMtl(used, textures), `${header.baseName}.mtl`),
      ...Array.from(new Set([...colorMaps, ...textures.keys()]), (id) =>
        toTextureFile(getTexture(textures, id)),
      ),
    ];
  }

  /**
   * The indices in `data` start from 0 for each mesh, and `next` shifts them to numbers of the
   * file. After a first mesh of 8 positions, `next.position` is 9, so index 0 of the second is
   * written as 9.
   */
  private writeGeometry(data: ExportGeometryData, positionDigits: number): void {
    const { obj, options, next } = this;
    const { faceData, faceUVData, faceNormalData } = data;
    const hasUVs = options.uv && faceUVData.length > 0;
    const hasNormals = options.normals && faceNormalData.length > 0;
    this.writeVectors("v", data.vertexData, 3, positionDigits);
    if (hasUVs) this.writeVectors("vt", data.uvData, 2, NORMAL_AND_UV_DIGITS);
    if (hasNormals) this.writeVectors("vn", data.normalData, 3, NORMAL_AND_UV_DIGITS);

    // Runs on across polygons: counts of 4 and 3 read corners 0 to 3, then 4 to 6.
    let corner = 0;
    for (const count of data.faceCounts) {
      obj.write("f ");
      for (const end = corner + count; corner < end; corner++) {
        obj.writeNumber(faceData[corner] + next.position);
        if (hasUVs) obj.write("/").writeNumber(faceUVData[corner] + next.uv);
        // A corner reads `5/2/7`, or `5//7` without UVs, where the empty place keeps the normal
        // third.
        if (hasNormals) obj.write(hasUVs ? "/" : "//").writeNumber(faceNormalData[corner] + next.normal);
        obj.write(" ");
      }
      obj.write("\n");
    }
    // Moved on only now, as the faces above still need the offsets of this mesh.
    next.position += data.vertexData.length / 3;
    next.uv += data.uvData.length / 2;
    next.normal += data.normalData.length / 3;
  }

  private writeVectors(keyword: string, values: Float32Array, width: number, digits: number): void {
    const { obj } = this;
    for (let i = 0; i < values.length; i += width) {
      obj.write(keyword);
      for (let k = i; k < i + width; k++) obj.write(" ").writeFixed(values[k], digits);
      obj.write("\n");
    }
  }
}

function getColorMapId(material: ExportMaterialData): string | undefined {
  return material instanceof ExportMaterialDataPBR ? material.baseColorConfig?.textureId : undefined;
}

function createMtl(materials: Iterable<ExportMaterialData>, textures: ExportData["textures"]): Blob {
  const mtl = new TextFile();
  for (const material of materials) {
    mtl.writeLine(`newmtl ${material.name}`);
    mtl.writeLine(`Kd ${material.color.map((value) => value.toFixed(FLOAT_DIGITS)).join(" ")}`);
    mtl.writeLine(`d ${material.opacity.toFixed(FLOAT_DIGITS)}`);
    const mapId = getColorMapId(material);
    // The name comes from the same function that makes the image file, so the reference matches
    // it.
    if (mapId) mtl.writeLine(`map_Kd ${toTextureFile(getTexture(textures, mapId)).name}`);
  }
  return mtl.toBlob(PLAIN_TEXT);
}
