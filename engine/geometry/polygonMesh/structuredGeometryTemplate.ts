import { Box3, Matrix3, Matrix4, Vector3, type Vector3Like } from "../../core/math";
import { isIdentity } from "../../core/math/mathHelpers";
import type { Recorder } from "../../core/undoRedo";
import { Command, runStep } from "../../core/undoRedo";
import { Geometry } from "../geometry";
import type { GeometryElementsCopyMaps } from "./copyMaps";
import { Edge } from "./edge";
import { getEdgeByVertices, getFaceByVertices } from "./elementLookup";
import { ElementSet } from "./elementSet";
import { Face } from "./face";
import type { Vertex } from "./vertex";

/** The indices that a removed element had in its set and in the adjacency lists, recorded for the undo. */
type Places = (number | undefined)[];

type ElementStep<T> = (element: T, places?: Places) => void;

export interface VertexPosition {
  readonly vertex: Vertex;
  readonly position: Vector3Like;
}

/** The faces that a collapse replaced, with what is left of each: no face where a piece had too few corners. */
export type ReplacedFaces = Map<Face, (Face | null)[]>;

const NO_PLACES: Readonly<Places> = [];

const point = new Vector3();

/**
 * What the polygon mesh and its UV meshes have in common: vertices, edges and faces with adjacency, and edits
 * in two layers. Atomic operations change one element and the lists it is in, and do nothing when there is nothing
 * to change; undoable operations take a recorder and are made of atomic steps.
 *
 * Elements are shared: a removed one keeps its own corners and ends, and is kept alive by recorded steps.
 */
export abstract class StructuredGeometryTemplate extends Geometry {
  readonly verticesSet = new ElementSet<Vertex>();
  readonly edgesSet = new ElementSet<Edge>();
  readonly facesSet = new ElementSet<Face>();

  constructor(id?: string | null, revision = 0) {
    super(id);
    this.revision = revision;
  }

  isEmpty(): boolean {
    return this.verticesSet.size === 0;
  }

  hasJointData(): boolean {
    return false;
  }

  getBoundaryBox(box = new Box3(), matrix = new Matrix4(), _jointMatrices?: unknown): Box3 {
    if (this.isEmpty()) box.expandByPoint(point.set(0, 0, 0));
    for (const vertex of this.verticesSet) box.expandByPoint(point.copy(vertex).applyMatrix4(matrix));
    return box;
  }

  /** Moves the mesh. A mirror also reverses its faces, which keeps them facing the same way. */
  applyMatrix(matrix: Matrix4): this {
    if (isIdentity(matrix)) return this;
    const isMirror = matrix.determinant() < 0;
    const normalMatrix = new Matrix3().setFromMatrix4(matrix.clone().invert().transpose());
    for (const vertex of this.verticesSet) vertex.applyMatrix4(matrix);
    for (const face of this.facesSet) {
      face.transformNormals(normalMatrix);
      if (!isMirror) continue;
      // The normal matrix has mirrored the normals already; those of associated faces turn with their corners.
      face.reverseLoop();
      face.flipAssociatedFaces();
    }
    this.markTransformed();
    return this;
  }

  // Element indices: positions in the order of the sets

  getVertexIndexMap(): Map<Vertex, number> {
    return getIndexMap(this.verticesSet);
  }

  getVertexIndexMapInverted(): Map<number, Vertex> {
    return getIndexMapInverted(this.verticesSet);
  }

  getEdgeIndexMap(): Map<Edge, number> {
    return getIndexMap(this.edgesSet);
  }

  getEdgeIndexMapInverted(): Map<number, Edge> {
    return getIndexMapInverted(this.edgesSet);
  }

  getFaceIndexMap(): Map<Face, number> {
    return getIndexMap(this.facesSet);
  }

  getFaceIndexMapInverted(): Map<number, Face> {
    return getIndexMapInverted(this.facesSet);
  }

  getIndexMaps() {
    return {
      vertexIndexMap: this.getVertexIndexMap(),
      edgeIndexMap: this.getEdgeIndexMap(),
      faceIndexMap: this.getFaceIndexMap(),
    };
  }

  getIndexMapsInverted() {
    return {
      vertexIndexMap: this.getVertexIndexMapInverted(),
      edgeIndexMap: this.getEdgeIndexMapInverted(),
      faceIndexMap: this.getFaceIndexMapInverted(),
    };
  }

  // Atomic steps

  atomicAddVertex(vertex: Vertex | null, places = NO_PLACES): void {
    if (!vertex || this.verticesSet.has(vertex)) return;
    this.verticesSet.add(vertex, places[0]);
    this.markTransformed();
  }

  atomicRemoveVertex(vertex: Vertex | null, places?: Places): void {
    if (!vertex || !this.verticesSet.has(vertex)) return;
    const place = this.verticesSet.remove(vertex);
    if (places) places[0] = place;
    this.markTransformed();
  }

  atomicAddEdge(edge: Edge | null, places = NO_PLACES): void {
    if (!edge || this.edgesSet.has(edge)) return;
    this.edgesSet.add(edge, places[0]);
    edge.start.addEdge(edge, places[1]);
    edge.end.addEdge(edge, places[2]);
    this.markTransformed();
  }

  atomicRemoveEdge(edge: Edge | null, places?: Places): void {
    if (!edge || !this.edgesSet.has(edge)) return;
    const place = this.edgesSet.remove(edge);
    const atStart = edge.start.removeEdge(edge);
    const atEnd = edge.end.removeEdge(edge);
    places?.splice(0, 3, place, atStart, atEnd);
    this.markTransformed();
  }

  atomicAddFace(face: Face | null, places = NO_PLACES): void {
    if (!face || this.facesSet.has(face)) return;
    let i = 0;
    this.facesSet.add(face, places[i++]);
    for (const vertex of face.vertices) vertex?.addFace(face, places[i++]);
    for (const edge of face.edges) edge?.addFace(face, places[i++]);
    this.markTransformed();
  }

  atomicRemoveFace(face: Face | null, places?: Places): void {
    if (!face || !this.facesSet.has(face)) return;
    const place = this.facesSet.remove(face);
    places?.splice(0, places.length, place);
    for (const vertex of face.vertices) {
      const atVertex = vertex?.removeFace(face);
      if (vertex) places?.push(atVertex);
    }
    for (const edge of face.edges) {
      const atEdge = edge?.removeFace(face);
      if (edge) places?.push(atEdge);
    }
    this.markTransformed();
  }

  clearElements(): void {
    this.verticesSet.clear();
    this.edgesSet.clear();
    this.facesSet.clear();
  }

  /** Replaces the elements by copies; not recorded. */
  copyElements(copyMap: GeometryElementsCopyMaps): void {
    this.clearElements();
    for (const vertex of copyMap.vertexMap.values()) this.atomicAddVertex(vertex);
    for (const edge of copyMap.edgeMap.values()) this.atomicAddEdge(edge);
    for (const face of copyMap.faceMap.values()) this.atomicAddFace(face);
  }

  clear(): void {
    for (const face of this.facesSet) this.atomicRemoveFace(face);
    for (const edge of this.edgesSet) this.atomicRemoveEdge(edge);
    for (const vertex of this.verticesSet) this.atomicRemoveVertex(vertex);
  }

  // Undoable edits

  /** Takes a step of an edit, through the recorder when there is one. */
  protected step<Do extends readonly unknown[], Undo extends readonly unknown[]>(
    undoredo: Recorder,
    execute: (this: this, ...args: Do) => unknown,
    executeArguments: Do,
    unexecute: (this: this, ...args: Undo) => unknown,
    unexecuteArguments: Undo,
  ): void {
    if (undoredo) {
      undoredo.do(new Command(this, execute, executeArguments, unexecute, unexecuteArguments));
    } else {
      execute.call(this, ...executeArguments);
    }
  }

  /** Like `step` for adding one element. Without a recorder it allocates nothing, which counts in large edits. */
  private addElement<T>(undoredo: Recorder, element: T, add: ElementStep<T>, remove: ElementStep<T>): void {
    if (undoredo) this.step(undoredo, add, [element], remove, [element]);
    else add.call(this, element);
  }

  private removeElement<T>(
    undoredo: Recorder,
    element: T,
    remove: ElementStep<T>,
    add: ElementStep<T>,
  ): void {
    if (undoredo) {
      const args: [T, Places] = [element, []];
      this.step(undoredo, remove, args, add, args);
    } else {
      remove.call(this, element);
    }
  }

  addVertex(undoredo: Recorder, vertex: Vertex): void {
    if (!this.verticesSet.has(vertex))
      this.addElement(undoredo, vertex, this.atomicAddVertex, this.atomicRemoveVertex);
  }

  addEdge(undoredo: Recorder, edge: Edge): void {
    if (!this.edgesSet.has(edge)) this.addElement(undoredo, edge, this.atomicAddEdge, this.atomicRemoveEdge);
  }

  addFace(undoredo: Recorder, face: Face): void {
    if (!this.facesSet.has(face)) this.addElement(undoredo, face, this.atomicAddFace, this.atomicRemoveFace);
  }

  /** The edge between two vertices, made when there is none; missing vertices join the mesh. */
  addEdgeFromVertices(undoredo: Recorder, start: Vertex | null, end: Vertex | null): Edge | null {
    if (!start || !end) return null;
    const existing = getEdgeByVertices(start, end);
    if (existing) return existing;
    this.addVertex(undoredo, start);
    this.addVertex(undoredo, end);
    const edge = new Edge(start, end);
    this.addEdge(undoredo, edge);
    return edge;
  }

  /**
   * Adds a face on a loop of vertices, with the vertices and edges that are missing. The face that is already on the
   * loop is returned instead, unless the test is off. Too short a loop gives no face.
   */
  addFaceFromVertices(
    undoredo: Recorder,
    vertices: readonly (Vertex | null)[] | null,
    normals: readonly Vector3[] | null = null,
    testIfFaceAlreadyExists = true,
  ): Face | null {
    if (!isLoop(vertices)) return null;
    const existing = testIfFaceAlreadyExists ? getFaceByVertices(vertices) : null;
    if (existing) return existing;
    const face = new Face(vertices, normals);
    face.edges = new Array(vertices.length);
    for (let i = 0; i < vertices.length; i++) {
      // Not null, since the loop has no missing vertex.
      face.edges[i] = this.addEdgeFromVertices(undoredo, vertices[i], vertices[(i + 1) % vertices.length])!;
    }
    this.addFace(undoredo, face);
    return face;
  }

  removeFace(undoredo: Recorder, face: Face): void {
    if (!this.facesSet.has(face)) return;
    this.removeElement(undoredo, face, this.atomicRemoveFace, this.atomicAddFace);
  }

  /** Removes an edge with its faces and with the ends that no other edge uses. */
  removeEdge(undoredo: Recorder, edge: Edge): void {
    if (!this.edgesSet.has(edge)) return;
    this.removeFacesOf(undoredo, edge);
    // A UV mesh removes an edge with its last face.
    if (!this.edgesSet.has(edge)) return;
    this.removeElement(undoredo, edge, this.atomicRemoveEdge, this.atomicAddEdge);
    if (edge.start.edgeIncidences.length === 0) this.removeVertex(undoredo, edge.start);
    if (edge.end.edgeIncidences.length === 0) this.removeVertex(undoredo, edge.end);
  }

  /** Removes a vertex with its faces and edges. */
  removeVertex(undoredo: Recorder, vertex: Vertex): void {
    if (!this.verticesSet.has(vertex)) return;
    this.removeFacesOf(undoredo, vertex);
    for (const edge of vertex.edges) {
      if (this.edgesSet.has(edge)) {
        this.removeEdge(undoredo, edge);
      } else {
        vertex.removeEdge(edge);
        console.warn("WARNING: edge is not in this geometry, this should not happen");
      }
    }
    // Its last edge may have taken the vertex along.
    if (!this.verticesSet.has(vertex)) return;
    this.removeElement(undoredo, vertex, this.atomicRemoveVertex, this.atomicAddVertex);
  }

  private removeFacesOf(undoredo: Recorder, element: Vertex | Edge): void {
    for (const face of element.faces) {
      if (this.facesSet.has(face)) {
        this.removeFace(undoredo, face);
      } else {
        element.removeFace(face);
        console.warn("WARNING: face is not in this geometry, this should not happen");
      }
    }
  }

  positionVertices(
    undoredo: Recorder,
    vertexToPositionMap: Iterable<VertexPosition>,
    recomputeNormals = false,
  ): void {
    const moves = [...vertexToPositionMap];
    const vertices = moves.map(({ vertex }) => vertex);
    const positions = moves.map(({ position }) => new Vector3().copy(position));
    const formerPositions = undoredo ? vertices.map((vertex) => new Vector3().copy(vertex)) : [];
    this.step(
      undoredo,
      this.setPositionVertices,
      [vertices, positions, recomputeNormals],
      this.setPositionVertices,
      [vertices, formerPositions, recomputeNormals],
    );
  }

  setPositionVertices(
    vertices: readonly Vertex[],
    positions: readonly Vector3Like[],
    _recomputeNormals = false,
  ): void {
    vertices.forEach((vertex, i) => {
      vertex.copy(positions[i]);
    });
    this.markTransformed();
  }

  /** Merges the second vertex into the first and returns that. The map receives the replacements of the faces. */
  collapseTwoVerts(
    undoredo: Recorder,
    vert1: Vertex,
    vert2: Vertex,
    newPosition: Vector3Like | null = null,
    oldToNewFaces: ReplacedFaces | null = null,
  ): Vertex {
    const commonEdge = getEdgeByVertices(vert1, vert2);
    for (const edge of [...vert2.edges]) {
      if (edge.faces.length > 0 || edge === commonEdge) continue;
      this.addEdgeFromVertices(undoredo, vert1, edge.getOtherVertex(vert2));
    }
    this.rebuildFaces(undoredo, vert1, vert2, oldToNewFaces);
    this.removeVertex(undoredo, vert2);
    if (newPosition) {
      const { x, y, z } = newPosition;
      const move = new Command(vert1, vert1.set, [x, y, z], vert1.set, [vert1.x, vert1.y, vert1.z]);
      runStep(undoredo, move);
      this.markTransformed();
    }
    return vert1;
  }

  /** Rebuilds the faces of the vertex that will be removed on the vertex that stays. */
  protected rebuildFaces(
    _undoredo: Recorder,
    _vert1: Vertex,
    _vert2: Vertex,
    _oldToNewFaces: ReplacedFaces | null,
  ): void {}

  addCopyElements(undoredo: Recorder, copyMap: GeometryElementsCopyMaps): void {
    for (const vertex of copyMap.vertexMap.values()) this.addVertex(undoredo, vertex);
    for (const edge of copyMap.edgeMap.values()) this.addEdge(undoredo, edge);
    for (const face of copyMap.faceMap.values()) this.addFace(undoredo, face);
  }
}

function isLoop(vertices: readonly (Vertex | null)[] | null): vertices is readonly Vertex[] {
  return !!vertices && vertices.length >= 3 && vertices.every(Boolean);
}

function getIndexMap<T>(elements: ReadonlySet<T>): Map<T, number> {
  const map = new Map<T, number>();
  for (const element of elements) map.set(element, map.size);
  return map;
}

function getIndexMapInverted<T>(elements: ReadonlySet<T>): Map<number, T> {
  const map = new Map<number, T>();
  for (const element of elements) map.set(map.size, element);
  return map;
}
