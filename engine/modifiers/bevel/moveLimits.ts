import { Quaternion, Vector2, Vector3 } from "../../core/math";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import type { SelectionMask } from "../../scene/selection/selectionMask";
import type { BevelAlgorithm } from "./bevelAlgorithm";
import type { BevelMoveNode } from "./bevelMoveNode";
import type { BevelSettings } from "./bevelSettings";
import type { FaceBevels } from "./faceBevels";
import { getNodesAt, type MoveNodes } from "./moveNodes";
import { cross, subtract } from "./profiles";

const UP = new Vector3(0, 0, 1);

/** Lowers the limits of nodes, and finds the amount beyond which none of them moves any more. */
class MoveLimiter {
  private largest = -Infinity;

  constructor(private readonly isOn: boolean) {}

  lower(node: BevelMoveNode, limit: number): void {
    node.maxLength = this.isOn ? Math.min(node.maxLength, limit) : Infinity;
  }

  note(limit: number): void {
    this.largest = Math.max(this.largest, limit);
  }

  getGlobalLimit(): number {
    return this.largest === -Infinity || !this.isOn ? Infinity : this.largest;
  }
}

/** Stops the nodes of edges and vertices where they meet their neighbours. Returns the global limit. */
export function setMoveLimits(nodes: MoveNodes, mask: SelectionMask, settings: BevelSettings): number {
  const limiter = new MoveLimiter(settings.moveLimitsOn);
  if (mask.vertex) limitAlongEdges(nodes, limiter);
  else if (mask.edge) limitInFaces(nodes, limiter);
  return limiter.getGlobalLimit();
}

function limitAlongEdges({ moveNodes, moveNodesPerVertex }: MoveNodes, limiter: MoveLimiter): void {
  for (const node of moveNodes) {
    const farEnd = node.sourceEdge?.getOtherVertex(node.start);
    if (farEnd && moveNodesPerVertex.has(farEnd)) limiter.lower(node, node.maxLength / 2);
    limiter.note(node.maxLength);
  }
}

function limitInFaces(nodes: MoveNodes, limiter: MoveLimiter): void {
  for (const face of nodes.moveNodesPerFace.keys()) {
    const normal = face.getNormal();
    const groups = face.vertices.map((vertex) => getNodesAt(nodes, face, vertex));
    groups.forEach((group, i) => {
      const neighbours = [...groups[(i || groups.length) - 1], ...groups[(i + 1) % groups.length]];
      for (const node of group) {
        for (const neighbour of neighbours) limiter.lower(node, getMoveLimit(node, neighbour, normal));
        limiter.note(node.maxLength);
      }
    });
  }
}

/**
 * Stops the corners of inset faces where they meet their neighbours, or an edge further away. Returns the global limit
 * of these and of the nodes before them.
 */
export function setMoveLimitsForFaces(
  { faceMoveNodes, faceVertices }: FaceBevels,
  { faceMoveLimits, globalMoveLimit, settings }: BevelAlgorithm,
): number {
  const limiter = new MoveLimiter(settings.moveLimitsOn);
  if (faceMoveLimits.length > 0) {
    for (const [i, node] of faceMoveNodes.entries()) limiter.lower(node, faceMoveLimits[i]);
    return globalMoveLimit;
  }
  if (globalMoveLimit !== Infinity) limiter.note(globalMoveLimit);
  const nodes = new Map<Vertex, BevelMoveNode>(faceVertices.map((vertex, i) => [vertex, faceMoveNodes[i]]));
  for (const [vertex, node] of nodes) {
    const edges = vertex.edges.filter((edge) => nodes.has(edge.getOtherVertex(vertex)));
    for (const edge of edges) {
      const other = nodes.get(edge.getOtherVertex(vertex)) as BevelMoveNode;
      const limit = getMoveLimit(node, other, cross(node.direction, other.direction));
      for (const each of [node, other]) limiter.lower(each, limit);
    }
    const loop = (edges.length >= 2 && edges[0].getCommonFace(edges[1])?.vertices) || [];
    const corner = loop.indexOf(vertex);
    for (let i = corner + 2; i < corner + loop.length - 2; i++) {
      const [a, b] = [i, i + 1].map((place) => nodes.get(loop[place % loop.length]));
      if (!a || !b) continue;
      const limit = getOffsetOnIntersectionWithOpposite(node, a, b);
      for (const each of [node, a, b]) limiter.lower(each, limit);
    }
    limiter.note(node.maxLength);
  }
  return limiter.getGlobalLimit();
}

/** Returns the function that lays vectors into a plane. A zero normal stands for +Z. */
function flattenInto(normal: Vector3): (vector: Vector3) => Vector2 {
  const turn = new Quaternion();
  if (normal.lengthSq() > 0) turn.setFromUnitVectors(normal.clone().normalize(), UP);
  return (vector) => new Vector2().copy(vector.clone().applyQuaternion(turn));
}

/** The amount at which a node reaches the path of another, as seen along the normal. */
export function getMoveLimit(node: BevelMoveNode, other: BevelMoveNode, normal: Vector3): number {
  const heading = node.direction.clone().normalize();
  const cosine = heading.dot(other.direction.clone().normalize());
  const offset = subtract(other.start, node.start);
  if (cosine > 0.99) return Infinity;
  if (cosine < -0.99) {
    const headOn = offset.length() / (node.direction.length() + other.direction.length());
    return offset.normalize().dot(heading) > 0.999 ? headOn : Infinity;
  }
  const [gap, own, others] = [offset, node.direction, other.direction].map(flattenInto(normal));
  const ownAmount = gap.cross(others) / own.cross(others);
  const otherAmount = gap.cross(own) / own.cross(others);
  const least = 0.0001 * Math.min(1, offset.length());
  return ownAmount > least && otherAmount > least ? ownAmount : Infinity;
}

/** The amount at which a node reaches the moving segment between two others. */
export function getOffsetOnIntersectionWithOpposite(
  node: BevelMoveNode,
  a: BevelMoveNode,
  b: BevelMoveNode,
): number {
  // Everything is relative to the first end of the segment.
  const relative = [node, b].flatMap((each) => [
    subtract(each.start, a.start),
    subtract(each.direction, a.direction),
  ]);
  const [point, pointMove, side, sideMove] = relative.map(flattenInto(cross(relative[0], relative[2])));
  const amount = getFirstPositiveRoot(
    pointMove.cross(sideMove),
    point.cross(sideMove) + pointMove.cross(side),
    point.cross(side),
  );
  if (amount === Infinity) return Infinity;
  point.addScaledVector(pointMove, amount);
  side.addScaledVector(sideMove, amount);
  const least = 0.01 * Math.min(1, side.length());
  const axis = (["x", "y"] as const).find((axis) => Math.abs(side[axis]) > least);
  const place = axis ? point[axis] / side[axis] : Infinity;
  return place > -0.001 && place < 1.001 ? amount : Infinity;
}

/** Of a t² + b t + c. This form stays exact when `a` is 0, or only a rounding error away from it. */
function getFirstPositiveRoot(a: number, b: number, c: number): number {
  const q = -(b + (b < 0 ? -1 : 1) * Math.sqrt(b * b - 4 * a * c)) / 2;
  return Math.min(...[q / a, c / q].filter((root) => root > 0));
}
