/*
 * Joins the triangles of all meshes into one STL file, as text or binary. The meshes are baked
 * into place, then get normals, and a writer walks positions and normals in step, nine values to a
 * triangle.
 */
import { ErrorExport } from "../../core/errors";
import { NamedBlob } from "../../core/files/files";
import { notifications } from "../../core/messages/notifications";
import { STL_DATA_OFFSET, STL_HEADER_SIZE, STL_TRIANGLE_SIZE } from "../../formats/stl/constants";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { ExportMeshData } from "../../scene/plugin/exportObjectData";
import { bakeTransformations } from "../model/bakeRecords";
import { type ExportData, type Exporter, PLAIN_TEXT } from "../model/exportData";
import { TextFile } from "../model/textFile";

export interface ExportStlOptions {
  readonly ascii: boolean;
}

const SOLID_NAME = "OrbidenStlExport";
const FLOAT_DIGITS = 6;

/** Writes the triangles of all meshes as STL, in scene units with z up. */
export class ExporterStl implements Exporter {
  constructor(private readonly options: ExportStlOptions = { ascii: false }) {}

  export({ header, objects }: ExportData): NamedBlob[] {
    bakeTransformations(objects);
    const geometries = ExportMeshData.getMeshData(objects).map(({ geometry }) => geometry);
    // Follows the baking, which changes the vertices. Both writers skip a geometry without
    // normals.
    for (const geometry of geometries) geometry.computeNormals();
    const blob = this.options.ascii ? writeText(geometries) : writeBinary(geometries, header.unitNameShort);
    return [new NamedBlob(blob, `${header.baseName}.stl`)];
  }
}

function writeText(geometries: readonly QeltBufferGeometry[]): Blob {
  const text = new TextFile().writeLine(`solid ${SOLID_NAME}`);
  const format = (values: Float32Array, at: number) =>
    [0, 1, 2].map((k) => values[at + k].toExponential(FLOAT_DIGITS)).join(" ");
  for (const { vertices, normals } of geometries) {
    // Normals are stored for each corner, and that of the first corner serves the whole facet.
    for (let i = 0; normals && i < vertices.length; i += 9) {
      text.writeLine(`facet normal ${format(normals, i)}`).writeLine("  outer loop");
      for (let at = i; at < i + 9; at += 3) text.writeLine(`    vertex ${format(vertices, at)}`);
      text.writeLine("  endloop").writeLine("endfacet");
    }
  }
  return text.writeLine(`endsolid ${SOLID_NAME}`).toBlob(PLAIN_TEXT);
}

function writeBinary(geometries: readonly QeltBufferGeometry[], unit: string): Blob {
  const title = `Orbiden STL Export UNITS=${unit} `;
  // The triangle count follows right behind the header, so a longer title would run into it.
  if (title.length > STL_HEADER_SIZE) throw new ErrorExport(notifications.EXPORT.STL.text());
  // This count sizes the buffer, so it has to agree with the loop's `vertices.length / 9`; with
  // more triangles than counted, the view would throw a RangeError.
  const count = geometries.reduce((sum, geometry) => sum + geometry.getFacesLength(), 0);
  // The buffer starts as zeros, so the rest of the header and the end of each record need no
  // writing.
  const view = new DataView(new ArrayBuffer(STL_DATA_OFFSET + count * STL_TRIANGLE_SIZE));
  for (let i = 0; i < title.length; i++) view.setUint8(i, title.charCodeAt(i));
  view.setUint32(STL_HEADER_SIZE, count, true);

  let offset = STL_DATA_OFFSET;
  for (const { vertices, normals } of geometries) {
    for (let i = 0; normals && i < vertices.length; i += 9, offset += STL_TRIANGLE_SIZE) {
      for (let k = 0; k < 3; k++) view.setFloat32(offset + 4 * k, normals[i + k], true);
      // The nine coordinates follow the 12 bytes of the normal.
      for (let k = 0; k < 9; k++) view.setFloat32(offset + 12 + 4 * k, vertices[i + k], true);
    }
  }
  return new Blob([view]);
}
