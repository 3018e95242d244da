import { Vector2, Vector3 } from "../../../core/math";
import { convexHull } from "../../../geometry/tools/convexHull";
import { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import { gatherElements } from "../../../geometry/triangleArrays/cornerArrays";
import { type DecalFrame, findNearestTriangle, readTriangle } from "./decalFrame";

// The decals module, which `WebAssemblyModuleDecals` loads on first use.

/** Values per triangle corner. The joints and weights are empty for a target without a skin. */
export interface DecalMesh {
  readonly positions: Float32Array;
  readonly normals: Float32Array;
  readonly uvs: Float32Array;
  readonly joints: Uint16Array;
  readonly weights: Float32Array;
}

/** Triangles that turn further from the decal's normal, about 89.4 degrees, would only show streaks. */
const MIN_FACING = 0.01;
/** Corners this close, as a share of the decal's width, are one vertex. */
const WELD_SHARE = 1e-5;

/** A part of a triangle: a convex polygon whose corners are weights of the triangle's corners. */
type Polygon = readonly Vector3[];

const WHOLE_TRIANGLE: Polygon = [new Vector3(1, 0, 0), new Vector3(0, 1, 0), new Vector3(0, 0, 1)];

interface Piece {
  readonly triangle: number;
  readonly polygon: Polygon;
}

/**
 * Cuts out what a convex outline covers of the target, seen along the frame's normal, and keeps the connected part that is
 * nearest to the frame's origin. The outline is x, y pairs in the unit square, which are the decal's UVs.
 */
export function generateDecal(
  target: QeltBufferGeometry,
  frame: DecalFrame,
  outline: Float32Array,
): DecalMesh {
  const projector = new Projector(frame, outline);
  const pieces: Piece[] = [];
  for (let triangle = 0, count = target.getFacesLength(); triangle < count; triangle++) {
    const polygon = projector.clip(target.vertices, triangle);
    if (polygon) pieces.push({ triangle, polygon });
  }
  const patch = new Patch(target, pieces, frame.left.length() * WELD_SHARE);
  const kept = patch.getConnectedPieces(findNearestTriangle(patch.vertices, frame.origin));
  const liftDirections = patch.getVertexNormals(kept);

  const cornerCount = kept.reduce((count, piece) => count + 3 * (pieces[piece].polygon.length - 2), 0);
  const skinSize = target.hasJointData() ? 4 * cornerCount : 0;
  const mesh: DecalMesh = {
    positions: new Float32Array(3 * cornerCount),
    normals: new Float32Array(3 * cornerCount),
    uvs: new Float32Array(2 * cornerCount),
    joints: new Uint16Array(skinSize),
    weights: new Float32Array(skinSize),
  };
  const [position, direction, uv] = [new Vector3(), new Vector3(), new Vector2()];
  let corner = 0;
  const addCorner = (piece: number, shares: Vector3) => {
    projector.project(blend(patch.vertices, piece, shares, position), uv).toArray(mesh.uvs, 2 * corner);
    position.addScaledVector(blend(liftDirections, piece, shares, direction).normalize(), frame.offset);
    position.toArray(mesh.positions, 3 * corner);
    blend(patch.normals, piece, shares, direction)
      .normalize()
      .toArray(mesh.normals, 3 * corner);
    if (skinSize > 0) blendSkin(target, pieces[piece].triangle, shares, mesh, corner);
    corner++;
  };
  for (const piece of kept) {
    const { polygon } = pieces[piece];
    for (let i = 2; i < polygon.length; i++) {
      addCorner(piece, polygon[0]);
      addCorner(piece, polygon[i - 1]);
      addCorner(piece, polygon[i]);
    }
  }
  return mesh;
}

/** Maps positions to the decal's UVs, and clips triangles to its outline there. */
class Projector {
  private readonly origin: Vector3;
  private readonly alongU: Vector3;
  private readonly alongV: Vector3;
  private readonly normal: Vector3;
  /** The sides of the outline. A point is inside one where x * u + y * v + z is positive. */
  private readonly sides: Vector3[];
  /** Half the size of the largest square around the middle that the outline contains. */
  private readonly innerReach: number;
  private readonly uvs = [new Vector2(), new Vector2(), new Vector2()] as const;
  private readonly scratch = new Vector3();

  constructor({ origin, left, up }: DecalFrame, outline: Float32Array) {
    this.origin = origin;
    this.alongU = left.clone().divideScalar(2 * left.lengthSq());
    this.alongV = up.clone().divideScalar(2 * up.lengthSq());
    this.normal = left.clone().cross(up).normalize();
    // Rounding can turn a tiny side of the outline any way, but not one of its hull.
    const hull = convexHull(
      Array.from({ length: outline.length / 2 }, (_, i) => new Vector2().fromArray(outline, 2 * i)),
    );
    this.sides = hull.map((a, i) => {
      const b = hull[(i + 1) % hull.length];
      return new Vector3(a.y - b.y, b.x - a.x, a.x * b.y - a.y * b.x);
    });
    this.innerReach = Math.min(
      ...this.sides.map((side) => getHeight(side, MIDDLE) / (Math.abs(side.x) + Math.abs(side.y))),
    );
  }

  project(position: Vector3, uv: Vector2): Vector2 {
    const offset = this.scratch.subVectors(position, this.origin);
    return uv.set(offset.dot(this.alongU) + 0.5, offset.dot(this.alongV) + 0.5);
  }

  /** Returns the part of a triangle inside the outline; null when there is none, or when it faces away. */
  clip(vertices: Float32Array, triangle: number): Polygon | null {
    const corners = readTriangle(vertices, triangle);
    const a = this.project(corners[0], this.uvs[0]);
    const b = this.project(corners[1], this.uvs[1]);
    const c = this.project(corners[2], this.uvs[2]);
    const [minU, maxU] = [Math.min(a.x, b.x, c.x), Math.max(a.x, b.x, c.x)];
    const [minV, maxV] = [Math.min(a.y, b.y, c.y), Math.max(a.y, b.y, c.y)];
    if (!(maxU > 0 && minU < 1 && maxV > 0 && minV < 1)) return null;
    const area = corners[1].sub(corners[0]).cross(corners[2].sub(corners[0]));
    if (!(area.dot(this.normal) > MIN_FACING * area.length())) return null;
    if (Math.max(maxU - 0.5, 0.5 - minU, maxV - 0.5, 0.5 - minV) <= this.innerReach) return WHOLE_TRIANGLE;

    let polygon = WHOLE_TRIANGLE;
    for (const side of this.sides) {
      const heights = this.scratch.set(getHeight(side, a), getHeight(side, b), getHeight(side, c));
      if (Math.min(heights.x, heights.y, heights.z) < 0) polygon = clipPolygon(polygon, heights);
      if (polygon.length < 3) return null;
    }
    return polygon;
  }
}

const MIDDLE = new Vector2(0.5, 0.5);

const getHeight = (side: Vector3, { x, y }: Vector2) => side.x * x + side.y * y + side.z;

/** Keeps the part of a polygon above a line, given the heights of the triangle's corners above that line. */
function clipPolygon(polygon: Polygon, heights: Vector3): Polygon {
  const result: Vector3[] = [];
  polygon.forEach((corner, i) => {
    const next = polygon[(i + 1) % polygon.length];
    const [height, nextHeight] = [corner.dot(heights), next.dot(heights)];
    if (height >= 0) result.push(corner);
    if (height * nextHeight < 0) result.push(corner.clone().lerp(next, height / (height - nextHeight)));
  });
  return result;
}

/** The whole triangles that the outline touches, one per piece, joined where their corners meet. */
class Patch {
  readonly vertices: Float32Array;
  readonly normals: Float32Array;
  private readonly vertexIds: Uint32Array;

  constructor(target: QeltBufferGeometry, pieces: readonly Piece[], tolerance: number) {
    const triangles = pieces.map(({ triangle }) => triangle);
    const gather = (values: Float32Array) =>
      gatherElements(values, triangles, 9, new Float32Array(9 * pieces.length));
    const patch = new QeltBufferGeometry();
    this.vertices = patch.vertices = gather(target.vertices);
    if (target.normals?.length) patch.normals = gather(target.normals);
    else patch.computeNormals();
    this.normals = patch.normals!;
    // By position, not by the target's ids: imported meshes are split along every seam and hard edge.
    patch.vertices = this.vertices.map((value) => Math.round(value / tolerance));
    patch.createVertexIndices();
    this.vertexIds = patch.vertexIndices!;
  }

  /** Returns the pieces that are connected to one of them, in order. */
  getConnectedPieces(seed: number): number[] {
    const { vertexIds } = this;
    const parents = vertexIds.map((_, id) => id);
    const findRoot = (corner: number) => {
      let id = vertexIds[corner];
      while (parents[id] !== id) id = parents[id] = parents[parents[id]];
      return id;
    };
    for (let corner = 0; corner < vertexIds.length; corner++)
      parents[findRoot(corner)] = findRoot(corner - (corner % 3));
    const pieces: number[] = [];
    for (let piece = 0; seed >= 0 && piece < vertexIds.length / 3; piece++) {
      if (findRoot(3 * piece) === findRoot(3 * seed)) pieces.push(piece);
    }
    return pieces;
  }

  /** Returns for every corner the mean normal of its vertex, along which the decal rises without tearing at hard edges. */
  getVertexNormals(pieces: readonly number[]): Float32Array {
    const { vertexIds, normals } = this;
    const sums = new Float32Array(normals.length);
    const [sum, normal] = [new Vector3(), new Vector3()];
    for (const piece of pieces) {
      for (let corner = 3 * piece; corner < 3 * piece + 3; corner++) {
        const i = 3 * vertexIds[corner];
        sum
          .fromArray(sums, i)
          .add(normal.fromArray(normals, 3 * corner))
          .toArray(sums, i);
      }
    }
    for (let i = 0; i < sums.length; i += 3) sum.fromArray(sums, i).normalize().toArray(sums, i);
    return gatherElements(sums, vertexIds, 3, new Float32Array(normals.length));
  }
}

/** Interpolates the vectors at a triangle's corners. */
function blend(vectors: Float32Array, triangle: number, { x, y, z }: Vector3, result: Vector3): Vector3 {
  const [a, b, c] = readTriangle(vectors, triangle);
  return result.copy(a).multiplyScalar(x).addScaledVector(b, y).addScaledVector(c, z);
}

/** Gives a corner the four joints that weigh most at a point of one of the target's triangles. */
function blendSkin(
  target: QeltBufferGeometry,
  triangle: number,
  shares: Vector3,
  mesh: DecalMesh,
  corner: number,
): void {
  const [joints, jointWeights] = [target.joints!, target.jointWeights!]; // the target has a skin
  const weights = new Map<number, number>();
  for (let i = 0; i < 12; i++) {
    const joint = joints[12 * triangle + i];
    const weight = jointWeights[12 * triangle + i] * shares.getComponent(i >> 2);
    if (weight > 0) weights.set(joint, (weights.get(joint) ?? 0) + weight);
  }
  const strongest = [...weights].sort((a, b) => b[1] - a[1]).slice(0, 4);
  const total = strongest.reduce((sum, [, weight]) => sum + weight, 0);
  strongest.forEach(([joint, weight], i) => {
    mesh.joints[4 * corner + i] = joint;
    mesh.weights[4 * corner + i] = weight / total;
  });
}
