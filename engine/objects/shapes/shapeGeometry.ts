import { type Shape, ShapeGeometry, Vector3 } from "../../core/math";
import type { Recorder } from "../../core/undoRedo";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../../geometry/conversions";
import { duplicateSelection } from "../../geometry/edits/extrude";
import { insertTriangulatedPolygon } from "../../geometry/edits/fill";
import { flipNormals, unifyNormals } from "../../geometry/edits/orientation";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { Vertex } from "../../geometry/polygonMesh/vertex";
import { weld } from "../../geometry/polygonMesh/weld";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { Selection } from "../../scene/selection/selection";
import { groupByNesting } from "./fillShapes";
import { createLoops, sampleOutline } from "./loops";
import { offsetOutlines } from "./vectorPaths";

// Shapes as polygon meshes of well-formed quads, which modifiers can bend and bevel.

export interface ShapeSampling {
  /** Grows the shapes, or shrinks them when negative. */
  readonly offset: number;
  /** Points per curve. */
  readonly divisions: number;
}

const UP = new Vector3(0, 0, 1);

const sampleShape = (shape: Shape, divisions: number) =>
  [shape, ...shape.holes].map((path) => sampleOutline(path, divisions));

/** Returns a solid between z = 0 and z = depth, or for a depth of 0 a sheet that faces +z. */
export async function bufferGeometryFromShapes(
  shapes: readonly Shape[],
  { depth, ...sampling }: ShapeSampling & { readonly depth: number },
): Promise<QeltBufferGeometry> {
  const geometry = await planarStructuredGeometryFromShapes(shapes, sampling);
  if (depth) extrudePlanarGeometry(geometry, null, depth);
  return structuredGeometryToBuffer(geometry);
}

/** Returns a mesh at z = 0 that faces +z. */
export async function planarStructuredGeometryFromShapes(
  shapes: readonly Shape[],
  { offset, divisions }: ShapeSampling,
): Promise<StructuredGeometry> {
  const geometry = new StructuredGeometry();
  for (const shape of offset ? await offsetShapes(shapes, offset, divisions) : shapes) {
    const [vertices, ...holesVertices] = sampleShape(shape, divisions).map((loop) =>
      loop.map(({ x, y }) => new Vertex(x, y, 0)),
    );
    if (!insertTriangulatedPolygon(geometry, null, { vertices, holesVertices, optionalNormal: UP })) {
      return triangulateRoughly(shapes);
    }
  }
  weld(geometry);
  return geometry;
}

async function offsetShapes(shapes: readonly Shape[], offset: number, divisions: number): Promise<Shape[]> {
  const results: Shape[] = [];
  for (const shape of shapes) {
    const loops = sampleShape(shape, divisions).filter((loop) => loop.length > 2);
    if (loops.length > 0) results.push(...groupByNesting(createLoops(await offsetOutlines(loops, offset))));
  }
  return results.length > 0 ? results : [...shapes];
}

/** Ear clipping gives thin triangles, but never fails. */
function triangulateRoughly(shapes: readonly Shape[]): StructuredGeometry {
  const triangles = new QeltBufferGeometry().createFromAttributeGeometry(new ShapeGeometry([...shapes]));
  return bufferGeometryToStructured(triangles);
}

/** Makes a planar mesh a closed solid between z = 0 and z = depth. */
export function extrudePlanarGeometry(geometry: StructuredGeometry, undoredo: Recorder, depth: number): void {
  if (depth === 0) return;
  flipNormals(geometry, undoredo);
  const selection = new Selection();
  selection.addFaces(geometry.facesSet);
  for (const vertex of duplicateSelection(geometry, undoredo, selection).oldToNewVertexMap.values())
    vertex.z = depth;
  geometry.markTransformed();
  unifyNormals(geometry, undoredo);
}
