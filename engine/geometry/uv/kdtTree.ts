import { Box3, Vector3 } from "../../core/math";
import { getTriangleBoundingBoxIntersection } from "../tools/triangles";

/** A triangle in a tree, which holds the very object. */
export interface TreeTriangle {
  readonly vertices: readonly [Vector3, Vector3, Vector3];
}

type Axis = "x" | "y" | "z";

/** Boxes overlap a little, so that no triangle is lost between them. */
const BOX_MARGIN = 0.001;
const SPLIT_COUNT = 8;
/** A split that puts too many triangles on both sides isn't worth it. */
const MAX_GROWTH = 1.5;

const center = new Vector3();
const size = new Vector3();

/** Parts space in two, again and again, to find triangles by their place. A triangle may be in several leaves. */
export class KDTTree<T extends TreeTriangle> {
  private readonly boundingBox: Box3;
  private readonly children: readonly KDTTree<T>[];
  /** Those of a leaf. */
  private readonly triangles: readonly T[];

  constructor(triangles: readonly T[], depthLeft: number, boundingBox: Readonly<Box3>) {
    this.boundingBox = boundingBox.clone().expandByScalar(BOX_MARGIN);
    const parts = depthLeft > 0 && triangles.length > 2 ? splitTriangles(triangles, this.boundingBox) : null;
    this.triangles = parts === null ? filterTriangles(triangles, this.boundingBox) : [];
    this.children = (parts ?? [])
      .map((part) => new KDTTree(part.triangles, depthLeft - 1, part.box))
      .filter((child) => child.triangles.length + child.children.length > 0);
  }

  /** The triangles near a box. Those in several leaves are there several times. */
  getTrianglesInBox(box: Readonly<Box3>): T[] {
    const found: T[] = [];
    const stack: KDTTree<T>[] = [this];
    for (let node = stack.pop(); node; node = stack.pop()) {
      for (const triangle of node.triangles) found.push(triangle);
      stack.push(...node.children.filter((child) => child.boundingBox.intersectsBox(box)));
    }
    return found;
  }
}

function filterTriangles<T extends TreeTriangle>(triangles: readonly T[], box: Box3): T[] {
  box.getCenter(center);
  const halfSize = box.getSize(size).divideScalar(2);
  return triangles.filter(({ vertices }) => getTriangleBoundingBoxIntersection(vertices, center, halfSize));
}

interface Part<T> {
  readonly triangles: readonly T[];
  readonly box: Box3;
}

/** Cuts the longest side of a box where a search has least to do; null when no cut is worth it. */
function splitTriangles<T extends TreeTriangle>(triangles: readonly T[], box: Box3): Part<T>[] | null {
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
    const [left, right] = splitBox(box, axis, candidate);
    const cost = getSurface(left) * leftCount + getSurface(right) * rightCount;
    if (cost < lowestCost) {
      lowestCost = cost;
      position = candidate;
    }
  }

  const left = triangles.filter((_, i) => lows[i] <= position);
  const right = triangles.filter((_, i) => highs[i] >= position);
  if (left.length + right.length >= MAX_GROWTH * triangles.length) return null;
  const [leftBox, rightBox] = splitBox(box, axis, position);
  return [
    { triangles: left, box: leftBox },
    { triangles: right, box: rightBox },
  ];
}

function splitBox({ min, max }: Box3, axis: Axis, position: number): [left: Box3, right: Box3] {
  const left = new Box3(min.clone(), max.clone());
  const right = left.clone();
  left.max[axis] = position;
  right.min[axis] = position;
  return [left, right];
}

function getSurface(box: Box3): number {
  const { x, y, z } = box.getSize(size).divideScalar(1000);
  return 2 * (x * y + y * z + z * x);
}
