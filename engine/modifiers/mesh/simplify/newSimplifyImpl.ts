/*
 * Prepares a triangle copy of each mesh once, then runs the module on that copy for whatever
 * fraction is asked. Preparation welds on request, closes rounding gaps and only then applies the
 * leaf's matrix, so results are already transformed. The module's arrays are wrapped in a new
 * geometry, and the prepared copy stays with its piece as the input for the next fraction.
 */
import { Vector3 } from "../../../core/math";
import type { BakedShape, FlattenedGeometryBake } from "../../../core/model/geometryBake";
import { structuredGeometryToBuffer } from "../../../geometry/conversions";
import { weldPointsOnTheSamePosition } from "../../../geometry/edits/cleanUp";
import { UV_TYPE } from "../../../geometry/geometry";
import { ProximityGrid } from "../../../geometry/polygonMesh/welding/proximityGrid";
import { getRoundingError } from "../../../geometry/polygonMesh/welding/weld";
import { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import { toDenseIndices } from "../../../geometry/triangleArrays/cornerIndices";
import { qeltWasmModule } from "../../../scene/qeltWasmModule";
import { createPiece, getLeafGeometry, type Piece } from "../../piece";
import { canCopyAsPolygons, copyAsPolygons, copyAsTriangles } from "../polygonCopies";
import type { SimplifySettings } from "./simplify";
import { SimplifyImpl } from "./simplifyImpl";

/** Hands each mesh to the simplification module. Until that has loaded, the meshes stay as they are. */
export class NewSimplifyImpl extends SimplifyImpl<Piece> {
  protected prepare(leaf: FlattenedGeometryBake<BakedShape>, { weldPoints }: SimplifySettings): Piece {
    const source = getLeafGeometry(leaf);
    const copy = weldPoints ? copyWelded(source) : copyAsTriangles(source);
    // Must come before the matrix, because the joining distance is derived from the bounding box
    // in the mesh's own coordinates.
    joinRoundedPoints(copy);
    copy.applyMatrix(leaf.matrix);
    return createPiece(leaf.original, copy);
  }

  protected simplifySource({ source, geometry }: Piece, fraction: number): Piece {
    const result = qeltWasmModule.simplifyMesh?.(geometry as QeltBufferGeometry, fraction);
    // The clone keeps the prepared copy from being shared with the result.
    if (!result) return createPiece(source, geometry.clone());
    const simplified = new QeltBufferGeometry();
    simplified.vertices = result.positions;
    simplified.normals = result.normals;
    simplified.uvs.set(UV_TYPE.TEXCOORD0, result.uvs);
    simplified.vertexIndices = result.indices ?? null;
    simplified.createVertexIndices();
    simplified.computeTangents();
    return createPiece(source, simplified);
  }
}

function copyWelded(geometry: BakedShape): QeltBufferGeometry {
  // Too many polygons to hold as objects, so the weld happens through rebuilt indices on the
  // triangle arrays.
  if (!canCopyAsPolygons(geometry)) {
    const copy = copyAsTriangles(geometry);
    copy.vertexIndices = null;
    copy.createVertexIndices(); // joins equal positions too
    return copy;
  }
  const mesh = copyAsPolygons(geometry);
  weldPointsOnTheSamePosition(mesh);
  return structuredGeometryToBuffer(mesh);
}

/**
 * Closes the gaps between points that have one place in a mesh but were rounded apart in its file. The simplification module
 * would take such a gap for a border and widen it to a hole.
 */
function joinRoundedPoints(geometry: QeltBufferGeometry): void {
  const distance = getRoundingError(geometry.getBoundaryBox());
  // The negated test also returns on NaN, which a plain comparison with zero would let through.
  if (!(distance > 0 && distance < Infinity)) return;

  geometry.createVertexIndices();
  const { vertices } = geometry;
  const { indices, count } = toDenseIndices(geometry.vertexIndices ?? []);
  const positions = new Float64Array(3 * count);
  // Corners with the same index share one slot: i = 7 is the y of corner 2 and goes to 3 *
  // indices[2] + 1.
  for (let i = 0; i < vertices.length; i++) positions[3 * indices[Math.floor(i / 3)] + (i % 3)] = vertices[i];

  // The grid gets its own copy, since the loop overwrites positions while searching.
  const grid = new ProximityGrid(positions.slice(), distance);
  const joined = new Uint8Array(count); // damaged meshes can have any number of points at one place
  const place = new Vector3();
  for (let point = 0; point < count; point++) {
    place.fromArray(positions, 3 * point);
    // Skipping joined points prevents chains: with points at 0, 0.8 and 1.6 distances, the second
    // moves to 0 and the third stays.
    if (joined[point] || !grid.hasNear(place, point)) continue;
    for (const other of grid.getNear(place, distance)) {
      if (other === point) continue;
      positions.copyWithin(3 * other, 3 * point, 3 * point + 3);
      joined[other] = 1;
      grid.remove(other);
    }
  }
  for (let i = 0; i < vertices.length; i++) vertices[i] = positions[3 * indices[Math.floor(i / 3)] + (i % 3)];
}
