import { Line3, type Quaternion, Vector3 } from "../../core/math";
import { getLookQuaternion } from "../../core/math/mathHelpers";
import { NO_PLACE, type Placed } from "./elementSet";
import type { Face } from "./face";
import { addIncidence, type Incidences, NO_INCIDENCES, readIncidences, removeIncidence } from "./incidences";
import { SHARP_DOT, type Vertex } from "./vertex";

let nextId = 0;

/**
 * A side shared by the faces of a polygon mesh, or a wire without faces. Its ends are the vertices themselves, so
 * it moves with them. To the mesh, an edge has no direction.
 */
export class Edge extends Line3 implements Placed {
  declare start: Vertex;
  declare end: Vertex;
  readonly id = nextId++;
  place = NO_PLACE;
  /** Nearly all edges have one or two faces; an array for them would be as large as the edge itself. */
  private firstFace: Face | null = null;
  private secondFace: Face | null = null;
  /** Replaces the two fields once the edge has had a third face. */
  private manyFaces: Incidences<Face> | null = null;

  constructor(start: Vertex, end: Vertex) {
    super(start, end);
  }

  get faces(): readonly Face[] {
    const { firstFace, secondFace, manyFaces } = this;
    if (manyFaces) return readIncidences(manyFaces);
    if (!firstFace) return NO_INCIDENCES;
    return secondFace ? [firstFace, secondFace] : [firstFace];
  }

  /** A new edge between clones of the ends, in no mesh. */
  override clone(): this {
    return new Edge(this.start.clone(), this.end.clone()) as this;
  }

  addFace(face: Face, place?: number): void {
    const { firstFace, secondFace } = this;
    if (face === firstFace || face === secondFace || place === -1) return;
    if (this.manyFaces || secondFace) {
      this.manyFaces = addIncidence(this.manyFaces ?? this.faces, face, place);
      this.firstFace = this.secondFace = null;
    } else if (firstFace && place !== 0) {
      this.secondFace = face;
    } else {
      this.firstFace = face;
      this.secondFace = firstFace;
    }
  }

  /** Returns the face's index, with which `addFace` can put it back; -1 when it isn't there. */
  removeFace(face: Face): number {
    if (this.manyFaces) {
      const place = this.manyFaces.indexOf(face);
      this.manyFaces = removeIncidence(this.manyFaces, face, place);
      return place;
    }
    const place = face === this.firstFace ? 0 : face === this.secondFace ? 1 : -1;
    if (place === 0) this.firstFace = this.secondFace;
    if (place >= 0) this.secondFace = null;
    return place;
  }

  hasVertex(vertex: Vertex): boolean {
    return vertex === this.start || vertex === this.end;
  }

  getOtherVertex(vertex: Vertex): Vertex {
    return vertex === this.start ? this.end : this.start;
  }

  getCommonVertex(edge: Edge): Vertex | null {
    if (edge.hasVertex(this.start)) return this.start;
    return edge.hasVertex(this.end) ? this.end : null;
  }

  getCommonFace(edge: Edge): Face | null {
    return this.faces.find((face) => face.edges.includes(edge)) ?? null;
  }

  getOtherFace(face: Face): Face | null {
    return this.faces.find((other) => other !== face) ?? null;
  }

  getLengthSquared(): number {
    return this.distanceSq();
  }

  getLength(): number {
    return this.distance();
  }

  /** The unit vector from start to end. */
  getDirection(): Vector3 {
    return this.delta(new Vector3()).normalize();
  }

  override getCenter(target = new Vector3()): Vector3 {
    return super.getCenter(target);
  }

  getDirectionFromVertex(vertex: Vertex): Vector3 {
    if (!this.hasVertex(vertex)) throw new Error("Provided vertex does not belong to this edge");
    return new Vector3().subVectors(this.getOtherVertex(vertex), vertex).normalize();
  }

  /** The mean direction of the edge's faces; without faces, the direction across the edge that is nearest to up. */
  getSurfaceNormal(): Vector3 {
    const normal = new Vector3();
    if (this.faces.length === 0) {
      const up = new Vector3(0, 0, 1);
      return normal.copy(up).applyQuaternion(getLookQuaternion(this.getDirection(), up));
    }
    for (const face of this.faces) normal.add(face.getNormal());
    return normal.normalize();
  }

  /** The rotation that turns the x axis along the edge and the z axis towards the surface normal. */
  getQuaternionForEdge(): Quaternion {
    return getLookQuaternion(this.delta(new Vector3()), this.getSurfaceNormal());
  }

  getNeighbours(): Edge[] {
    return [...this.start.edges, ...this.end.edges].filter((edge) => edge !== this);
  }

  isManifold(): boolean {
    return this.faces.length === 2;
  }

  isDegenerate(): boolean {
    return this.getLength() < 1e-3;
  }

  /** The angle between the edge's two faces, on the side their normals point to: above pi at a ridge. */
  getAngleBetweenFaces(): number {
    if (!this.isManifold()) return Number.NaN;
    const [first, second] = this.faces;
    const normal = first.getNormal();
    const turn = Math.acos(Math.min(Math.max(normal.dot(second.getNormal()), -1), 1));
    const across = second.getCenter().sub(first.getCenter());
    return normal.dot(across) < 0 ? Math.PI + turn : Math.PI - turn;
  }

  isSharp(): boolean {
    return this.isManifold() && this.faces[0].getNormal().dot(this.faces[1].getNormal()) < SHARP_DOT;
  }

  /** Whether the other edge joins the same vertices. */
  isEquivalent(edge: Edge): boolean {
    return (
      (this.start === edge.start && this.end === edge.end) ||
      (this.start === edge.end && this.end === edge.start)
    );
  }

  /** Whether the other edge joins the same positions. */
  isCoordinateEquivalent(edge: Edge): boolean {
    return (
      (this.start.isPositionEqual(edge.start) && this.end.isPositionEqual(edge.end)) ||
      (this.start.isPositionEqual(edge.end) && this.end.isPositionEqual(edge.start))
    );
  }

  /** Replaces another edge in all its faces; the caller removes that edge. */
  transferFacesFromEdge(edge: Edge): void {
    for (const face of edge.faces.toReversed()) {
      this.addFace(face);
      face.edges.forEach((side, i) => {
        if (side === edge) face.edges[i] = this;
      });
      edge.removeFace(face);
    }
  }

  /** The edges that go straight on at the start and at the end, null where there is no one such edge. */
  getEdgeLoopNeighbours(): [atStart: Edge | null, atEnd: Edge | null] {
    return [this.getContinuationAt(this.start), this.getContinuationAt(this.end)];
  }

  private getContinuationAt(vertex: Vertex): Edge | null {
    const beside = new Set([this, ...this.faces.map((face) => face.getOtherEdge(vertex, this))]);
    const ahead = vertex.edges.filter((edge) => !beside.has(edge));
    return ahead.length === 1 ? ahead[0] : null;
  }

  override toString(): string {
    const { id, start, end } = this;
    return `Edge(id: ${id}): [s: ${start}(${start.id}), e: ${end}(${end.id})]`;
  }
}
