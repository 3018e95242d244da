import type { Vector3Like } from "../../core/math";
import { UV_TYPE } from "../geometry";
import { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";

type Triangle = readonly [a: number, b: number, c: number];

/** How the corners of a finished mesh follow from the points of its draft. */
export interface CornerRules {
  /** Whether corners at one position get one normal, as on a smooth surface, or each that of its own point. */
  readonly normals: "merged" | "own";
  /** Whether UV vertices have the numbers of their points or count by first appearance. */
  readonly uvIds: "raw" | "compact";
}

/**
 * The points and polygons of a primitive as its builder lays them out. Sides of a shape have borders of their own
 * here; those that meet are merged, while their UVs stay apart.
 */
export class MeshDraft {
  private readonly positions: Float32Array;
  private readonly normals: Float32Array;
  private readonly uvs: Float32Array;
  /** For every point the one that it was merged into, which may have been merged on; for others, themselves. */
  private readonly mergedPoints: Uint32Array;
  private readonly mergedUvs: Uint32Array;
  private readonly corners: Uint32Array;
  private readonly polygons: number[][] = [];
  private pointCount = 0;
  private triangleCount = 0;
  private hasMergedPoints = false;

  /** The counts are exact. */
  constructor(pointCount: number, triangleCount: number) {
    this.positions = new Float32Array(3 * pointCount);
    this.normals = new Float32Array(3 * pointCount);
    this.uvs = new Float32Array(2 * pointCount);
    this.mergedPoints = new Uint32Array(pointCount);
    this.mergedUvs = new Uint32Array(pointCount);
    this.corners = new Uint32Array(3 * triangleCount);
  }

  /** The number that the next point gets; they count from 0. */
  get nextPoint(): number {
    return this.pointCount;
  }

  /** Returns the number of the point. */
  addPoint(position: Vector3Like, normal: Vector3Like, u: number, v: number): number {
    const point = this.pointCount++;
    const { positions, normals, uvs } = this;
    positions[3 * point] = position.x;
    positions[3 * point + 1] = position.y;
    positions[3 * point + 2] = position.z;
    normals[3 * point] = normal.x;
    normals[3 * point + 1] = normal.y;
    normals[3 * point + 2] = normal.z;
    uvs[2 * point] = u;
    uvs[2 * point + 1] = v;
    this.mergedPoints[point] = this.mergedUvs[point] = point;
    return point;
  }

  addTriangle(a: number, b: number, c: number): void {
    this.polygons.push([this.addCorners(a, b, c)]);
  }

  /** Cuts the quad from a to c. */
  addQuad(a: number, b: number, c: number, d: number): void {
    this.polygons.push([this.addCorners(a, b, c), this.addCorners(a, c, d)]);
  }

  /** Adds a polygon of two triangles whose corners come in another order than `addQuad` gives them. */
  addTrianglePair(first: Triangle, second: Triangle): void {
    this.polygons.push([this.addCorners(...first), this.addCorners(...second)]);
  }

  /** Returns the number of the triangle. */
  private addCorners(a: number, b: number, c: number): number {
    const triangle = this.triangleCount++;
    this.corners[3 * triangle] = a;
    this.corners[3 * triangle + 1] = b;
    this.corners[3 * triangle + 2] = c;
    return triangle;
  }

  /** Merges this point into another one at the same position. */
  mergePoint(point: number, keptPoint: number): void {
    this.mergedPoints[point] = keptPoint;
    this.hasMergedPoints = true;
  }

  mergeUv(point: number, keptPoint: number): void {
    this.mergedUvs[point] = keptPoint;
  }

  /** Without merged points, vertices keep the numbers of their points; otherwise they count by first appearance. */
  createGeometry(rules: CornerRules, createUVs: boolean): QeltBufferGeometry {
    const { corners } = this;
    const vertices = this.hasMergedPoints ? follow(this.mergedPoints, corners) : corners.slice();
    const geometry = new QeltBufferGeometry();
    geometry.vertices = gatherVectors(this.positions, vertices);
    geometry.normals = gatherVectors(this.normals, rules.normals === "merged" ? vertices : corners);
    geometry.vertexIndices = this.hasMergedPoints ? renumber(vertices, this.pointCount) : vertices;
    geometry.triangulations = this.polygons;
    if (createUVs) {
      const isCompact = rules.uvIds === "compact";
      geometry.uvs.set(UV_TYPE.TEXCOORD0, gatherPairs(this.uvs, corners));
      geometry.uvIndices.set(
        UV_TYPE.TEXCOORD0,
        isCompact ? renumber(follow(this.mergedUvs, corners), this.pointCount) : corners,
      );
    }
    return geometry;
  }
}

/** Returns the point that stands for each of the given ones. */
function follow(merged: Uint32Array, points: Uint32Array): Uint32Array {
  const kept = new Uint32Array(points.length);
  for (let i = 0; i < points.length; i++) {
    let point = points[i];
    while (merged[point] !== point) point = merged[point];
    kept[i] = point;
  }
  return kept;
}

/** Replaces point numbers, in place, by their rank of first appearance. */
function renumber(points: Uint32Array, pointCount: number): Uint32Array {
  const ranks = new Int32Array(pointCount).fill(-1);
  for (let i = 0, count = 0; i < points.length; i++) {
    if (ranks[points[i]] < 0) ranks[points[i]] = count++;
    points[i] = ranks[points[i]];
  }
  return points;
}

// Unrolled, because shapes are rebuilt while a slider is dragged.

function gatherVectors(source: Float32Array, points: Uint32Array): Float32Array {
  const values = new Float32Array(3 * points.length);
  for (let i = 0; i < points.length; i++) {
    const from = 3 * points[i];
    values[3 * i] = source[from];
    values[3 * i + 1] = source[from + 1];
    values[3 * i + 2] = source[from + 2];
  }
  return values;
}

function gatherPairs(source: Float32Array, points: Uint32Array): Float32Array {
  const values = new Float32Array(2 * points.length);
  for (let i = 0; i < points.length; i++) {
    values[2 * i] = source[2 * points[i]];
    values[2 * i + 1] = source[2 * points[i] + 1];
  }
  return values;
}

/** Gives every distinct UV pair an id, in order of first appearance. */
export function numberUvPairs(uvs: Float32Array): Uint32Array {
  const ids = new Map<number, number>();
  // The bits of two floats, read as one double, make a key.
  const keys = new Float64Array(uvs.buffer, uvs.byteOffset, uvs.length / 2);
  return new Uint32Array(keys.length).map((_, corner) => {
    const id = ids.get(keys[corner]) ?? ids.size;
    if (id === ids.size) ids.set(keys[corner], id);
    return id;
  });
}
