import { type Matrix3, type Matrix4, Vector3, Vector4 } from "../../core/math";
import { createCircleUVs, getDefaultFaceUVs, type UVPair } from "../defaultFaceUvs";
import { UV_TYPE } from "../geometry";
import type { NormalTree } from "../normalTree";
import { linesIntersect } from "../tools/predicates";
import {
  getNormal,
  getProjectionsAlongNormal,
  getTangentAtTriangleVertex,
  getTriangulatedIndices,
  type IndexTriple,
} from "../triangulation";
import type { Edge } from "./edge";
import { NO_PLACE, type Placed } from "./elementSet";
import { type PackedNormals, packNormal, packNormals, unpackNormal } from "./packedNormals";
import { Vertex } from "./vertex";

export interface FaceNeighbour {
  readonly face: Face;
  /** The edge through which it neighbours. */
  readonly edge: Edge;
}

/** A face's unit normal with its area, as smooth normals weigh it. */
export interface WeightedNormal {
  readonly normal: Vector3;
  readonly weight: number;
}

/** How far from the line through its first two corners a face has to reach. */
const DEGENERATE_DISTANCE = 1e-3 / 2.1;
const DEGENERATE_AREA = 1e-10;

const toUVVertices = (uvs: readonly UVPair[]): Vertex[] => uvs.map(([u, v]) => new Vertex(u, v));

const NO_NORMALS: PackedNormals = [];
const scratchNormal = new Vector3();

let nextId = 0;

/**
 * A polygon of a mesh: a loop of corners, counter-clockwise seen from the side its normal points to, with a normal per
 * corner. `edges[i]` joins corners i and i + 1; the mesh fills them in when it adds the face.
 *
 * A face of a polygon mesh is associated with its face in the UV mesh of each set, corner for corner, and that one
 * with it.
 */
export class Face implements Placed {
  /** Shared: copy these vertices before adding them to a UV mesh. */
  static readonly defaultTriangleUvs: readonly Vertex[] = toUVVertices(getDefaultFaceUVs(3));
  static readonly defaultQuadUvs: readonly Vertex[] = toUVVertices(getDefaultFaceUVs(4));

  readonly id = nextId++;
  place = NO_PLACE;
  readonly vertices: Vertex[];
  edges: Edge[] = [];
  /** Normals stay packed until `normals` is read: as vectors they would take much of a mesh's memory. */
  private packedNormals: PackedNormals;
  private unpackedNormals: Vector3[] | null = null;
  private uvFace0: Face | null = null;
  private uvFace1: Face | null = null;
  private meshFace: Face | null = null;

  /** Takes a normal per corner or one for all; without, every corner gets the normal of the polygon. */
  constructor(vertices: readonly Vertex[], normals: readonly Vector3[] | Vector3 | null = null) {
    this.vertices = vertices.slice();
    const given = normals ?? getNormal(vertices, scratchNormal);
    this.packedNormals = given instanceof Vector3 ? packNormal(given) : packNormals(given);
  }

  /** A new face on other corners, with the same normals. */
  cloneOnto(vertices: readonly Vertex[]): Face {
    const clone = new Face(vertices, this.unpackedNormals ?? scratchNormal);
    if (!this.unpackedNormals) clone.packedNormals = this.packedNormals;
    return clone;
  }

  /** The corner normals, to read and to modify. Code that only reads a whole mesh uses `getCornerNormal`. */
  get normals(): Vector3[] {
    if (!this.unpackedNormals) {
      this.unpackedNormals = this.vertices.map((_, corner) => this.getCornerNormal(corner));
      this.packedNormals = NO_NORMALS;
    }
    return this.unpackedNormals;
  }

  getCornerNormal(corner: number, target = new Vector3()): Vector3 {
    if (this.unpackedNormals) return target.copy(this.unpackedNormals[corner]);
    return unpackNormal(this.packedNormals, corner, target);
  }

  /** Modifies the normals without leaving them unpacked. With `isPerCorner` false, one may stand for all corners. */
  private editNormals(isPerCorner: boolean, edit: (normals: Vector3[]) => void): void {
    const length = isPerCorner ? this.vertices.length : this.packedNormals.length / 3;
    const normals =
      this.unpackedNormals ?? Array.from({ length }, (_, corner) => this.getCornerNormal(corner));
    edit(normals);
    if (!this.unpackedNormals) this.packedNormals = packNormals(normals);
  }

  // Neighbours

  getNeighboursWithEdge(): FaceNeighbour[] {
    return this.edges.flatMap((edge) =>
      edge.faces.filter((face) => face !== this).map((face) => ({ face, edge })),
    );
  }

  /** The faces across the edges, in loop order; a face met through two edges is there twice. */
  getNeighbours(): Face[] {
    return this.edges.flatMap((edge) => edge.faces.filter((face) => face !== this));
  }

  getNeighboursThroughVertices(): Set<Face> {
    const neighbours = new Set(this.vertices.flatMap((vertex) => vertex.faces));
    neighbours.delete(this);
    return neighbours;
  }

  getWeightedNeighborhood(): number[] {
    return this.vertices.map((vertex) => vertex.getWeightedNeighborhood());
  }

  // Corners and edges

  getOtherVertices(vertices: readonly Vertex[]): Vertex[] {
    return this.vertices.filter((vertex) => !vertices.includes(vertex));
  }

  /** The face's other edge at a vertex. */
  getOtherEdge(vertex: Vertex, edge: Edge): Edge | null {
    return this.edges.find((other) => other !== edge && vertex.edges.includes(other)) ?? null;
  }

  getEdgeWithoutVertex(vertex: Vertex): Edge | null {
    return this.edges.find((edge) => !edge.hasVertex(vertex)) ?? null;
  }

  getVertexNotOnEdge(edge: Edge): Vertex | null {
    return this.vertices.find((vertex) => !edge.hasVertex(vertex)) ?? null;
  }

  getOppositeEdge(edge: Edge): Edge | null {
    return this.edges.find((other) => other.getCommonVertex(edge) === null) ?? null;
  }

  getEdgeToFace(face: Face): Edge | null {
    return this.edges.find((edge) => edge.faces.includes(face)) ?? null;
  }

  areVerticesAdjacent(a: Vertex, b: Vertex): boolean {
    const [i, j] = [this.vertices.indexOf(a), this.vertices.indexOf(b)];
    const distance = Math.abs(i - j);
    return i >= 0 && j >= 0 && (distance === 1 || distance === this.vertices.length - 1);
  }

  /** Whether b directly follows a in the corner loop. */
  areAdjacentVerticesInOrder(a: Vertex, b: Vertex): boolean {
    return isFollowedBy(this.vertices, a, b);
  }

  areAdjacentEdgesInOrder(a: Edge, b: Edge): boolean {
    return isFollowedBy(this.edges, a, b);
  }

  isMadeOfVertices(vertices: readonly Vertex[]): boolean {
    return (
      vertices.length === this.vertices.length && vertices.every((vertex) => this.vertices.includes(vertex))
    );
  }

  /** Whether the vertices are the corner loop, starting at any corner and in either direction. */
  isDuplicate(vertices: readonly Vertex[]): boolean {
    const count = this.vertices.length;
    if (vertices.length !== count) return false;
    const start = vertices.indexOf(this.vertices[0]);
    if (start < 0) return false;
    return (
      this.vertices.every((vertex, i) => vertex === vertices[(start + i) % count]) ||
      this.vertices.every((vertex, i) => vertex === vertices[(count + start - i) % count])
    );
  }

  /** Whether every corner of the other face lies on one of this face. */
  hasEqualVertices(face: Face): boolean {
    return face.vertices.every((other) => this.vertices.some((vertex) => vertex.isPositionEqual(other)));
  }

  // Shape

  getCenter(): Vector3 {
    const center = new Vector3();
    for (const vertex of this.vertices) center.add(vertex);
    return center.divideScalar(this.vertices.length);
  }

  getNormal(): Vector3 {
    return getNormal(this.vertices);
  }

  getNormalWithWeight(): WeightedNormal {
    return { normal: this.getNormal(), weight: this.getSurfaceArea() };
  }

  getTriangulatedIndices(): readonly IndexTriple[] {
    return getTriangulatedIndices(this.vertices);
  }

  getSurfaceArea(): number {
    return getArea(this.vertices, this.getTriangulatedIndices());
  }

  getSurfaceAreaWithMatrix(matrix: Matrix4): number {
    const corners = this.vertices.map((vertex) => new Vector3().copy(vertex).applyMatrix4(matrix));
    return getArea(corners, this.getTriangulatedIndices());
  }

  /** Whether the face is next to a line or a point. */
  isDegenerate(): boolean {
    if (this.vertices.length < 3) return true;
    const [origin, second, ...others] = this.vertices;
    const direction = new Vector3().subVectors(second, origin).normalize();
    const offset = new Vector3();
    const isThin = others.every((vertex) => {
      offset.subVectors(vertex, origin);
      return !(offset.addScaledVector(direction, -direction.dot(offset)).length() > DEGENERATE_DISTANCE);
    });
    return isThin || this.getSurfaceArea() <= DEGENERATE_AREA;
  }

  /** 1 for a flat face and less the more it is bent; -1 when its outline crosses itself. */
  getPlanarity(): number {
    const outline = getProjectionsAlongNormal(this.vertices);
    const isCrossing = outline.some((a, i) => {
      const b = outline[(i + 1) % outline.length];
      return outline.some((c, j) => j > i && linesIntersect(a, b, c, outline[(j + 1) % outline.length]));
    });
    if (isCrossing) return -1;
    const normals: Vector3[] = [];
    for (const triangle of this.getTriangulatedIndices()) {
      const normal = getAreaVector(this.vertices, triangle);
      if (normal.length() > 0.01) normals.push(normal.normalize());
    }
    let planarity = 1;
    normals.forEach((a, i) => {
      for (let j = i + 1; j < normals.length; j++) planarity = Math.min(planarity, a.dot(normals[j]));
    });
    return planarity;
  }

  // Orientation and normals

  /** Turns the face around, together with the faces associated with it. */
  flip(): void {
    this.flipInternal();
    this.flipAssociatedFaces();
  }

  flipAssociatedFaces(): void {
    this.uvFace0?.flipInternal();
    this.uvFace1?.flipInternal();
    this.meshFace?.flipInternal();
  }

  flipInternal(): void {
    this.reverseLoop();
    this.editNormals(false, (normals) => {
      for (const normal of normals) normal.negate();
    });
  }

  transformNormals(matrix: Matrix3): void {
    this.editNormals(false, (normals) => {
      for (const normal of normals) normal.applyMatrix3(matrix);
    });
  }

  /** Reverses the corners with their edges and normals; the normals keep their directions. */
  reverseLoop(): void {
    this.vertices.reverse();
    this.editNormals(false, (normals) => normals.reverse());
    this.edges.reverse();
    // What was the closing edge now comes first, but has to close the loop again.
    if (this.edges.length > 0) this.edges.push(this.edges.shift()!);
  }

  /** Makes the face run opposite to its neighbour along their common edge, as neighbours on a surface do. */
  flipNormalAccordingToNeighbour(): void {
    const edge = this.edges.find(({ faces }) => faces.length > 1);
    const neighbour = edge?.getOtherFace(this);
    if (!edge || !neighbour) return;
    const { start, end } = edge;
    if (this.areAdjacentVerticesInOrder(start, end) === neighbour.areAdjacentVerticesInOrder(start, end)) {
      this.flip();
    }
  }

  /**
   * Sets every corner's normal to the mean, weighted by area, of this face's normal and of those at the corner whose
   * dot product with it exceeds the threshold. The map holds all faces that share a corner; vertices of very many
   * faces have the normals of these in trees.
   */
  updateNormals(
    smoothThresholdDot: number,
    faceNormals?: ReadonlyMap<Face, WeightedNormal>,
    normalTrees?: ReadonlyMap<Vertex, NormalTree>,
  ): void {
    const getRecord = (face: Face) => faceNormals?.get(face) ?? face.getNormalWithWeight();
    const own = getRecord(this);
    const isNearItself = own.normal.dot(own.normal) > smoothThresholdDot;
    const smooth = (sum: Vector3, corner: number) => {
      const vertex = this.vertices[corner];
      sum.copy(own.normal).multiplyScalar(own.weight);
      const tree = normalTrees?.get(vertex);
      if (tree) {
        if (isNearItself) sum.set(0, 0, 0); // the tree has this face too
        tree.addNear(own.normal, smoothThresholdDot, sum);
        sum.normalize();
        return;
      }
      for (const face of vertex.faces) {
        if (face === this) continue;
        const { normal, weight } = getRecord(face);
        if (own.normal.dot(normal) > smoothThresholdDot) sum.addScaledVector(normal, weight);
      }
      sum.normalize();
    };
    this.editNormals(true, (normals) => normals.forEach(smooth));
  }

  // UVs

  /** The tangent at corner i of the triangle of corners i, j and k, from the first UV set. */
  getTangentAtVertex(i: number, j: number, k: number, normal: Vector3, result = new Vector4()): Vector4 {
    const uvs = this.getAssociatedFace(UV_TYPE.TEXCOORD0)?.vertices;
    if (!uvs) return new Vector4(1, 0, 0, 1);
    const { vertices } = this;
    return getTangentAtTriangleVertex(
      vertices[i],
      vertices[j],
      vertices[k],
      normal,
      uvs[i],
      uvs[j],
      uvs[k],
      result,
    );
  }

  /** The UVs of a face that has none. Those of triangles and quads are shared arrays. */
  getDefaultUvs(): readonly Vertex[] {
    if (this.vertices.length === 3) return Face.defaultTriangleUvs;
    if (this.vertices.length === 4) return Face.defaultQuadUvs;
    return toUVVertices(createCircleUVs(this.vertices.length));
  }

  /** A snapshot of the associations by key. */
  get associatedFaces(): Readonly<Record<UV_TYPE, Face | null>> {
    return {
      [UV_TYPE.TEXCOORD0]: this.uvFace0,
      [UV_TYPE.TEXCOORD1]: this.uvFace1,
      [UV_TYPE.STRUCTURED]: this.meshFace,
    };
  }

  getAssociatedFace(type: UV_TYPE): Face | null {
    if (type === UV_TYPE.STRUCTURED) return this.meshFace;
    return type === UV_TYPE.TEXCOORD0 ? this.uvFace0 : this.uvFace1;
  }

  setAssociatedFace(type: UV_TYPE, face: Face | null): void {
    if (type === UV_TYPE.STRUCTURED) this.meshFace = face;
    else if (type === UV_TYPE.TEXCOORD0) this.uvFace0 = face;
    else this.uvFace1 = face;
  }

  disassociateFace(type: UV_TYPE): void {
    this.setAssociatedFace(type, null);
  }

  toString(): string {
    return `Face[${this.id}]: ${this.vertices.map((vertex) => `\n${vertex}, `).join("")}`;
  }
}

function isFollowedBy<T>(loop: readonly T[], a: T, b: T): boolean {
  const i = loop.indexOf(a);
  return i >= 0 && loop[(i + 1) % loop.length] === b;
}

const side = new Vector3();

/** The triangle's normal, twice as long as its area. */
function getAreaVector(corners: readonly Vector3[], [a, b, c]: IndexTriple): Vector3 {
  const result = new Vector3().subVectors(corners[b], corners[a]);
  return result.cross(side.subVectors(corners[c], corners[a]));
}

function getArea(corners: readonly Vector3[], triangles: readonly IndexTriple[]): number {
  return triangles.reduce((sum, triangle) => sum + getAreaVector(corners, triangle).length() / 2, 0);
}
