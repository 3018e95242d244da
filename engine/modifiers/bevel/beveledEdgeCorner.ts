import type { Vector3 } from "../../core/math";
import { getPerpendicularUnitVector } from "../../core/math/mathHelpers";
import type { Recorder } from "../../core/undoRedo";
import { collapseEdge, collapseVertices } from "../../geometry/edits/collapse";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import type { BeveledEdge, BevelShape } from "./beveledEdge";
import type { BevelMoveNode } from "./bevelMoveNode";
import { CornerPatch } from "./cornerPatch";
import { cross, getStartFunction, sampleProfile } from "./profiles";

export const BevelCornerType = {
  NOT_SET: 0,
  /** Two strips, welded end to end. */
  EDGE_BRIDGE: 1,
  /** One strip, whose profile becomes a part of the face beyond it. */
  EDGE_END_FACE: 2,
  /** One strip, with triangles from its profile to the one free node. */
  EDGE_END_FAN: 3,
  /** One strip, with a polygon of its profile and the free nodes. */
  EDGE_END_POLYGON: 4,
  /** Three or more strips, fake ones included. */
  EDGE_CORNER: 5,
  /** No strip: a polygon of the nodes, or an arc between two. */
  FREE_CORNER: 6,
} as const;
export type BevelCornerType = (typeof BevelCornerType)[keyof typeof BevelCornerType];

const { EDGE_BRIDGE, EDGE_END_FACE, EDGE_END_FAN, EDGE_END_POLYGON, EDGE_CORNER, FREE_CORNER } =
  BevelCornerType;

/** Closes the bevel at one vertex: it builds a patch in a mesh of its own, copies that in and welds it to the strips. */
export class BeveledEdgeCorner {
  readonly vertexNormal: Vector3;
  beveledEdges: BeveledEdge[] = [];
  /** The nodes at the vertex that belong to no strip. */
  nonEdgeMoveNodes: BevelMoveNode[] = [];
  cornerType: BevelCornerType = BevelCornerType.NOT_SET;
  /** The patch's vertices along each profile, as they are in the working mesh. */
  boundaryVertices: Vertex[][] = [];

  /** The vertex must still have its faces. */
  constructor(
    readonly vertex: Vertex,
    private readonly geometry: StructuredGeometry,
    private readonly shape: BevelShape,
  ) {
    this.vertexNormal = vertex.getSurfaceNormal();
  }

  addEdge(edge: BeveledEdge): void {
    this.beveledEdges.push(edge);
  }

  // Building

  /** Runs after all strips are placed. */
  updatePositions(undoredo: Recorder, amount: number, margin: number): void {
    this.cornerType = this.chooseType();
    this.boundaryVertices = [];
    if (this.cornerType === EDGE_BRIDGE || this.cornerType === EDGE_END_FACE) return;
    for (const node of this.nonEdgeMoveNodes) node.newVertex = node.getPosition(amount, margin);
    const patch = new StructuredGeometry();
    if (this.cornerType === EDGE_CORNER) this.buildEdgeCorner(patch);
    else if (this.cornerType === FREE_CORNER) this.buildFreeCorner(patch, amount, margin);
    else this.buildStripEnd(patch);
    this.addToMainGeometry(undoredo, patch);
  }

  private chooseType(): BevelCornerType {
    const endType = [EDGE_END_FACE, EDGE_END_FAN][this.nonEdgeMoveNodes.length] ?? EDGE_END_POLYGON;
    return [FREE_CORNER, endType, EDGE_BRIDGE][this.beveledEdges.length] ?? EDGE_CORNER;
  }

  private buildFreeCorner(patch: StructuredGeometry, amount: number, margin: number): void {
    if (this.nonEdgeMoveNodes.length >= 3) {
      this.nonEdgeMoveNodes = this.getNodesByAngle();
      patch.addFaceFromVertices(null, this.nonEdgeMoveNodes.map(getVertex));
      return;
    }
    const [top, bottom] = this.nonEdgeMoveNodes;
    if (!bottom) return;
    const { segments, sharp } = this.shape;
    const normal = cross(top.direction, bottom.direction).normalize();
    const profile = getStartFunction({ top, bottom, normal, amount, margin, sharp });
    const chain = [getVertex(top), ...sampleProfile(profile, 2 ** segments).slice(1, -1), getVertex(bottom)];
    for (let i = 1; i < chain.length; i++) patch.addEdgeFromVertices(null, chain[i - 1], chain[i]);
    this.boundaryVertices = [chain.slice(0, -1), chain.slice(1).reverse()];
  }

  private buildStripEnd(patch: StructuredGeometry): void {
    const [strip] = this.beveledEdges;
    const run = sampleProfile(strip.getEnd(this).near, 2 ** this.shape.segments);
    this.boundaryVertices = [run];
    if (this.cornerType === EDGE_END_FAN) {
      const tip = getVertex(this.nonEdgeMoveNodes[0]);
      for (let i = 1; i < run.length; i++) patch.addFaceFromVertices(null, [tip, run[i - 1], run[i]]);
      return;
    }
    const nodes = this.getNodesByAngle();
    const stripValue = this.getSortValue(strip.getDirectionFromVertex(this.vertex));
    const place = nodes.findIndex(({ direction }) => this.getSortValue(direction) <= stripValue);
    patch.addFaceFromVertices(
      null,
      nodes.map(getVertex).toSpliced(place < 0 ? nodes.length : place, 0, ...run),
    );
  }

  private buildEdgeCorner(patch: StructuredGeometry): void {
    this.sort();
    const ends = this.beveledEdges.map((strip) => strip.getEnd(this));
    if (this.shape.segments > 0) {
      this.boundaryVertices = new CornerPatch(patch, ends, this.vertex, this.shape).boundaryVertices;
      return;
    }
    this.boundaryVertices = ends.map(({ vertices }) => [vertices[0].clone()]);
    patch.addFaceFromVertices(null, this.boundaryVertices.flat());
  }

  /** Orders the strips so that each profile ends where the next begins. */
  private sort(): void {
    const chain = [this.beveledEdges[0]];
    while (chain.length < this.beveledEdges.length) {
      const last = chain[chain.length - 1];
      const { entry } = last.getEnd(this);
      const before = this.beveledEdges.find((strip) => strip !== last && strip.getEnd(this).exit === entry);
      if (!before) throw new Error("Beveler: the strips at a vertex don't form a closed chain");
      chain.push(before);
    }
    this.beveledEdges = chain.reverse();
  }

  /** The angle of a direction around the vertex normal. */
  private getSortValue(direction: Vector3): number {
    const reference = getPerpendicularUnitVector(this.vertexNormal);
    const turned = cross(this.vertexNormal, direction).normalize();
    const angle = Math.acos(Math.max(-1, Math.min(1, reference.dot(turned))));
    return reference.cross(turned).dot(this.vertexNormal) < 0 ? -angle : angle;
  }

  private getNodesByAngle(): BevelMoveNode[] {
    return this.nonEdgeMoveNodes.toSorted(
      (a, b) => this.getSortValue(b.direction) - this.getSortValue(a.direction),
    );
  }

  /** A patch runs along the profiles as the strips do, so its faces enter the mesh reversed. */
  private addToMainGeometry(undoredo: Recorder, patch: StructuredGeometry): void {
    const { geometry } = this;
    const clones = new Map(Array.from(patch.verticesSet, (vertex) => [vertex, vertex.clone()]));
    const toReal = (vertex: Vertex) => clones.get(vertex) ?? vertex;
    for (const clone of clones.values()) geometry.addVertex(undoredo, clone);
    for (const { start, end } of patch.edgesSet)
      geometry.addEdgeFromVertices(undoredo, toReal(start), toReal(end));
    for (const face of patch.facesSet)
      geometry.addFaceFromVertices(undoredo, face.vertices.map(toReal).reverse());
    for (const node of this.nonEdgeMoveNodes) node.newVertex = toReal(getVertex(node));
    this.boundaryVertices = this.boundaryVertices.map((run) => run.map(toReal));
  }

  // Joining

  /** Runs after all corners are built. The vertices that are welded coincide. */
  weldToEdges(undoredo: Recorder): void {
    const { geometry, beveledEdges: strips, boundaryVertices: runs } = this;
    const profiles = strips.map((strip) => strip.getEnd(this).vertices);
    const weld = (vertices: readonly Vertex[], owners: readonly BeveledEdge[]) => {
      const welded = collapseVertices(geometry, undoredo, vertices) as Vertex;
      for (const strip of owners) strip.replaceVertex(vertices, welded);
    };

    if (this.cornerType === EDGE_END_FAN || this.cornerType === EDGE_END_POLYGON) {
      for (const [i, vertex] of profiles[0].entries()) weld([runs[0][i], vertex], strips);
    } else if (this.cornerType === EDGE_BRIDGE) {
      const other = profiles[1].toReversed();
      for (const [i, vertex] of profiles[0].entries()) weld([vertex, other[i]], strips);
    } else if (this.cornerType === EDGE_CORNER) {
      strips.forEach((strip, i) => {
        const [run, profile] = [runs[i], profiles[i]];
        for (let j = 1; j < run.length; j++) {
          const edge = geometry.addEdgeFromVertices(undoredo, run[j], profile[j])!; // both ends exist
          strip.replaceVertex([run[j], profile[j]], collapseEdge(geometry, undoredo, edge));
        }
        const next = (i + 1) % strips.length;
        weld([runs[next][0], profile[run.length], profiles[next][0]], [strip, strips[next]]);
      });
    }
  }

  /** The vertices that a rebuilt face passes between two nodes at this corner. */
  getVerticesBetweenNodes(first: BevelMoveNode, second: BevelMoveNode): Vertex[] {
    if (this.cornerType === FREE_CORNER) {
      const [from, to] = [first, second].map((node) => this.nonEdgeMoveNodes.indexOf(node));
      return to < 0 ? [] : (this.boundaryVertices[from]?.slice(1) ?? []);
    }
    const strip = this.findStripBetween(first, second);
    if (!strip) return [];
    const { entry, vertices } = strip.getEnd(this);
    const between = vertices.slice(1, -1);
    return entry === first ? between : between.reverse();
  }

  private findStripBetween(first: BevelMoveNode, second: BevelMoveNode): BeveledEdge | undefined {
    if (this.cornerType === EDGE_END_FACE) return this.beveledEdges[0];
    if (this.cornerType !== EDGE_CORNER) return undefined;
    return this.beveledEdges.find(
      ({ leftTopMoveNode: top, leftBottomMoveNode: bottom }) =>
        (top === first && bottom === second) || (top === second && bottom === first),
    );
  }
}

/** A corner places its free nodes before it builds. */
function getVertex(node: BevelMoveNode): Vertex {
  return node.newVertex as Vertex;
}
