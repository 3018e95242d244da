/*
 * Reverses the winding of triangles, and turns around those connected parts of a mesh whose
 * normals point inward. For the latter, corners are gathered into parts by walking over shared
 * vertex ids, the outermost corners of a part vote, and the triangles of a part voted inward are
 * flipped one by one. A reversal exchanges the first and last corner in the parallel arrays alike,
 * which keeps them aligned.
 */
import type { QeltBufferGeometry } from "./bufferGeometry";
import type { CornerArray } from "./cornerArrays";
import { groupByIndex, toDenseIndices } from "./cornerIndices";

/**
 * Normals move with their corners but keep their direction, unlike in `flipFaceOrientationSingle`.
 */
export function flipFaceOrientation(geometry: QeltBufferGeometry): void {
  const triangleCount = geometry.getFacesLength();
  swapCorners(geometry, 0, triangleCount);
  for (const { positions, normals, tangents } of geometry.morphTargets) {
    swapElements(positions, 3, 0, triangleCount);
    swapElements(normals, 3, 0, triangleCount);
    swapElements(tangents, 4, 0, triangleCount);
  }
}

export function flipFaceOrientationSingle(geometry: QeltBufferGeometry, triangle: number): void {
  swapCorners(geometry, triangle, triangle + 1);
  const { normals } = geometry;
  if (!normals) return;
  for (let i = 9 * triangle; i < 9 * triangle + 9; i++) normals[i] = -normals[i];
}

/** Exchanges the first and last corner of the triangles from `first` up to `end`, except in morph targets. */
function swapCorners(geometry: QeltBufferGeometry, first: number, end: number): void {
  swapElements(geometry.vertices, 3, first, end);
  swapElements(geometry.normals, 3, first, end);
  swapElements(geometry.tangents, 4, first, end);
  swapElements(geometry.joints, 4, first, end);
  swapElements(geometry.jointWeights, 4, first, end);
  swapElements(geometry.vertexIndices, 1, first, end);
  for (const uvs of geometry.uvs.values()) swapElements(uvs, 2, first, end);
  for (const indices of geometry.uvIndices.values()) swapElements(indices, 1, first, end);
}

function swapElements(
  array: CornerArray | null | undefined,
  width: number,
  first: number,
  end: number,
): void {
  if (!array || array.length === 0) return;
  // The middle corner stays. For the positions of triangle 1, floats 9 to 11 change places with 15
  // to 17.
  for (let i = 3 * width * first; i < 3 * width * end; i += 3 * width) {
    for (let k = i; k < i + width; k++) {
      const value = array[k];
      array[k] = array[k + 2 * width];
      array[k + 2 * width] = value;
    }
  }
}

export function correctNormalsToOutward(geometry: QeltBufferGeometry): void {
  const { vertices, normals, vertexIndices } = geometry;
  if (geometry.isEmpty() || !geometry.hasNormals() || !normals || !vertexIndices) return;
  for (const part of findConnectedParts(vertexIndices)) {
    if (!facesInward(vertices, normals, part)) continue;
    // A part holds all three corners of its triangles, so taking only first corners flips each
    // triangle once; a second flip would undo it.
    for (const corner of part) if (corner % 3 === 0) flipFaceOrientationSingle(geometry, corner / 3);
    geometry.markTransformed();
  }
}

/** The corners of each set of triangles that are connected by their vertex ids, nearest to the first one first. */
function findConnectedParts(vertexIndices: Uint32Array): Uint32Array[] {
  const dense = toDenseIndices(vertexIndices);
  const { offsets, items } = groupByIndex(dense);
  const isVertexDone = new Uint8Array(dense.count);
  const isFound = new Uint8Array(vertexIndices.length);
  // Serves as queue and result at once: corners are appended while the loop below reads on, and
  // each part is a view of its own stretch.
  const found = new Uint32Array(vertexIndices.length);
  let foundCount = 0;
  const add = (corner: number) => {
    if (isFound[corner]) return;
    isFound[corner] = 1;
    found[foundCount++] = corner;
  };

  const parts: Uint32Array[] = [];
  for (let seed = 0; seed < vertexIndices.length; seed++) {
    if (isFound[seed]) continue;
    const start = foundCount;
    add(seed);
    for (let i = start; i < foundCount; i++) {
      const vertex = dense.indices[found[i]];
      // Expanding a vertex once is enough, as that adds all triangles around it. Repeating it for
      // each of its corners would make crowded vertices slow.
      if (isVertexDone[vertex]) continue;
      isVertexDone[vertex] = 1;
      for (let k = offsets[vertex]; k < offsets[vertex + 1]; k++) {
        const corner = items[k];
        const triangleStart = corner - (corner % 3);
        for (let other = triangleStart; other < triangleStart + 3; other++) if (other !== corner) add(other);
      }
    }
    parts.push(found.subarray(start, foundCount));
  }
  return parts;
}

/** Lets the outermost corner in each of the six axis directions vote on whether the normals point inward. */
function facesInward(vertices: Float32Array, normals: Float32Array, corners: Uint32Array): boolean {
  let inwardVotes = 0;
  for (const side of [1, -1]) {
    for (let axis = 0; axis < 3; axis++) {
      let extreme = 3 * corners[0] + axis;
      for (const corner of corners) {
        const i = 3 * corner + axis;
        const lead = side * (vertices[i] - vertices[extreme]);
        // Among corners equally far out, the one whose normal leans most along the axis decides; a
        // normal at right angles to it would say nothing.
        if (lead > 0 || (lead === 0 && Math.abs(normals[i]) > Math.abs(normals[extreme]))) extreme = i;
      }
      if (side * normals[extreme] < 0) inwardVotes++;
    }
  }
  // At least four of the six must agree. A flat sheet facing +z gets one inward vote, from the -z
  // direction, and stays as it is.
  return inwardVotes > 3;
}
