import { Box3, type Matrix4, Vector2, type Vector2Like, Vector3 } from "../../core/math";
import { getLookQuaternion, getOrientedAngle } from "../../core/math/mathHelpers";
import { UV_TYPE } from "../geometry";
import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import { getFaceGroupBoundaries } from "../polygonMesh/faceGroupBoundaries";
import type { Vertex } from "../polygonMesh/vertex";
import { convexHull } from "../tools/convexHull";
import { KDTTree, type TreeTriangle } from "../tools/kdtTree";
import { type FaceData, getLoopCascadeFaces } from "../tools/loops";
import {
  hasCrossingBorder,
  hasEdgeIntersection,
  hasVertexInFace,
  takeCrossingFaces,
} from "./islandCrossings";
import {
  getTriangleSeparation,
  IslandsIntersectionDetail,
  isIntersecting,
  type UVTriangle,
} from "./islandOverlap";

/** What is derived from the faces of an island and from where its vertices are. */
interface Structures {
  edges: Set<Edge>;
  uvTriangles: readonly TreeTriangle[];
  triangles: readonly UVTriangle[];
  convexHull: readonly Vector2[];
  boundaryCascade: readonly FaceData<Vector2>[];
  kdtTree: KDTTree<TreeTriangle> | null;
}

const { CONVEX, TRIANGLE, AABB } = IslandsIntersectionDetail;
const UP = new Vector3(0, 0, 1);
/**
 * The turns that are tried to make a box small. They go around many times; as quarter turns give the same box, they are
 * less than 0.007 apart.
 */
const TRIAL_TURNS = Array.from({ length: 360 }, (_, i) => {
  const angle = i / (2 * Math.PI);
  return { cos: Math.cos(angle), sin: Math.sin(angle) };
});
const TREE_DEPTH = 40;

const toPoint = ({ x, y }: Vector2Like) => new Vector2(x, y);

/**
 * A connected piece of a UV mesh. Its vertices are those of the mesh, so to turn, scale or move the island is to move
 * the texture coordinates themselves. Initialise the structures again afterwards.
 */
export class Island {
  static readonly hasEdgeIntersection = hasEdgeIntersection;

  faces: ReadonlySet<Face> = new Set();
  readonly min = new Vector2(Number.MAX_VALUE, Number.MAX_VALUE);
  readonly max = new Vector2(-Number.MAX_VALUE, -Number.MAX_VALUE);
  /** Where the overlap tests take the island to be. */
  readonly position = new Vector2();
  private detail: IslandsIntersectionDetail = AABB;
  /** Each is created lazily: packing needs none of them. */
  private structures: Partial<Structures> = {};

  constructor(readonly vertices: readonly Vertex[]) {}

  initStructures(detail: IslandsIntersectionDetail): void {
    this.min.setScalar(Number.MAX_VALUE);
    this.max.setScalar(-Number.MAX_VALUE);
    for (const { x, y } of this.vertices) {
      this.min.set(Math.min(this.min.x, x), Math.min(this.min.y, y));
      this.max.set(Math.max(this.max.x, x), Math.max(this.max.y, y));
    }
    this.faces = getFaces(this.vertices);
    this.detail = detail;
    this.structures = {};
  }

  // Structures for each level of detail

  private derive<K extends keyof Structures>(key: K, create: () => Structures[K]): Structures[K] {
    this.structures[key] ??= create();
    return this.structures[key] as Structures[K];
  }

  get edges(): Set<Edge> {
    return this.derive("edges", () => new Set([...this.faces].flatMap((face) => face.edges)));
  }

  private get uvTriangles(): readonly TreeTriangle[] {
    return this.derive("uvTriangles", () => [...this.faces].flatMap(getTriangles));
  }

  get triangles(): readonly UVTriangle[] {
    return this.derive("triangles", () => this.uvTriangles.map(({ vertices }) => vertices.map(toPoint)));
  }

  get convexHull(): readonly Vector2[] {
    return this.derive("convexHull", () =>
      this.detail < CONVEX ? [] : convexHull(this.vertices.map(toPoint)),
    );
  }

  /** The outlines with their holes; none when one crosses itself. */
  get boundaryCascade(): readonly FaceData<Vector2>[] {
    return this.derive("boundaryCascade", () => {
      if (this.detail < TRIANGLE || this.hasSelfIntersections(true)) return [];
      const loops = getFaceGroupBoundaries(this.faces).map((loop) => loop.map(toPoint));
      return getLoopCascadeFaces(loops, true);
    });
  }

  get kdtTree(): KDTTree<TreeTriangle> | null {
    return this.derive("kdtTree", () => {
      if (this.detail < TRIANGLE) return null;
      const { min, max } = this;
      const box = new Box3(new Vector3(min.x, min.y, -1), new Vector3(max.x, max.y, 1));
      return new KDTTree(this.uvTriangles, TREE_DEPTH, box);
    });
  }

  // Overlaps

  /** Whether the island overlaps itself or, with `boundaryOnly`, a border of it crosses itself. */
  hasSelfIntersections(boundaryOnly = false): boolean {
    if (hasCrossingBorder(this.faces)) return true;
    return !boundaryOnly && (hasVertexInFace(this.vertices, this.faces) || hasEdgeIntersection(this.edges));
  }

  /** The faces at edges that cross others, which leave the island's edges. */
  getSelfIntersections(): Set<Face> {
    return takeCrossingFaces(this.edges);
  }

  getTriangleSeparation(triangle: UVTriangle, other: Island, separation: number): boolean {
    return getTriangleSeparation(triangle, other, separation);
  }

  isIntersecting(
    other: Island,
    separation: number,
    precise: boolean,
    detail: IslandsIntersectionDetail,
  ): boolean {
    return isIntersecting(this, other, separation, precise, detail);
  }

  // Moving

  /** Turns the island so that the box around it is small. */
  alignToMinAABB(): void {
    const hull = convexHull([...this.vertices]);
    let [best] = TRIAL_TURNS;
    let smallestArea = Number.MAX_VALUE;
    for (const turn of TRIAL_TURNS) {
      const { cos, sin } = turn;
      const area = getExtent(hull, cos, sin) * getExtent(hull, -sin, cos);
      if (area < smallestArea) {
        smallestArea = area;
        best = turn;
      }
    }
    this.rotate(best.cos, -best.sin);
  }

  /** Turns the island so that v grows upwards on its mesh, as seen from the front. */
  alignToWorld(): void {
    const [face] = this.faces;
    const meshFace = face?.getAssociatedFace(UV_TYPE.STRUCTURED);
    if (!meshFace) return;
    const normal = new Vector3();
    for (const uvFace of this.faces) {
      const linked = uvFace.getAssociatedFace(UV_TYPE.STRUCTURED);
      if (linked) normal.add(linked.getNormal());
    }
    normal.normalize();
    const { x, y } = getFirstDirection(face);
    const direction = new Vector3(0, x, y).applyQuaternion(getLookQuaternion(normal, UP));
    const angle = getOrientedAngle(direction, getFirstDirection(meshFace), normal);
    this.rotate(Math.cos(angle), Math.sin(angle));
  }

  private rotate(cos: number, sin: number): void {
    for (const vertex of this.vertices) {
      const { x, y } = vertex;
      vertex.x = x * cos - y * sin;
      vertex.y = x * sin + y * cos;
    }
  }

  scale(factor: number): void {
    for (const vertex of this.vertices) vertex.multiplyScalar(factor);
  }

  // Measures

  getBoxWidth(): number {
    return this.max.x - this.min.x;
  }

  getBoxHeight(): number {
    return this.max.y - this.min.y;
  }

  getBoxArea(): number {
    return this.getBoxWidth() * this.getBoxHeight();
  }

  getFaceArea(): number {
    let area = 0;
    for (const face of this.faces) area += face.getSurfaceArea();
    return area;
  }

  /** The area of the mesh's own faces, after the matrix. */
  getFaceAreaGeometric(matrix?: Matrix4 | null): number {
    let area = 0;
    for (const face of this.faces) {
      const meshFace = face.getAssociatedFace(UV_TYPE.STRUCTURED);
      if (!meshFace) console.error("Dissociated UV face detected while UV packing (-normalize)", face);
      else area += matrix ? meshFace.getSurfaceAreaWithMatrix(matrix) : meshFace.getSurfaceArea();
    }
    return area;
  }
}

/** The faces at some vertices: the first face of each, and those around it. */
function getFaces(vertices: readonly Vertex[]): Set<Face> {
  const faces = new Set<Face>();
  const visited = new Set<Vertex>();
  for (const vertex of vertices) {
    if (vertex.faces.length === 0) continue;
    const [first] = vertex.faces;
    faces.add(first);
    for (const corner of first.vertices) {
      if (visited.has(corner)) continue;
      visited.add(corner);
      for (const face of corner.faces) faces.add(face);
    }
  }
  return faces;
}

function getTriangles(face: Face): TreeTriangle[] {
  const { vertices } = face;
  return face
    .getTriangulatedIndices()
    .map(([a, b, c]) => ({ vertices: [vertices[a], vertices[b], vertices[c]] }));
}

/** How far points reach along an axis. */
function getExtent(points: readonly Vector2Like[], x: number, y: number): number {
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (const point of points) {
    const distance = point.x * x + point.y * y;
    if (distance < min) min = distance;
    if (distance > max) max = distance;
  }
  return max - min;
}

/** The unit vector from the first corner of a face to the second. */
function getFirstDirection({ vertices: [start, end] }: Face): Vector3 {
  return new Vector3().subVectors(end, start).normalize();
}
