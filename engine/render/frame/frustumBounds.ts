import { Box3, type Matrix4, Plane, Vector3 } from "../../core/math";
import { getProjectionFar, getProjectionNear, isOrthographic } from "../gl/uniformHelpers";

/** The faces of eight corners that are ordered as by `getBoxCorners`. */
const FACES = [
  [0, 1, 3, 2],
  [4, 5, 7, 6],
  [0, 1, 5, 4],
  [2, 3, 7, 6],
  [0, 2, 6, 4],
  [1, 3, 7, 5],
];

export const UNIT_CUBE = new Box3(new Vector3(-1, -1, -1), new Vector3(1, 1, 1));

/** x varies fastest, then y, then z. */
export function getBoxCorners({ min, max }: Box3): Vector3[] {
  return Array.from(
    { length: 8 },
    (_, i) => new Vector3((i & 1 ? max : min).x, (i & 2 ? max : min).y, (i & 4 ? max : min).z),
  );
}

/** With their normals pointing inwards. */
function getBoxPlanes({ min, max }: Box3): Plane[] {
  return (["z", "x", "y"] as const).flatMap((axis) => {
    const normal = Object.assign(new Vector3(), { [axis]: 1 });
    return [new Plane(normal, -min[axis]), new Plane(normal.clone().negate(), max[axis])];
  });
}

const center = new Vector3();
const half = new Vector3();
const worldBox = new Box3();

/**
 * The two boxes that shadows from far away are fitted to: one around all items, and one around what the camera sees of
 * them. Both are worked out when they are read, so frames without such shadows don't pay for them.
 */
export class FrustumBounds {
  /** In world space: near, far, left, right, bottom, top, with their normals pointing inwards. */
  readonly clippingPlanes: Plane[];
  /** The corners of the view volume in world space, near ones first. */
  readonly viewportVertices: Vector3[];
  private readonly boxes: Box3[] = [];
  private readonly matrices: Matrix4[] = [];
  private readonly pSceneBox = new Box3();
  private readonly pViewBox = new Box3();
  // How many of the boxes each has taken in.
  private sceneCount = 0;
  private viewCount = 0;

  constructor(cameraMatrix: Matrix4, projMatrix: Matrix4, maxShadowDistance: number) {
    let toWorld = cameraMatrix;
    this.viewportVertices = getBoxCorners(UNIT_CUBE);
    if (isOrthographic(projMatrix)) {
      toWorld = projMatrix.clone().invert().premultiply(cameraMatrix);
      this.clippingPlanes = getBoxPlanes(UNIT_CUBE);
    } else {
      const near = getProjectionNear(projMatrix);
      const far = Math.min(getProjectionFar(projMatrix), maxShadowDistance);
      const [slopeX, slopeY] = [1 / projMatrix.elements[0], 1 / projMatrix.elements[5]];
      const plane = (x: number, y: number, z: number, constant = 0) =>
        new Plane(new Vector3(x, y, z).normalize(), constant);
      this.clippingPlanes = [
        plane(0, 0, -1, -near),
        plane(0, 0, 1, far),
        plane(1, 0, -slopeX),
        plane(-1, 0, -slopeX),
        plane(0, 1, -slopeY),
        plane(0, -1, -slopeY),
      ];
      for (const corner of this.viewportVertices) {
        const distance = corner.z < 0 ? near : far;
        corner.set(corner.x * slopeX, corner.y * slopeY, -1).multiplyScalar(distance);
      }
    }
    for (const plane of this.clippingPlanes) plane.applyMatrix4(toWorld);
    for (const corner of this.viewportVertices) corner.applyMatrix4(toWorld);
  }

  /** Adds an item's local box under its world matrix or one of its joint matrices. Both are kept by reference. */
  testAndUpdate(box: Box3, matrix: Matrix4): void {
    this.boxes.push(box);
    this.matrices.push(matrix);
  }

  get sceneBox(): Box3 {
    for (; this.sceneCount < this.boxes.length; this.sceneCount++) {
      this.pSceneBox.union(measure(this.boxes[this.sceneCount], this.matrices[this.sceneCount]));
    }
    return this.pSceneBox;
  }

  get viewBox(): Box3 {
    for (; this.viewCount < this.boxes.length; this.viewCount++) {
      this.growViewBox(this.boxes[this.viewCount], this.matrices[this.viewCount]);
    }
    return this.pViewBox;
  }

  get sceneRadius(): number {
    return this.sceneBox.getSize(half).length() / 2;
  }

  private growViewBox(box: Box3, matrix: Matrix4): void {
    if (this.pViewBox.containsBox(measure(box, matrix))) return;
    const m = matrix.elements;
    let straddles = false;
    for (const plane of this.clippingPlanes) {
      const { x, y, z } = plane.normal;
      const distance = plane.distanceToPoint(center);
      const reach =
        Math.abs(x * m[0] + y * m[1] + z * m[2]) * half.x +
        Math.abs(x * m[4] + y * m[5] + z * m[6]) * half.y +
        Math.abs(x * m[8] + y * m[9] + z * m[10]) * half.z;
      if (distance + reach <= 0) return;
      straddles ||= distance - reach <= 0;
    }
    if (!straddles) {
      this.pViewBox.union(worldBox);
      return;
    }
    const corners = getBoxCorners(box).map((corner) => corner.applyMatrix4(matrix));
    const planes = getBoxPlanes(box).map((plane) => plane.applyMatrix4(matrix));
    this.growByClippedFaces(corners, this.clippingPlanes);
    this.growByClippedFaces(this.viewportVertices, planes);
  }

  private growByClippedFaces(corners: readonly Vector3[], planes: readonly Plane[]): void {
    for (const face of FACES) {
      const polygon = face.map((i) => corners[i]);
      for (const point of crop(polygon, planes)) this.pViewBox.expandByPoint(point);
    }
  }
}

/** Sets `worldBox` around a transformed box, `center` to its middle and `half` to its local half size. */
function measure(box: Box3, matrix: Matrix4): Box3 {
  const m = matrix.elements;
  box.getCenter(center).applyMatrix4(matrix);
  const { x, y, z } = box.getSize(half).multiplyScalar(0.5);
  const { min, max } = worldBox;
  max.set(
    Math.abs(m[0]) * x + Math.abs(m[4]) * y + Math.abs(m[8]) * z,
    Math.abs(m[1]) * x + Math.abs(m[5]) * y + Math.abs(m[9]) * z,
    Math.abs(m[2]) * x + Math.abs(m[6]) * y + Math.abs(m[10]) * z,
  );
  min.subVectors(center, max);
  max.add(center);
  return worldBox;
}

/** Sutherland-Hodgman: the part of a convex polygon that lies on or inside all planes. */
export function crop(polygon: readonly Vector3[], planes: readonly Plane[]): readonly Vector3[] {
  for (const plane of planes) {
    const clipped: Vector3[] = [];
    let previous = polygon[polygon.length - 1];
    let from = plane.distanceToPoint(previous);
    for (const current of polygon) {
      const to = plane.distanceToPoint(current);
      if (from >= 0 !== to >= 0) clipped.push(previous.clone().lerp(current, from / (from - to)));
      if (to >= 0) clipped.push(current);
      previous = current;
      from = to;
    }
    if (clipped.length < 3) return [];
    polygon = clipped;
  }
  return polygon;
}
