import { Quaternion, Vector2, Vector3 } from "../../core/math";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import type { BevelAlgorithm } from "./bevelAlgorithm";
import type { BevelMoveNode } from "./bevelMoveNode";
import { cross, subtract } from "./profiles";

const UP = new Vector3(0, 0, 1);

function lower({ settings }: BevelAlgorithm, node: BevelMoveNode, limit: number): void {
  node.maxLength = settings.moveLimitsOn ? Math.min(node.maxLength, limit) : Infinity;
}

function noteLimit(bevel: BevelAlgorithm, node: BevelMoveNode): void {
  bevel.globalMoveLimit = Math.max(bevel.globalMoveLimit, node.maxLength);
}

function finishLimits(bevel: BevelAlgorithm): void {
  if (bevel.globalMoveLimit === -Infinity || !bevel.settings.moveLimitsOn) bevel.globalMoveLimit = Infinity;
}

/** Stops the nodes of edges and vertices where they meet their neighbours. */
export function setMoveLimits(bevel: BevelAlgorithm): void {
  bevel.globalMoveLimit = -Infinity;
  if (bevel.selectionMask.vertex) limitAlongEdges(bevel);
  else if (bevel.selectionMask.edge) limitInFaces(bevel);
  finishLimits(bevel);
}

function limitAlongEdges(bevel: BevelAlgorithm): void {
  for (const node of bevel.moveNodes) {
    const farEnd = node.sourceEdge?.getOtherVertex(node.start);
    if (farEnd && bevel.moveNodesPerVertex.has(farEnd)) lower(bevel, node, node.maxLength / 2);
    noteLimit(bevel, node);
  }
}

function limitInFaces(bevel: BevelAlgorithm): void {
  for (const face of bevel.moveNodesPerFace.keys()) {
    const normal = face.getNormal();
    const groups = face.vertices.map((vertex) => bevel.getNodesAt(face, vertex));
    groups.forEach((group, i) => {
      const neighbours = [...groups[(i || groups.length) - 1], ...groups[(i + 1) % groups.length]];
      for (const node of group) {
        for (const neighbour of neighbours) lower(bevel, node, getMoveLimit(node, neighbour, normal));
        noteLimit(bevel, node);
      }
    });
  }
}

/** Stops the corners of inset faces where they meet their neighbours, or an edge further away. */
export function setMoveLimitsForFaces(bevel: BevelAlgorithm): void {
  const { faceMoveNodes, faceMoveLimits, faceVertices } = bevel;
  if (faceMoveLimits.length > 0) {
    for (const [i, node] of faceMoveNodes.entries()) lower(bevel, node, faceMoveLimits[i]);
    return;
  }
  if (bevel.globalMoveLimit === Infinity) bevel.globalMoveLimit = -Infinity;
  const nodes = new Map<Vertex, BevelMoveNode>(faceVertices.map((vertex, i) => [vertex, faceMoveNodes[i]]));
  for (const [vertex, node] of nodes) {
    const edges = vertex.edges.filter((edge) => nodes.has(edge.getOtherVertex(vertex)));
    for (const edge of edges) {
      const other = nodes.get(edge.getOtherVertex(vertex)) as BevelMoveNode;
      const limit = getMoveLimit(node, other, cross(node.direction, other.direction));
      for (const each of [node, other]) lower(bevel, each, limit);
    }
    const loop = (edges.length >= 2 && edges[0].getCommonFace(edges[1])?.vertices) || [];
    const corner = loop.indexOf(vertex);
    for (let i = corner + 2; i < corner + loop.length - 2; i++) {
      const [a, b] = [i, i + 1].map((place) => nodes.get(loop[place % loop.length]));
      if (!a || !b) continue;
      const limit = getOffsetOnIntersectionWithOpposite(node, a, b);
      for (const each of [node, a, b]) lower(bevel, each, limit);
    }
    noteLimit(bevel, node);
  }
  finishLimits(bevel);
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
