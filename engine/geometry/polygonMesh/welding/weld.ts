import { type Box3, Matrix4, Vector3 } from "../../../core/math";
import { getSubMatrix3 } from "../../../core/math/mathHelpers";
import type { Recorder } from "../../../core/undoRedo";
import type { Face } from "../face";
import type { StructuredGeometry } from "../structuredGeometry";
import type { ReplacedFaces } from "../structuredGeometryTemplate";
import type { Vertex } from "../vertex";
import { ProximityGrid } from "./proximityGrid";
import { WeldCandidates } from "./weldCandidates";

const WELD_DISTANCE = 1e-3;
/**
 * That of a mesh of size 1, from which it grows with the square: a part in metres, a thousandth as large, needs about a
 * thousandth of the distance, while in millimetres all but the smallest meshes are welded alike.
 */
const UNIT_WELD_DISTANCE = 1e-5;

/** Of 32-bit positions, relative to the size of their mesh. */
const ROUNDING_ERROR = 1e-7;

/** How far apart rounding can put two vertices that have the same place in a mesh in a box. */
export function getRoundingError({ min, max }: Box3): number {
  return ROUNDING_ERROR * min.distanceTo(max);
}

/** How close the vertices of a mesh in a box have to lie to count as one. */
export function getWeldDistance(box: Box3): number {
  const distance = Math.min(WELD_DISTANCE, UNIT_WELD_DISTANCE * box.min.distanceToSquared(box.max));
  return Math.max(distance, getRoundingError(box));
}

/** Whether a face has no more area than a sliver between vertices that count as one. */
export function isCollapsed(face: Face, weldDistance: number): boolean {
  return face.getSurfaceArea() < 10 * weldDistance ** 2;
}

/** Merges the vertices of a set that lie close together. */
export function weld(
  geometry: StructuredGeometry,
  undoredo: Recorder = null,
  vertexSet: ReadonlySet<Vertex> = geometry.verticesSet,
  threshold?: number,
  bins?: number,
  objectMatrix?: Matrix4,
  oldToNewFaces?: ReplacedFaces | null,
): Map<Vertex, Vertex> {
  return weldTwoSets(geometry, undoredo, vertexSet, vertexSet, threshold, bins, objectMatrix, oldToNewFaces);
}

/**
 * Merges the vertices of the second set into those of the first that lie within the threshold, in the space of the
 * matrix. Each merge moves the vertex that stays to the middle, from where it may reach others. The result maps
 * each merged vertex to the one it was merged into.
 */
export function weldTwoSets(
  geometry: StructuredGeometry,
  undoredo: Recorder = null,
  vertexSet1: ReadonlySet<Vertex> = geometry.verticesSet,
  vertexSet2: ReadonlySet<Vertex> = vertexSet1,
  threshold = WELD_DISTANCE,
  bins = 80,
  objectMatrix = new Matrix4(),
  oldToNewFaces: ReplacedFaces | null = null,
): Map<Vertex, Vertex> {
  const survivors = new Map<Vertex, Vertex>();
  if (vertexSet1.size === 0) return survivors;

  const vertices = [...vertexSet2];
  const numbers = new Map(vertices.map((vertex, number) => [vertex, number]));
  const candidates = new WeldCandidates(vertices, threshold, bins, getSubMatrix3(objectMatrix));
  const positions = new Float64Array(3 * vertices.length);
  const place = new Vector3();
  vertices.forEach((vertex, number) => {
    place
      .copy(vertex)
      .applyMatrix4(objectMatrix)
      .toArray(positions, 3 * number);
  });
  const grid = new ProximityGrid(positions, threshold);

  const middle = new Vector3();
  for (const vertex of vertexSet1) {
    if (survivors.has(vertex)) continue;
    const own = numbers.get(vertex) ?? -1;
    place.copy(vertex).applyMatrix4(objectMatrix);
    // Most vertices of a large mesh have no neighbour in range, and testing that is faster than collecting neighbours.
    if (!grid.hasNear(place, own)) continue;
    const cell = candidates.getCell(vertex);
    const canMerge = (number: number) =>
      number !== own && grid.isNear(number, place) && candidates.touched(number, cell);
    const center = place.clone();
    let near = grid.getNear(center, 2 * threshold);
    let index = findAround(near, 0, canMerge);
    while (index >= 0) {
      const number = near[index];
      const merged = vertices[number];
      middle.addVectors(vertex, merged).divideScalar(2);
      geometry.collapseTwoVerts(undoredo, vertex, merged, middle, oldToNewFaces);
      survivors.set(merged, vertex);
      grid.remove(number);
      place.copy(vertex).applyMatrix4(objectMatrix);
      let next = index + 1;
      if (place.distanceTo(center) > threshold) {
        near = grid.getNear(center.copy(place), 2 * threshold);
        next = near.findLastIndex((other) => other < number) + 1;
      }
      // The merge has moved the vertex, so those before this one are tried again after the others.
      index = findAround(near, next, canMerge);
    }
    if (own >= 0) grid.move(own, place);
  }

  // A survivor may have been merged away later.
  for (const [merged, survivor] of survivors) {
    const next = survivors.get(survivor);
    if (next) survivors.set(merged, next);
  }
  return survivors;
}

/** The index of the first element that passes, from `start` to the end and then from the beginning; -1 for none. */
function findAround<T>(list: readonly T[], start: number, test: (element: T) => boolean): number {
  for (let i = start; i < start + list.length; i++) {
    if (test(list[i % list.length])) return i % list.length;
  }
  return -1;
}

/** Removes the faces without area, which leaves their vertices, and welds the mesh. */
export function removeFacesWithZeroSurfaceAreaFromStructuredGeometry(geometry: StructuredGeometry): void {
  const weldDistance = getWeldDistance(geometry.getBoundaryBox());
  for (const face of [...geometry.facesSet]) {
    if (isCollapsed(face, weldDistance)) geometry.removeFace(null, face);
  }
  weld(geometry, null, undefined, weldDistance);
}
