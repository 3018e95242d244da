import type { Recorder } from "../../core/undoRedo";
import type { Edge } from "../../geometry/polygonMesh/edge";
import type { Face } from "../../geometry/polygonMesh/face";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import type { Selection } from "../../scene/selection/selection";
import type { SelectionMask } from "../../scene/selection/selectionMask";
import { BeveledEdge } from "./beveledEdge";
import { BeveledEdgeCorner } from "./beveledEdgeCorner";
import type { BevelMoveNode } from "./bevelMoveNode";
import type { BevelSettings } from "./bevelSettings";
import { createFaceBevels } from "./faceBevels";
import { setMoveLimits, setMoveLimitsForFaces } from "./moveLimits";
import { adjustMoveNodes, createMoveNodes } from "./moveNodes";
import { connectMoveNodes, reconstructFaces } from "./reconstructFaces";
import { validateSelection } from "./validateSelection";

/**
 * Bevels the selected edges and vertices of a mesh in place, and insets the selected faces that touch none of them.
 *
 * A run is `validateSelection`, `init` and one `updateWithAmount`; in between the mesh has holes, and it keeps them when
 * a step throws. The fields are public for the steps, which are functions in the files beside this one.
 */
export class BevelAlgorithm {
  static readonly validateSelection = validateSelection;

  // Set by `init`.
  workingGeometry!: StructuredGeometry;
  selection!: Selection;
  selectionMask!: SelectionMask;
  settings!: BevelSettings;

  /** The strips, then the fake ones. */
  beveledEdges: BeveledEdge[] = [];
  readonly edgeToBevelEdgeMap = new Map<Edge, BeveledEdge>();
  readonly vertexToEdgeCornerMap = new Map<Vertex, BeveledEdgeCorner>();
  /** The faces around the beveled vertices, then the fake faces. Once removed, they serve as templates. */
  readonly facesToReconstruct = new Set<Face>();
  readonly edgeToFakeFaceMap = new Map<Edge, Face>();
  /** Those of edges and vertices. */
  moveNodes: BevelMoveNode[] = [];
  readonly moveNodesPerVertex = new Map<Vertex, Set<BevelMoveNode>>();
  readonly moveNodesPerFace = new Map<Face, Set<BevelMoveNode>>();
  readonly removedVerticesSet = new Set<Vertex>();
  /** The amount beyond which nothing moves any more. */
  globalMoveLimit = Infinity;
  /** Limits for the nodes of inset faces, which a caller may set in place of the computed ones. */
  faceMoveLimits: number[] = [];
  /** Each node moves the vertex at the same index. */
  faceMoveNodes: BevelMoveNode[] = [];
  faceVertices: Vertex[] = [];
  /** The faces between the inset ones and their former outline. */
  readonly offsetFaces = new Set<Face>();

  constructor(readonly undoredo: Recorder = null) {}

  get beveledEdgeCorners(): BeveledEdgeCorner[] {
    return [...this.vertexToEdgeCornerMap.values()];
  }

  /** Plans the bevel and removes the beveled vertices. The mask's `vertex` and `edge` say how the moves are limited. */
  init(
    workingGeometry: StructuredGeometry,
    selection: Selection,
    selectionMask: SelectionMask,
    settings: BevelSettings,
  ): void {
    Object.assign(this, { workingGeometry, selection, selectionMask, settings });
    this.clear();
    this.createEdgeStructures();
    createMoveNodes(this);
    adjustMoveNodes(this);
    setMoveLimits(this);
    for (const vertex of this.vertexToEdgeCornerMap.keys()) {
      workingGeometry.removeVertex(this.undoredo, vertex);
      this.removedVerticesSet.add(vertex);
    }
  }

  /** Builds the bevel and returns the inset faces. The margin keeps every node that far from the ends of its range. */
  updateWithAmount(amount: number, margin = 0): Set<Face> {
    const { undoredo, beveledEdgeCorners: corners } = this;
    const insetFaces = createFaceBevels(this);
    setMoveLimitsForFaces(this);
    for (const strip of this.beveledEdges) strip.updatePositions(undoredo, amount, margin);
    for (const corner of corners) corner.updatePositions(undoredo, amount, margin);
    this.updateFacesWithAmount(amount, margin);
    connectMoveNodes(this);
    for (const corner of corners) corner.weldToEdges(undoredo);
    reconstructFaces(this);
    return insetFaces;
  }

  /** The nodes that replace a vertex in one of its faces. */
  getNodesAt(face: Face, vertex: Vertex): BevelMoveNode[] {
    const inFace = this.moveNodesPerFace.get(face);
    return [...(this.moveNodesPerVertex.get(vertex) ?? [])].filter((node) => inFace?.has(node));
  }

  private clear(): void {
    this.beveledEdges = [];
    this.moveNodes = [];
    this.edgeToBevelEdgeMap.clear();
    this.vertexToEdgeCornerMap.clear();
    this.facesToReconstruct.clear();
    this.edgeToFakeFaceMap.clear();
    this.moveNodesPerVertex.clear();
    this.moveNodesPerFace.clear();
    this.removedVerticesSet.clear();
  }

  private createEdgeStructures(): void {
    for (const vertex of this.selection.getVertices()) this.getCorner(vertex);
    for (const edge of this.selection.getEdges()) {
      const strip = new BeveledEdge(edge, this.workingGeometry, this.settings);
      this.beveledEdges.push(strip);
      this.edgeToBevelEdgeMap.set(edge, strip);
      strip.startCorner = this.getCorner(edge.start);
      strip.endCorner = this.getCorner(edge.end);
      strip.startCorner.addEdge(strip);
      strip.endCorner.addEdge(strip);
    }
  }

  private getCorner(vertex: Vertex): BeveledEdgeCorner {
    let corner = this.vertexToEdgeCornerMap.get(vertex);
    if (!corner) {
      corner = new BeveledEdgeCorner(vertex, this.workingGeometry, this.settings);
      this.vertexToEdgeCornerMap.set(vertex, corner);
      for (const face of vertex.faces) this.facesToReconstruct.add(face);
    }
    return corner;
  }

  private updateFacesWithAmount(amount: number, margin: number): void {
    for (const [i, node] of this.faceMoveNodes.entries())
      this.faceVertices[i].copy(node.getPosition(amount, margin));
  }
}
