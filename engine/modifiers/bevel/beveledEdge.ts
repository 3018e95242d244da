import type { Vector3 } from "../../core/math";
import type { Recorder } from "../../core/undoRedo";
import type { Edge } from "../../geometry/polygonMesh/edge";
import type { Face } from "../../geometry/polygonMesh/face";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import type { BeveledEdgeCorner } from "./beveledEdgeCorner";
import type { BevelMoveNode } from "./bevelMoveNode";
import { getStartFunction, type Profile, sampleProfile } from "./profiles";

/** What the strips and corners of one run have in common. */
export interface BevelShape {
  readonly segments: number;
  readonly sharp: boolean;
}

/** A strip as one of its corners sees it. */
export interface StripEnd {
  /** The nodes at which the near profile begins and ends. */
  readonly entry: BevelMoveNode | null;
  readonly exit: BevelMoveNode | null;
  readonly vertices: readonly Vertex[];
  readonly near: Profile;
  readonly far: Profile;
}

/**
 * The strip of 2^segments quads that replaces an edge. "Left" is the start of the edge, and "top" the face that runs
 * along it from start to end.
 */
export class BeveledEdge {
  readonly topFace: Face | null;
  readonly bottomFace: Face | null;
  startCorner: BeveledEdgeCorner | null = null;
  endCorner: BeveledEdgeCorner | null = null;
  leftTopMoveNode: BevelMoveNode | null = null;
  leftBottomMoveNode: BevelMoveNode | null = null;
  rightTopMoveNode: BevelMoveNode | null = null;
  rightBottomMoveNode: BevelMoveNode | null = null;
  /** The start profile runs from top to bottom, the end profile from bottom to top. */
  startEdgeVertices: Vertex[] = [];
  endEdgeVertices: Vertex[] = [];
  startEdgeFunction: Profile | null = null;
  endEdgeFunction: Profile | null = null;

  constructor(
    readonly edge: Edge | null,
    protected readonly geometry: StructuredGeometry,
    protected readonly shape: BevelShape,
  ) {
    const [first = null, second = null] = edge?.faces ?? [];
    const isFirstOnTop = edge && first?.areAdjacentVerticesInOrder(edge.start, edge.end);
    [this.topFace, this.bottomFace] = isFirstOnTop ? [first, second] : [second, first];
  }

  getDirectionFromVertex(vertex: Vertex): Vector3 {
    return (this.edge as Edge).getDirectionFromVertex(vertex); // fake edges override it
  }

  /** Gives the strip the node that lies in one of its faces. */
  assignNode(node: BevelMoveNode, face: Face): void {
    const end = node.start === this.edge?.start ? "left" : "right";
    this[`${end}${face === this.topFace ? "Top" : "Bottom"}MoveNode`] = node;
  }

  /** The node at the same end, in the other face. */
  getNodeAcross(node: BevelMoveNode): BevelMoveNode | null {
    if (node === this.leftTopMoveNode) return this.leftBottomMoveNode;
    if (node === this.leftBottomMoveNode) return this.leftTopMoveNode;
    return node === this.rightTopMoveNode ? this.rightBottomMoveNode : this.rightTopMoveNode;
  }

  /** Valid once the strip is placed. */
  getEnd(corner: BeveledEdgeCorner): StripEnd {
    const [start, end] = [this.startEdgeFunction, this.endEdgeFunction] as Profile[];
    return corner === this.startCorner
      ? {
          entry: this.leftTopMoveNode,
          exit: this.leftBottomMoveNode,
          vertices: this.startEdgeVertices,
          near: start,
          far: end,
        }
      : {
          entry: this.rightBottomMoveNode,
          exit: this.rightTopMoveNode,
          vertices: this.endEdgeVertices,
          near: end,
          far: start,
        };
  }

  /** Adds the strip to the mesh. */
  updatePositions(undoredo: Recorder, amount: number, margin: number): void {
    const { edge, geometry, leftTopMoveNode, leftBottomMoveNode, rightTopMoveNode, rightBottomMoveNode } =
      this;
    if (!(edge && leftTopMoveNode && leftBottomMoveNode && rightTopMoveNode && rightBottomMoveNode)) {
      throw new Error("incomplete move nodes on beveled edge");
    }
    const normal = edge.getDirection();
    const place = (top: BevelMoveNode, bottom: BevelMoveNode, corner: BeveledEdgeCorner | null) => {
      const flat = !!corner && corner.beveledEdges.length >= 3;
      const profile = getStartFunction({
        top,
        bottom,
        normal,
        amount,
        margin,
        sharp: this.shape.sharp,
        flat,
      });
      return [profile, this.createVertices(profile, [top, bottom], amount, margin)] as const;
    };
    [this.startEdgeFunction, this.startEdgeVertices] = place(
      leftTopMoveNode,
      leftBottomMoveNode,
      this.startCorner,
    );
    [this.endEdgeFunction, this.endEdgeVertices] = place(
      rightBottomMoveNode,
      rightTopMoveNode,
      this.endCorner,
    );

    this.connectVertices(undoredo);
    const start = this.startEdgeVertices;
    const end = this.endEdgeVertices.toReversed();
    for (let i = 0; i < start.length; i++) geometry.addEdgeFromVertices(undoredo, start[i], end[i]);
    for (let i = 1; i < start.length; i++) {
      geometry.addFaceFromVertices(undoredo, [start[i - 1], start[i], end[i], end[i - 1]]);
    }
  }

  /** The vertices of a profile, of which the first and the last stand for the two nodes. */
  protected createVertices(
    profile: Profile,
    nodes: readonly [BevelMoveNode, BevelMoveNode],
    amount: number,
    margin: number,
  ): Vertex[] {
    const [first, last] = nodes.map((node) => (node.newVertex = node.getPosition(amount, margin)));
    return [first, ...sampleProfile(profile, 2 ** this.shape.segments).slice(1, -1), last];
  }

  /** Adds the profiles to the mesh. */
  protected connectVertices(undoredo: Recorder): void {
    const profiles = [this.startEdgeVertices, this.endEdgeVertices].filter(({ length }) => length > 0);
    this.startEdgeVertices.forEach((_, i) => {
      for (const vertices of profiles) this.geometry.addVertex(undoredo, vertices[i]);
      if (i === 0) return;
      for (const vertices of profiles)
        this.geometry.addEdgeFromVertices(undoredo, vertices[i], vertices[i - 1]);
    });
  }

  /** Follows a weld. */
  replaceVertex(welded: readonly Vertex[], newVertex: Vertex): void {
    const nodes = [
      this.leftTopMoveNode,
      this.leftBottomMoveNode,
      this.rightTopMoveNode,
      this.rightBottomMoveNode,
    ];
    for (const node of nodes)
      if (node?.newVertex && welded.includes(node.newVertex)) node.newVertex = newVertex;
    for (const vertices of [this.startEdgeVertices, this.endEdgeVertices]) {
      for (let i = 0; i < vertices.length; i++) if (welded.includes(vertices[i])) vertices[i] = newVertex;
    }
  }
}
