import { Vector3, type Vector3Like } from "../../core/math";
import type { Edge } from "./edge";
import { NO_PLACE, type Placed } from "./elementSet";
import type { Face } from "./face";
import { addIncidence, type Incidences, NO_INCIDENCES, readIncidences, removeIncidence } from "./incidences";

/** Unit normals with a smaller dot product belong to faces that meet in a sharp crease. */
export const SHARP_DOT = -0.1;

let nextId = 0;

/**
 * A corner point of a polygon mesh or, with u and v in x and y, of a UV mesh. The mesh keeps the lists of the edges
 * and faces at the vertex. A clone is a new vertex at the same position, in no mesh.
 */
export class Vertex extends Vector3 implements Placed {
  /** For look-ups; iterate over `edges` or `faces` instead. */
  edgeIncidences: Incidences<Edge> = NO_INCIDENCES;
  faceIncidences: Incidences<Face> = NO_INCIDENCES;
  readonly id = nextId++;
  place = NO_PLACE;

  get edges(): readonly Edge[] {
    return readIncidences(this.edgeIncidences);
  }

  get faces(): readonly Face[] {
    return readIncidences(this.faceIncidences);
  }

  addEdge(edge: Edge, place?: number): void {
    this.edgeIncidences = addIncidence(this.edgeIncidences, edge, place);
  }

  addFace(face: Face, place?: number): void {
    this.faceIncidences = addIncidence(this.faceIncidences, face, place);
  }

  /** Returns the edge's index, with which `addEdge` can put it back; -1 when it isn't there. */
  removeEdge(edge: Edge): number {
    const place = this.edgeIncidences.indexOf(edge);
    this.edgeIncidences = removeIncidence(this.edgeIncidences, edge, place);
    return place;
  }

  removeFace(face: Face): number {
    const place = this.faceIncidences.indexOf(face);
    this.faceIncidences = removeIncidence(this.faceIncidences, face, place);
    return place;
  }

  getEdgeTo(vertex: Vertex): Edge | null {
    if (vertex === this) return null;
    return this.edges.find((edge) => edge.hasVertex(vertex)) ?? null;
  }

  getNeighbours(): Vertex[] {
    return this.edges.map((edge) => edge.getOtherVertex(this));
  }

  /** The other corners of the vertex's faces. */
  getNeighboursThroughFaces(): Vertex[] {
    const neighbours = new Set(this.faces.flatMap((face) => face.vertices));
    neighbours.delete(this);
    return [...neighbours];
  }

  /** Grows with the number of faces at the vertex and, more so, with their corner counts. */
  getWeightedNeighborhood(): number {
    return this.faces.reduce((sum, face) => sum + face.vertices.length ** 2, 0);
  }

  getCommonFace(vertex: Vertex): Face | null {
    return this.faces.find((face) => vertex.faces.includes(face)) ?? null;
  }

  /** Whether the vertex's faces form one closed fan, joined through edges of two faces each. */
  isManifold(): boolean {
    if (this.edges.length === 0 || this.faces.length === 0) return false;
    if (!this.edges.every((edge) => edge.isManifold())) return false;
    const own = new Set(this.faces);
    const reached = new Set([this.faces[0]]);
    for (const face of reached) {
      for (const neighbour of face.getNeighbours()) if (own.has(neighbour)) reached.add(neighbour);
    }
    return reached.size === own.size;
  }

  isSharp(): boolean {
    const normals = this.faces.map((face) => face.getNormal());
    return normals.some((a, i) => normals.slice(i + 1).some((b) => a.dot(b) < SHARP_DOT));
  }

  isPositionEqual({ x, y, z }: Vector3Like, range = 1e-4): boolean {
    return Math.abs(this.x - x) < range && Math.abs(this.y - y) < range && Math.abs(this.z - z) < range;
  }

  /** The mean direction of the vertex's faces; up when it has none. */
  getSurfaceNormal(): Vector3 {
    if (this.faces.length === 0) return new Vector3(0, 0, 1);
    const sum = new Vector3();
    for (const face of this.faces) sum.add(face.getNormal());
    return sum.normalize();
  }

  /** A face of the vertex whose corners are all in the list. */
  getFaceWithVertices(vertices: readonly Vertex[]): Face | null {
    return this.faces.find((face) => face.vertices.every((corner) => vertices.includes(corner))) ?? null;
  }

  /** The edges met when turning around the vertex, face by face, from one of its edges. */
  getOrderedEdgesStartingAtEdge(edge: Edge): Edge[] {
    const ordered = [edge];
    for (const current of ordered) {
      const next = this.edges.find(
        (other) =>
          !ordered.includes(other) && current.getCommonFace(other)?.areAdjacentEdgesInOrder(other, current),
      );
      if (next) ordered.push(next);
    }
    return ordered;
  }

  /** Equal for vertices at equal positions. */
  getHash(): number {
    return Math.round(this.x + this.y + this.z);
  }

  override toString(): string {
    return `Vertex[${this.id}]: (${this.x}, ${this.y}, ${this.z})`;
  }
}
