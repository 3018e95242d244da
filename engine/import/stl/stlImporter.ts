/*
 * Converts an STL file into a single mesh. The byte length decides between the binary and the text
 * reader, and both return the same pair of flat arrays, with three separate corners per triangle
 * and the facet's normal repeated on each. Counting triangles takes the same decision but builds
 * no geometry. Normals are completed before the mesh is made, and a surface that proves open is
 * then shown from both sides.
 */
import { ErrorImport } from "../../core/errors";
import { STL_DATA_OFFSET, STL_HEADER_SIZE, STL_TRIANGLE_SIZE } from "../../formats/stl/constants";
import { UV_TYPE } from "../../geometry/geometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { ImportData, ImportMeshNode } from "../model/importData";
import { type ImportContext, ImporterBase, NO_FACES } from "../model/importerBase";
import { isOpenSurface, showBothSides } from "../model/openSurfaces";

/** Nine numbers per triangle in each. */
interface Triangles {
  readonly vertices: Float32Array;
  readonly normals: Float32Array;
}

/**
 * Just spaces or tabs may come before the word, so neither "endfacet" nor the name in "solid
 * facet" is counted.
 */
const FACET_LINE = /^[ \t]*facet /gm;
const NUMBER = String.raw`\s+([+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:[eE][+-]?\d+)?)`;
/**
 * Anything else in the text is skipped, as is a vertex with fewer than three numbers. A "facet"
 * inside a solid's name matches too, but merely resets the reader's state.
 */
const STATEMENT = new RegExp(`(endfacet|facet)|(normal|vertex)${NUMBER}${NUMBER}${NUMBER}`, "g");

/** Reads all solids of a binary or ASCII STL file as one mesh. Units and axes stay as they are. */
export class StlImporter extends ImporterBase {
  protected override checkForSize(bytes: ArrayBuffer) {
    return {
      numberOfTriangles: isBinary(bytes)
        ? getSizeBinary(bytes)
        : (new TextDecoder().decode(bytes).match(FACET_LINE)?.length ?? 0),
    };
  }

  protected parseToBG(bytes: ArrayBuffer, { warnings }: ImportContext): ImportData {
    const { vertices, normals } = isBinary(bytes)
      ? parseBinaryToBG(bytes)
      : parseStringToBG(new TextDecoder().decode(bytes));
    const geometry = new QeltBufferGeometry();
    geometry.vertices = vertices;
    geometry.normals = normals;
    // The first normal speaks for the whole file: if it is zero, the others are replaced as well,
    // even where they were given.
    if (normals[0] === 0 && normals[1] === 0 && normals[2] === 0) geometry.computeNormals();
    geometry.computeDefaultUvs(UV_TYPE.TEXCOORD0);
    const mesh = new ImportMeshNode({ geometry, isRootNode: true, warnings });
    // Faces modelled from both sides need no care: without materials, they look the same.
    if (isOpenSurface(geometry)) showBothSides([mesh]);
    return new ImportData([mesh]);
  }
}

function getSizeBinary(bytes: ArrayBuffer): number {
  return new DataView(bytes).getUint32(STL_HEADER_SIZE, true);
}

/** The header doesn't decide it: many binary files begin with "solid" too. */
function isBinary(bytes: ArrayBuffer): boolean {
  const size = bytes.byteLength;
  // The length test must come first, as reading the count from a shorter buffer would throw. The
  // sizes must then agree exactly: two triangles need 84 + 2 * 50 = 184 bytes.
  return size >= STL_DATA_OFFSET && size === STL_DATA_OFFSET + STL_TRIANGLE_SIZE * getSizeBinary(bytes);
}

function parseBinaryToBG(bytes: ArrayBuffer): Triangles {
  console.debug(String.fromCharCode(...new Uint8Array(bytes, 0, STL_HEADER_SIZE)).toLowerCase());
  const view = new DataView(bytes);
  const vertices = new Float32Array(9 * getSizeBinary(bytes));
  const normals = new Float32Array(vertices.length);
  // The inner loop moves `to` on by nine per triangle, while the outer one moves the record,
  // thereby skipping the bytes behind the last corner.
  for (let to = 0, record = STL_DATA_OFFSET; to < vertices.length; record += STL_TRIANGLE_SIZE) {
    const x = view.getFloat32(record, true);
    const y = view.getFloat32(record + 4, true);
    const z = view.getFloat32(record + 8, true);
    for (let corner = record + 12; corner < record + 48; corner += 12, to += 3) {
      vertices[to] = view.getFloat32(corner, true);
      vertices[to + 1] = view.getFloat32(corner + 4, true);
      vertices[to + 2] = view.getFloat32(corner + 8, true);
      normals[to] = x;
      normals[to + 1] = y;
      normals[to + 2] = z;
    }
  }
  return { vertices, normals };
}

/** A facet that isn't closed, or lacks a corner, is left out, so that it can't shift the others. */
function parseStringToBG(text: string): Triangles {
  const vertices: number[] = [];
  const normals: number[] = [];
  let corners: number[] = [];
  let normal = [0, 0, 0];
  for (const [, boundary, keyword, x, y, z] of text.matchAll(STATEMENT)) {
    if (keyword === "vertex") corners.push(+x, +y, +z);
    else if (keyword === "normal") normal = [+x, +y, +z];
    else {
      // A new "facet" reaches the reset below without passing this test, which drops the corners
      // of a facet left open. Of more than three corners, the first three count.
      if (boundary === "endfacet" && corners.length >= 9) {
        for (let i = 0; i < 9; i++) {
          vertices.push(corners[i]);
          normals.push(normal[i % 3]);
        }
      }
      corners = [];
      normal = [0, 0, 0];
    }
  }
  if (vertices.length === 0) throw new ErrorImport(NO_FACES);
  return { vertices: new Float32Array(vertices), normals: new Float32Array(normals) };
}
