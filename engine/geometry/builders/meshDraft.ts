import type { Vector3Like } from "../../core/math";
import { UV_TYPE } from "../geometry";
import { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import { gatherElements } from "../triangleArrays/cornerArrays";
import { createValidArrayOfIndices } from "../triangleArrays/cornerIndices";

/** How the corners of a finished mesh follow from the points of its draft. */
export interface CornerRules {
  /** Whether corners at one place get one normal, as on a smooth surface, or each that of its own point. */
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
  private cornerCount = 0;
  private hasMergedPoints = false;

  /** The counts are exact. */
  constructor(pointCount: number, triangleCount: number) {
    this.positions = new Float32Array(3 * pointCount);
    this.normals = new Float32Array(3 * pointCount);
    this.uvs = new Float32Array(2 * pointCount);
    this.mergedPoints = new Uint32Array(pointCount).map((_, point) => point);
    this.mergedUvs = this.mergedPoints.slice();
    this.corners = new Uint32Array(3 * triangleCount);
  }

  /** Answers the number of the point; they count from 0. */
  addPoint({ x, y, z }: Vector3Like, normal: Vector3Like, u: number, v: number): number {
    const point = this.pointCount++;
    this.positions.set([x, y, z], 3 * point);
    this.normals.set([normal.x, normal.y, normal.z], 3 * point);
    this.uvs.set([u, v], 2 * point);
    return point;
  }

  /** Adds a polygon as the points of its triangles, three by three. */
  addPolygon(corners: readonly number[]): void {
    const firstTriangle = this.cornerCount / 3;
    this.corners.set(corners, this.cornerCount);
    this.cornerCount += corners.length;
    this.polygons.push(Array.from({ length: corners.length / 3 }, (_, i) => firstTriangle + i));
  }

  addQuad(a: number, b: number, c: number, d: number): void {
    this.addPolygon([a, b, c, a, c, d]);
  }

  /** Lets another point, which is at the same place, stand for both. */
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
    const vertices = corners.map((point) => follow(this.mergedPoints, point));
    const gather = (source: Float32Array, points: Uint32Array, width: number) =>
      gatherElements(source, points, width, new Float32Array(points.length * width));

    const geometry = new QeltBufferGeometry();
    geometry.vertices = gather(this.positions, vertices, 3);
    geometry.normals = gather(this.normals, rules.normals === "merged" ? vertices : corners, 3);
    geometry.vertexIndices = this.hasMergedPoints ? createValidArrayOfIndices(vertices) : vertices;
    geometry.triangulations = this.polygons;
    if (createUVs) {
      const uvIds = corners.map((point) => follow(this.mergedUvs, point));
      geometry.uvs.set(UV_TYPE.TEXCOORD0, gather(this.uvs, corners, 2));
      geometry.uvIndices.set(
        UV_TYPE.TEXCOORD0,
        rules.uvIds === "compact" ? createValidArrayOfIndices(uvIds) : uvIds,
      );
    }
    return geometry;
  }
}

function follow(merged: Uint32Array, point: number): number {
  while (merged[point] !== point) point = merged[point];
  return point;
}
