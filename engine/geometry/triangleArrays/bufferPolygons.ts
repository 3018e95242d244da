import type { QeltBufferGeometry } from "./bufferGeometry";
import type { CornerArray } from "./cornerArrays";
import { createValidArrayOfIndices, getNextCorner, groupByIndex, toDenseIndices } from "./cornerIndices";

/** In polygons whose triangles have more corners, edges are found by hash; in smaller ones a scan is faster. */
const MAX_SCANNED_CORNERS = 300;

/** The outline of a polygon, from its triangles as arrays of three keys. */
export function getNgonVerticesFromTriangulation<T>(triangles: readonly (readonly T[])[]): T[] {
  return getOutline(triangles.flatMap((triangle) => [...triangle]));
}

/**
 * The outline of a polygon, from the keys of its triangles' corners. It follows their winding and begins at the
 * start of the first outer edge; where the polygon has a hole, it is the loop with that edge.
 */
export function getOutline<T>(keys: readonly T[]): T[] {
  return keys.length <= 3 ? keys.slice() : chainEdges(keys, getOuterEdges(keys));
}

/** The outline of a polygon, or null when no single loop runs around it: it has holes or parts, or touches itself. */
export function getSimpleOutline<T>(keys: readonly T[]): T[] | null {
  if (keys.length <= 3) return keys.slice();
  const edges = getOuterEdges(keys);
  const outline = chainEdges(keys, edges);
  return edges.length > 0 && new Set(outline).size === edges.length ? outline : null;
}

/** Follows edges from the first one on, for as long as each leads to another. */
function chainEdges<T>(keys: readonly T[], [firstEdge, ...edges]: readonly number[]): T[] {
  let edge: number | undefined = firstEdge;
  const takeEdgeFrom = keys.length > MAX_SCANNED_CORNERS ? hashEdges(keys, edges) : scanEdges(keys, edges);
  const ends: T[] = [];
  while (edge !== undefined) {
    const end = keys[getNextCorner(edge)];
    ends.push(end);
    edge = takeEdgeFrom(end);
  }
  // The loop closes at the start of its first edge, which is thus the last end.
  return [...ends.slice(-1), ...ends.slice(0, -1)];
}

/** Finds and takes the first remaining edge that starts at a key. */
type EdgeTaker<T> = (start: T) => number | undefined;

function scanEdges<T>(keys: readonly T[], edges: number[]): EdgeTaker<T> {
  return (start) => {
    const place = edges.findIndex((edge) => keys[edge] === start);
    return place < 0 ? undefined : edges.splice(place, 1)[0];
  };
}

function hashEdges<T>(keys: readonly T[], edges: readonly number[]): EdgeTaker<T> {
  const edgesByStart = new Map<T, number[]>();
  for (const edge of edges.toReversed()) {
    const siblings = edgesByStart.get(keys[edge]);
    if (siblings) siblings.push(edge);
    else edgesByStart.set(keys[edge], [edge]);
  }
  return (start) => edgesByStart.get(start)?.pop();
}

/** The edges that are left when those between the same two keys have cancelled each other in pairs. */
function getOuterEdges<T>(keys: readonly T[]): number[] {
  if (keys.length > MAX_SCANNED_CORNERS) return getOuterEdgesByHash(keys);
  const edges: number[] = [];
  for (let edge = 0; edge < keys.length; edge++) {
    const start = keys[edge];
    const end = keys[getNextCorner(edge)];
    const twin = edges.findIndex((other) => {
      const otherStart = keys[other];
      const otherEnd = keys[getNextCorner(other)];
      return (otherStart === end && otherEnd === start) || (otherStart === start && otherEnd === end);
    });
    if (twin < 0) edges.push(edge);
    else edges.splice(twin, 1);
  }
  return edges;
}

function getOuterEdgesByHash<T>(keys: readonly T[]): number[] {
  const numbers = new Map<T, number>();
  for (const key of keys) if (!numbers.has(key)) numbers.set(key, numbers.size);
  const isOuter = new Uint8Array(keys.length);
  const lastEdges = new Map<number, number>();
  for (let edge = 0; edge < keys.length; edge++) {
    const start = numbers.get(keys[edge]) as number;
    const end = numbers.get(keys[getNextCorner(edge)]) as number;
    const pair = Math.min(start, end) * numbers.size + Math.max(start, end);
    const twin = lastEdges.get(pair);
    if (twin !== undefined && isOuter[twin]) {
      isOuter[twin] = 0;
    } else {
      isOuter[edge] = 1;
      lastEdges.set(pair, edge);
    }
  }
  const edges: number[] = [];
  for (let edge = 0; edge < keys.length; edge++) if (isOuter[edge]) edges.push(edge);
  return edges;
}

/** The values that a per-corner array has at the corners of some triangles. */
export function getCornerValues(values: ArrayLike<number>, triangles: readonly number[]): number[] {
  const result: number[] = [];
  for (const triangle of triangles) {
    result.push(values[3 * triangle], values[3 * triangle + 1], values[3 * triangle + 2]);
  }
  return result;
}

export function getFullTriangulations(
  geometry: QeltBufferGeometry,
  reportImplicitTriangles: boolean,
): number[][] {
  const polygons = geometry.triangulations?.slice() ?? [];
  const groupCount = polygons.length;
  const triangleCount = geometry.getFacesLength();
  const isGrouped = new Uint8Array(triangleCount);
  for (const group of polygons) for (const triangle of group) isGrouped[triangle] = 1;
  for (let triangle = 0; triangle < triangleCount; triangle++) {
    if (!isGrouped[triangle]) polygons.push([triangle]);
  }
  if (reportImplicitTriangles && groupCount > 0 && polygons.length > groupCount) {
    console.error("implicit triangle");
  }
  return polygons;
}

export function getIndicesFromNgons(geometry: QeltBufferGeometry): Uint32Array {
  const { vertexIndices } = geometry;
  if (!vertexIndices?.length) return new Uint32Array();
  const { indices, count } = toDenseIndices(vertexIndices);
  const result = new Uint32Array(indices.length);
  const isNumbered = new Uint8Array(indices.length);
  const lastGroup = new Int32Array(count).fill(-1);
  const numberInGroup = new Uint32Array(count);
  let nextNumber = 0;
  geometry.triangulations?.forEach((triangles, group) => {
    for (const triangle of triangles) {
      for (let corner = 3 * triangle; corner < 3 * triangle + 3; corner++) {
        const vertex = indices[corner];
        if (lastGroup[vertex] !== group) {
          lastGroup[vertex] = group;
          numberInGroup[vertex] = nextNumber++;
        }
        result[corner] = numberInGroup[vertex];
        isNumbered[corner] = 1;
      }
    }
  });
  for (let corner = 0; corner < result.length; corner++) {
    if (!isNumbered[corner]) result[corner] = nextNumber++;
  }
  return result;
}

/**
 * Turns a per-corner array into one value per distinct index and an array of indices into it: one per corner or,
 * with polygons, the outline of each polygon after the other.
 */
export function reduceArrayUsingIndices<A extends CornerArray>(
  indices: ArrayLike<number>,
  elementArray: A,
  dimensionOfOneElement: number,
  triangulations?: readonly (readonly number[])[] | null,
): [values: A, indices: Uint32Array] {
  const places = createValidArrayOfIndices(indices);
  const count = places.reduce((max, place) => Math.max(max, place), -1) + 1;
  const width = dimensionOfOneElement;
  const values = elementArray.slice(0, count * width) as A;
  for (let corner = 0; corner < places.length; corner++) {
    for (let k = 0; k < width; k++) values[places[corner] * width + k] = elementArray[corner * width + k];
  }
  const outlines = triangulations?.flatMap((triangles) => getOutline(getCornerValues(places, triangles)));
  return [values, outlines ? Uint32Array.from(outlines) : places];
}

export interface EdgeCache {
  readonly revision: number;
  readonly edges: Uint32Array;
}

export function getEdgeArray(geometry: QeltBufferGeometry): Uint32Array {
  if (geometry.edgeCache?.revision !== geometry.revision) {
    const edges = geometry.hasVertexIndices() ? getPolygonEdges(geometry) : getTriangleEdges(geometry);
    geometry.edgeCache = { revision: geometry.revision, edges };
  }
  return geometry.edgeCache.edges;
}

function getTriangleEdges(geometry: QeltBufferGeometry): Uint32Array {
  const edges = new Uint32Array(2 * geometry.getVerticesLength());
  for (let corner = 0; 2 * corner < edges.length; corner++) {
    edges[2 * corner] = corner;
    edges[2 * corner + 1] = getNextCorner(corner);
  }
  return edges;
}

function getPolygonEdges(geometry: QeltBufferGeometry): Uint32Array {
  const { indices, count } = toDenseIndices(geometry.vertexIndices ?? []);
  const lowEnds = new Uint32Array(indices.length);
  const highEnds = new Uint32Array(indices.length);
  let edgeCount = 0;
  for (const triangles of getFullTriangulations(geometry, true)) {
    const vertices = getCornerValues(indices, triangles);
    for (const edge of triangles.length === 1 ? [0, 1, 2] : getOuterEdges(vertices)) {
      const [start, end] = [vertices[edge], vertices[getNextCorner(edge)]];
      lowEnds[edgeCount] = Math.min(start, end);
      highEnds[edgeCount++] = Math.max(start, end);
    }
  }

  const lastCorner = new Uint32Array(count);
  for (let corner = 0; corner < indices.length; corner++) lastCorner[indices[corner]] = corner;
  // Edges are sorted by the first appearance of their lower end; one that two polygons share is listed once.
  const lowRanks = createValidArrayOfIndices(lowEnds.subarray(0, edgeCount));
  const lastLowEnd = new Int32Array(count).fill(-1);
  const edges = new Uint32Array(2 * edgeCount);
  let length = 0;
  for (const edge of groupByIndex({ indices: lowRanks, count: edgeCount }).items) {
    const [low, high] = [lowEnds[edge], highEnds[edge]];
    if (lastLowEnd[high] === low) continue;
    lastLowEnd[high] = low;
    edges[length++] = lastCorner[low];
    edges[length++] = lastCorner[high];
  }
  return edges.slice(0, length);
}
