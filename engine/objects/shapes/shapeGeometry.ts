import { type Shape, ShapeUtils, Vector3 } from "../../core/math";
import { structuredGeometryToBuffer } from "../../geometry/conversions";
import { insertTriangulatedPolygon } from "../../geometry/edits/fill";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { Vertex } from "../../geometry/polygonMesh/vertex";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { extrudePlanarGeometry } from "./extrudePlanarGeometry";
import { groupByNesting } from "./fillShapes";
import { createLoops, sampleOutline } from "./loops";
import { offsetOutlines } from "./vectorPaths";

// A sheet is a mesh at z = 0 that faces +z.

export interface ShapeSampling {
  /** Grows the shapes, or shrinks them when negative. */
  readonly offset: number;
  /** Points per curve. */
  readonly divisions: number;
}

const UP = new Vector3(0, 0, 1);
/** Offsetting compares every piece of an outline with every other. */
const MAX_OFFSET_DIVISIONS = 100;

/** The outline and then the holes, as far as they enclose anything at this sampling. */
function sampleShape(shape: Shape, divisions: number) {
  const loops = [shape, ...shape.holes].map((path) => sampleOutline(path, divisions));
  return loops[0].length < 3 ? [] : loops.filter((loop) => loop.length > 2);
}

/** Returns a solid between z = 0 and z = depth, or for a depth of 0 a sheet. */
export async function bufferGeometryFromShapes(
  shapes: readonly Shape[],
  { depth, offset, divisions }: ShapeSampling & { readonly depth: number },
): Promise<QeltBufferGeometry> {
  const outlines = offset ? await offsetShapes(shapes, offset, divisions) : shapes;
  const polygons = planarStructuredGeometryFromShapes(outlines, divisions);
  return extrudePlanarGeometry(
    polygons ? structuredGeometryToBuffer(polygons) : triangulateShapes(outlines, divisions),
    depth,
  );
}

/** Returns a sheet of well-formed quads, which modifiers can bend and bevel, or null when a shape resists that. */
export function planarStructuredGeometryFromShapes(
  shapes: readonly Shape[],
  divisions: number,
): StructuredGeometry | null {
  const geometry = new StructuredGeometry();
  for (const shape of shapes) {
    const [vertices, ...holesVertices] = sampleShape(shape, divisions).map((loop) =>
      loop.map(({ x, y }) => new Vertex(x, y, 0)),
    );
    if (
      vertices &&
      !insertTriangulatedPolygon(geometry, null, { vertices, holesVertices, optionalNormal: UP })
    )
      return null;
  }
  return geometry;
}

/** Returns a sheet by ear clipping, which gives thin triangles but is many times as fast and never fails. */
export function triangulateShapes(shapes: readonly Shape[], divisions: number): QeltBufferGeometry {
  const corners: number[] = [];
  const ids: number[] = [];
  let firstId = 0;
  for (const shape of shapes) {
    const [outline, ...holes] = sampleShape(shape, divisions);
    if (!outline) continue;
    const points = outline.concat(...holes);
    for (const triangle of ShapeUtils.triangulateShape(outline, holes)) {
      for (const index of triangle) {
        corners.push(points[index].x, points[index].y, 0);
        ids.push(firstId + index);
      }
    }
    firstId += points.length;
  }
  return createSheet(Float32Array.from(corners), Uint32Array.from(ids));
}

/** From the corners of counter-clockwise triangles. */
export function createSheet(
  vertices: Float32Array,
  vertexIndices: Uint32Array | null = null,
): QeltBufferGeometry {
  const normals = new Float32Array(vertices.length);
  for (let i = 2; i < normals.length; i += 3) normals[i] = 1;
  const sheet = Object.assign(new QeltBufferGeometry(), { vertices, normals, vertexIndices });
  sheet.createVertexIndices();
  return sheet;
}

/** Shapes that would all vanish stay as they are. */
async function offsetShapes(
  shapes: readonly Shape[],
  offset: number,
  divisions: number,
): Promise<readonly Shape[]> {
  const results: Shape[] = [];
  for (const shape of shapes) {
    const loops = sampleShape(shape, Math.min(divisions, MAX_OFFSET_DIVISIONS));
    if (loops.length > 0) results.push(...groupByNesting(createLoops(await offsetOutlines(loops, offset))));
  }
  return results.length > 0 ? results : shapes;
}
