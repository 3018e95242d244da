import type { Vector3 } from "../../core/math";
import type { Edge } from "../../geometry/polygonMesh/edge";
import { Face } from "../../geometry/polygonMesh/face";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import type { BevelRun } from "./bevelAlgorithm";
import { BeveledEdgeFake } from "./beveledEdgeFake";
import { BevelMoveNode } from "./bevelMoveNode";
import type { EdgeStructures } from "./edgeStructures";
import { cross, getMeetPoint, getPartAcross, subtract } from "./profiles";
import { getEnds } from "./validateSelection";

/** Between these dot products of two edges, their node changes from heading for the meet point to the mean direction. */
const INTERSECTION_LOW = 0.95;
const INTERSECTION_HIGH = 0.99;

/** A beveled edge, and the face on one side of it. */
interface Side {
  readonly edge: Edge;
  readonly face: Face;
}

/** What lies between two beveled edges that follow one another around a vertex. */
interface Gap {
  readonly vertex: Vertex;
  readonly start: Side;
  readonly end: Side;
  readonly innerEdges: readonly Edge[];
}

/** The nodes that take the place of the beveled vertices in their faces. */
export interface MoveNodes {
  readonly moveNodes: readonly BevelMoveNode[];
  /** By the beveled vertices. */
  readonly moveNodesPerVertex: ReadonlyMap<Vertex, ReadonlySet<BevelMoveNode>>;
  /** By the faces around the beveled vertices, then by the fake faces. All of them will be rebuilt. */
  readonly moveNodesPerFace: ReadonlyMap<Face, ReadonlySet<BevelMoveNode>>;
  readonly fakeEdges: readonly BeveledEdgeFake[];
}

/** Also gives the strips and corners their nodes. */
export function createMoveNodes(run: BevelRun, structures: EdgeStructures): MoveNodes {
  return new MoveNodeBuilder(run, structures).build();
}

/** The nodes that replace a vertex in one of its faces. */
export function getNodesAt(nodes: MoveNodes, face: Face, vertex: Vertex): BevelMoveNode[] {
  const inFace = nodes.moveNodesPerFace.get(face);
  return [...(nodes.moveNodesPerVertex.get(vertex) ?? [])].filter((node) => inFace?.has(node));
}

class MoveNodeBuilder implements MoveNodes {
  readonly moveNodes: BevelMoveNode[] = [];
  readonly moveNodesPerVertex = new Map<Vertex, Set<BevelMoveNode>>();
  readonly moveNodesPerFace = new Map<Face, Set<BevelMoveNode>>();
  readonly fakeEdges: BeveledEdgeFake[] = [];
  private readonly edgeToFakeFaceMap = new Map<Edge, Face>();

  constructor(
    private readonly run: BevelRun,
    private readonly structures: EdgeStructures,
  ) {}

  build(): this {
    const { selection } = this.run;
    const beveled = new Set([...selection.getEdges()].filter((edge) => edge.isManifold()));
    const vertices = getEnds(
      beveled,
      new Set([...selection.getVertices()].filter(({ edges }) => edges.length > 1)),
    );
    for (const { faces } of this.structures.vertexToEdgeCornerMap.keys())
      for (const face of faces) this.moveNodesPerFace.set(face, new Set());

    for (const vertex of vertices) {
      this.moveNodesPerVertex.set(vertex, new Set());
      const here = vertex.edges.filter((edge) => beveled.has(edge));
      if (here.length < 2) this.addSlidingNodes(vertex, here[0]);
      else {
        for (const gap of findGaps(vertex, here)) {
          if (here.length > 2 && isConcave(gap)) this.addSplitNodes(gap);
          else this.addSharedNode(gap);
        }
      }
    }

    for (const node of this.moveNodes) {
      for (const edge of node.incidentEdges) this.addToFace(node, this.edgeToFakeFaceMap.get(edge));
    }
    return this;
  }

  private addToFace(node: BevelMoveNode, face: Face | null | undefined): void {
    if (face) this.moveNodesPerFace.get(face)?.add(node);
  }

  private register(node: BevelMoveNode, faces: readonly Face[]): void {
    this.moveNodes.push(node);
    this.moveNodesPerVertex.get(node.start)?.add(node);
    for (const face of faces) this.addToFace(node, face);
  }

  private assign(node: BevelMoveNode, { edge, face }: Side): void {
    this.structures.edgeToBevelEdgeMap.get(edge)?.assignNode(node, face);
  }

  /** With one beveled edge at most, a node slides along each other edge. */
  private addSlidingNodes(vertex: Vertex, beveled: Edge | undefined): void {
    for (const edge of vertex.edges) {
      if (edge === beveled) continue;
      const direction = edge.getDirectionFromVertex(vertex);
      const face = beveled?.getCommonFace(edge);
      if (beveled && face) {
        // The node gains one unit of distance from the beveled edge for each unit of the amount.
        const sine = Math.abs(getPartAcross(beveled.getDirection(), direction).dot(direction));
        if (sine > 0.001) direction.divideScalar(sine);
      }
      const maxLength = edge.getLength() / direction.length() || 0;
      const node = new BevelMoveNode({
        sourceEdge: edge,
        incidentEdges: [edge],
        start: vertex,
        direction,
        maxLength,
      });
      this.register(node, edge.faces);
      if (beveled && face) this.assign(node, { edge: beveled, face });
      else this.structures.vertexToEdgeCornerMap.get(vertex)?.nonEdgeMoveNodes.push(node);
    }
  }

  /** One node for both strips, which keeps the distance of the amount from both edges. */
  private addSharedNode({ vertex, start, end, innerEdges }: Gap): void {
    const [startNormal, endNormal] = [start, end].map(getInwardNormal);
    const [along, endAlong] = [start.edge.getDirection(), end.edge.getDirection()];
    const direction = startNormal.clone().lerp(endNormal, 0.5);
    const likeness = Math.max(startNormal.dot(endNormal), Math.abs(along.dot(endAlong)));
    // An edge without length has no line to meet.
    if (likeness < INTERSECTION_HIGH && along.lengthSq() * endAlong.lengthSq() > 0) {
      const weight = Math.min(1, (INTERSECTION_HIGH - likeness) / (INTERSECTION_HIGH - INTERSECTION_LOW));
      const meetPoint = getMeetPoint(startNormal.add(vertex), along, endNormal.add(vertex), endAlong);
      direction.lerp(subtract(meetPoint, vertex), weight);
    }
    const maxLength = getMaxLengthFromInnerEdges(innerEdges);
    const node = new BevelMoveNode({ incidentEdges: innerEdges, start: vertex, direction, maxLength });
    this.register(node, [...innerEdges.flatMap(({ faces }) => faces), start.face, end.face]);
    this.assign(node, start);
    this.assign(node, end);
  }

  /** A node for each strip, and a fake edge between them that rounds the corner. */
  private addSplitNodes({ vertex, start, end, innerEdges }: Gap): void {
    const maxLength = getMaxLengthFromInnerEdges(innerEdges);
    const [startNode, endNode] = [start, end].map((side) => {
      const direction = getInwardNormal(side);
      const node = new BevelMoveNode({ sourceEdge: side.edge, start: vertex, direction, maxLength });
      node.incidentEdges.push(...innerEdges);
      this.register(node, [side.face]);
      this.assign(node, side);
      return node;
    });
    const top = { node: endNode, edge: end.edge };
    const bottom = { node: startNode, edge: start.edge };
    const fake = new BeveledEdgeFake(top, bottom, this.run.workingGeometry, this.run.settings);
    this.fakeEdges.push(fake);
    fake.startCorner = this.structures.vertexToEdgeCornerMap.get(vertex) ?? null;
    fake.startCorner?.addEdge(fake);

    if (innerEdges.length === 1) {
      const face = this.getFakeFace(innerEdges[0]);
      for (const node of [startNode, endNode]) this.addToFace(node, face);
      return;
    }
    const half = Math.floor(innerEdges.length / 2);
    startNode.addIncidentEdges(innerEdges.slice(0, half));
    endNode.addIncidentEdges(innerEdges.slice(half));
    for (let i = 0; i + 1 < innerEdges.length; i++) {
      const face = innerEdges[i].getCommonFace(innerEdges[i + 1]);
      if (i < half) this.addToFace(startNode, face);
      if (i + 1 >= half) this.addToFace(endNode, face);
    }
  }

  /** A single edge that ends between two split nodes opens up. Its fake face collects the nodes that are to close it. */
  private getFakeFace(edge: Edge): Face {
    let face = this.edgeToFakeFaceMap.get(edge);
    if (!face) {
      face = new Face([edge.start, edge.end]);
      this.edgeToFakeFaceMap.set(edge, face);
      this.moveNodesPerFace.set(face, new Set());
    }
    return face;
  }
}

/** Walks around the vertex, counter-clockwise. */
function findGaps(vertex: Vertex, beveled: readonly Edge[]): Gap[] {
  const gaps: Gap[] = [];
  let { edge, face } = findWalkStart(vertex);
  let start: Side | null = null;
  let innerEdges: Edge[] = [];
  // Two turns meet every gap, unless the faces form more than one fan.
  for (let steps = 2 * vertex.edges.length; gaps.length < beveled.length; steps--) {
    const current = edge;
    const nextFace = current.getOtherFace(face);
    const nextEdge = nextFace?.edges.find((other) => other !== current && other.hasVertex(vertex));
    if (!nextFace || !nextEdge || steps < 0) {
      throw new Error("Beveler: cannot find next face, vertex must be non-manifold");
    }
    if (beveled.includes(edge)) {
      if (start) gaps.push({ vertex, start, end: { edge, face }, innerEdges });
      start = { edge, face: nextFace };
      innerEdges = [];
    } else innerEdges.push(edge);
    [edge, face] = [nextEdge, nextFace];
  }
  return gaps;
}

/** An edge, and its face that runs along it into the vertex. */
function findWalkStart(vertex: Vertex): Side {
  const runsIn = (edge: Edge, { edges }: Face) =>
    edges[(edges.indexOf(edge) + 1) % edges.length].hasVertex(vertex);
  const edge =
    vertex.edges.findLast((edge) => edge.faces.length === 1 && runsIn(edge, edge.faces[0])) ??
    (vertex.edges.findLast((edge) => edge.isManifold()) as Edge); // as the beveled ones are
  return { edge, face: edge.faces[runsIn(edge, edge.faces[0]) ? 0 : 1] };
}

function isConcave({ vertex, start, end }: Gap): boolean {
  const turn = cross(start.edge.getDirectionFromVertex(vertex), end.edge.getDirectionFromVertex(vertex));
  return turn.length() > 0.01 && turn.normalize().dot(end.face.getNormal()) < -0.01;
}

/** Perpendicular to the edge, into the face. */
function getInwardNormal({ edge, face }: Side): Vector3 {
  const normal = edge.getDirection().cross(face.getNormal());
  return face.areAdjacentVerticesInOrder(edge.start, edge.end) ? normal.negate() : normal;
}

function getMaxLengthFromInnerEdges(edges: readonly Edge[]): number {
  return edges.length === 0
    ? Infinity
    : edges.reduce((sum, edge) => sum + edge.getLength(), 0) / edges.length;
}

/** Lets each split node slide along its edge as fast as the node across the strip does. */
export function adjustMoveNodes(fakeEdges: readonly BeveledEdgeFake[]): void {
  for (const fake of fakeEdges) {
    for (const strip of fake.startCorner?.beveledEdges ?? []) {
      for (const { node, edge } of [fake.top, fake.bottom]) {
        const across = strip.edge === edge && strip.getNodeAcross(node);
        if (!across) continue;
        const along = edge.getDirection();
        node.direction.addScaledVector(along, across.direction.dot(along));
      }
    }
  }
}
