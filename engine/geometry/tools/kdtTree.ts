import { Box3, Vector3, type Vector3Like } from "../../core/math";
import {
  getPointToTriangleDistance,
  getRayTriangleIntersection,
  getTriangleBoundingBoxIntersection,
} from "./triangles";

/** A triangle in a tree, which keeps a reference to it. */
export interface TreeTriangle {
  readonly vertices: readonly [Vector3, Vector3, Vector3];
}

const AXES = ["x", "y", "z"] as const;
type Axis = (typeof AXES)[number];

/** Boxes overlap a little, so that no triangle is lost between them. Below a size of 1, this is a share of theirs. */
const BOX_MARGIN = 0.001;
const SPLIT_COUNT = 8;
/** A split that puts too many triangles on both sides isn't worth it. */
const MAX_GROWTH = 1.5;

const center = new Vector3();
const size = new Vector3();

/** A ray and the nearest triangle that it hits. */
export interface KDRay<T extends TreeTriangle> {
  readonly start: Vector3Like;
  /** Parameters count in its length, which need not be 1. */
  readonly direction: Vector3Like;
  readonly minParam: number;
  /** The parameter of the hit; without one, the bound that was given. */
  maxParam: number;
  hit: T | null;
  /** The leaf in which the hit was found. */
  hitnode: KDTTree<T> | null;
}

/** A k-d tree of triangles, for ray casts and distance queries. A triangle may be in several leaves. */
export class KDTTree<T extends TreeTriangle> {
  readonly boundingBox: Box3;
  /** Those of a leaf. */
  readonly triangles: readonly T[] = [];
  private readonly leftNode: KDTTree<T> | null = null;
  private readonly rightNode: KDTTree<T> | null = null;
  private readonly axis: Axis = "z";
  private readonly splitPosition: number = 0;

  constructor(triangles: readonly T[], depthLeft: number, boundingBox: Readonly<Box3>) {
    const margin = BOX_MARGIN * Math.min(1, Math.max(...boundingBox.getSize(size)));
    this.boundingBox = boundingBox.clone().expandByScalar(margin);
    const split =
      depthLeft > 0 && triangles.length > 2 ? classifyTriangles(triangles, this.boundingBox) : null;
    if (split === null) {
      this.triangles = filterTriangles(triangles, this.boundingBox);
      return;
    }
    this.axis = split.axis;
    this.splitPosition = split.position;
    const boxes = splitBox(this.boundingBox, split.axis, split.position);
    [this.leftNode, this.rightNode] = split.sides.map((side, i) => {
      const child = new KDTTree(side, depthLeft - 1, boxes[i]);
      return child.isLeaf() && child.triangles.length === 0 ? null : child;
    });
  }

  /** Finds the nearest hit, from either side, between two parameters. On a tie, the leaf's last triangle wins. */
  rayIntersect(start: Vector3Like, direction: Vector3Like, minParam: number, maxParam: number): KDRay<T> {
    const ray: KDRay<T> = { start, direction, minParam, maxParam, hit: null, hitnode: null };
    if (isBoxOnRay(ray, this.boundingBox)) this.trace(ray, minParam, maxParam);
    return ray;
  }

  /** Searches the stretch of the ray that passes through this node, near side first. Returns whether it hit. */
  private trace(ray: KDRay<T>, from: number, to: number): boolean {
    const { start, direction } = ray;
    if (this.isLeaf()) {
      for (const triangle of this.triangles) {
        const end = Math.min(to, ray.maxParam);
        const parameter = getRayTriangleIntersection(start, direction, triangle.vertices, from, end);
        if (parameter !== null) [ray.hit, ray.hitnode, ray.maxParam] = [triangle, this, parameter];
      }
      return ray.hit !== null;
    }
    const { leftNode, rightNode, axis } = this;
    const toPlane = this.splitPosition - start[axis];
    if (direction[axis] === 0) {
      return Boolean(
        (toPlane >= 0 && leftNode?.trace(ray, from, to)) || (toPlane <= 0 && rightNode?.trace(ray, from, to)),
      );
    }
    const crossing = toPlane / direction[axis];
    const [near, far] = direction[axis] > 0 ? [leftNode, rightNode] : [rightNode, leftNode];
    return Boolean(
      (from <= crossing && near?.trace(ray, from, Math.min(to, crossing))) ||
        (to >= crossing && far?.trace(ray, Math.max(from, crossing), to)),
    );
  }

  /** Returns the distance to the nearest triangle, or exactly `maxDistance` when none is nearer. */
  getDistanceToPoint(point: Vector3Like, maxDistance: number): number {
    let nearest = maxDistance;
    for (const { vertices } of this.triangles) {
      const distance = getPointToTriangleDistance(point, vertices);
      if (distance < nearest) nearest = distance;
    }
    const height = point[this.axis] - this.splitPosition;
    const [near, far] = height < 0 ? [this.leftNode, this.rightNode] : [this.rightNode, this.leftNode];
    if (near) nearest = near.getDistanceToPoint(point, nearest);
    return far && Math.abs(height) <= nearest ? far.getDistanceToPoint(point, nearest) : nearest;
  }

  /** Returns the triangles near a box. Those in several leaves are there several times. */
  getTrianglesInBox(box: Readonly<Box3>): T[] {
    return this.flatten((node) => node.boundingBox.intersectsBox(box)).flatMap(({ triangles }) => triangles);
  }

  /** Returns the leaves, from right to left, below the nodes that pass the test. The root isn't tested. */
  flatten(test: (node: KDTTree<T>) => boolean = () => true): KDTTree<T>[] {
    const leaves: KDTTree<T>[] = [];
    const stack: KDTTree<T>[] = [this];
    for (let node = stack.pop(); node; node = stack.pop()) {
      if (node.isLeaf()) leaves.push(node);
      for (const child of [node.leftNode, node.rightNode]) if (child && test(child)) stack.push(child);
    }
    return leaves;
  }

  private isLeaf(): boolean {
    return this.leftNode === null && this.rightNode === null;
  }
}

function isBoxOnRay({ start, direction, maxParam }: KDRay<TreeTriangle>, { min, max }: Box3): boolean {
  let [entry, exit] = [-Number.MAX_VALUE, Number.MAX_VALUE];
  for (const axis of AXES) {
    const [low, high] = [min[axis] - start[axis], max[axis] - start[axis]];
    if (direction[axis] !== 0) {
      entry = Math.max(entry, Math.min(low / direction[axis], high / direction[axis]));
      exit = Math.min(exit, Math.max(low / direction[axis], high / direction[axis]));
    } else if (low > 0 || high < 0) {
      return false;
    }
  }
  return exit >= entry && exit >= 0 && entry <= maxParam;
}

function filterTriangles<T extends TreeTriangle>(triangles: readonly T[], box: Box3): T[] {
  box.getCenter(center);
  const halfSize = box.getSize(size).divideScalar(2);
  return triangles.filter(({ vertices }) => getTriangleBoundingBoxIntersection(vertices, center, halfSize));
}

interface Split<T> {
  readonly axis: Axis;
  readonly position: number;
  readonly sides: readonly [left: T[], right: T[]];
}

/** Splits the longest side of a box at the lowest search cost; null when no split pays off. */
function classifyTriangles<T extends TreeTriangle>(triangles: readonly T[], box: Box3): Split<T> | null {
  const { x, y, z } = box.getSize(size);
  const axis = x > y && x > z ? "x" : y > z ? "y" : "z";
  const lows = triangles.map(({ vertices: [a, b, c] }) => Math.min(a[axis], b[axis], c[axis]));
  const highs = triangles.map(({ vertices: [a, b, c] }) => Math.max(a[axis], b[axis], c[axis]));

  let position = (box.min[axis] + box.max[axis]) / 2;
  let lowestCost = Number.MAX_VALUE;
  for (let i = 1; i <= SPLIT_COUNT; i++) {
    const share = i / (SPLIT_COUNT + 1);
    const candidate = box.min[axis] * (1 - share) + box.max[axis] * share;
    const leftCount = lows.reduce((count, low) => (low <= candidate ? count + 1 : count), 0);
    const rightCount = highs.reduce((count, high) => (high >= candidate ? count + 1 : count), 0);
    const cost = getCostEstimate(splitBox(box, axis, candidate), leftCount, rightCount);
    if (cost < lowestCost) {
      lowestCost = cost;
      position = candidate;
    }
  }

  const left = triangles.filter((_, i) => lows[i] <= position);
  const right = triangles.filter((_, i) => highs[i] >= position);
  const hasEnoughBranching = left.length + right.length < MAX_GROWTH * triangles.length;
  return hasEnoughBranching ? { axis, position, sides: [left, right] } : null;
}

function splitBox({ min, max }: Box3, axis: Axis, position: number): [left: Box3, right: Box3] {
  const left = new Box3(min.clone(), max.clone());
  const right = left.clone();
  left.max[axis] = position;
  right.min[axis] = position;
  return [left, right];
}

function getCostEstimate([left, right]: readonly Box3[], leftCount: number, rightCount: number): number {
  return getSurface(left) * leftCount + getSurface(right) * rightCount;
}

function getSurface(box: Box3): number {
  const { x, y, z } = box.getSize(size).divideScalar(1000);
  return 2 * (x * y + y * z + z * x);
}
