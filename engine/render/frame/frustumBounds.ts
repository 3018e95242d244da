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

/** What a camera sees, up to a distance. */
class ViewVolume {
  private constructor(
    /** In world space: near, far, left, right, bottom, top, with their normals pointing inwards. */
    readonly planes: readonly Plane[],
    /** The corners in world space, near ones first. */
    readonly vertices: readonly Vector3[],
  ) {}

  static perspective(cameraMatrix: Matrix4, projMatrix: Matrix4, maxDistance: number): ViewVolume {
    const near = getProjectionNear(projMatrix);
    const far = Math.min(getProjectionFar(projMatrix), maxDistance);
    const [slopeX, slopeY] = [1 / projMatrix.elements[0], 1 / projMatrix.elements[5]];
    const plane = (x: number, y: number, z: number, constant = 0) =>
      new Plane(new Vector3(x, y, z).normalize(), constant).applyMatrix4(cameraMatrix);
    const planes = [
      plane(0, 0, -1, -near),
      plane(0, 0, 1, far),
      plane(1, 0, -slopeX),
      plane(-1, 0, -slopeX),
      plane(0, 1, -slopeY),
      plane(0, -1, -slopeY),
    ];
    const vertices = getBoxCorners(UNIT_CUBE).map((corner) => {
      const distance = corner.z < 0 ? near : far;
      corner.set(corner.x * slopeX, corner.y * slopeY, -1).multiplyScalar(distance);
      return corner.applyMatrix4(cameraMatrix);
    });
    return new ViewVolume(planes, vertices);
  }

  static orthographic(cameraMatrix: Matrix4, projMatrix: Matrix4): ViewVolume {
    const toWorld = projMatrix.clone().invert().premultiply(cameraMatrix);
    return new ViewVolume(
      getBoxPlanes(UNIT_CUBE).map((plane) => plane.applyMatrix4(toWorld)),
      getBoxCorners(UNIT_CUBE).map((corner) => corner.applyMatrix4(toWorld)),
    );
  }

  /** Says how much of the box last measured is seen. */
  test(matrix: Matrix4): "all" | "part" | "none" {
    let seen: "all" | "part" = "all";
    for (const plane of this.planes) {
      const distance = plane.distanceToPoint(center);
      const reach = getReach(plane, matrix);
      if (distance + reach <= 0) return "none";
      if (distance - reach <= 0) seen = "part";
    }
    return seen;
  }

  /** Calls back with the corners of what both a box and the volume contain. */
  forEachCommonCorner(box: Box3, matrix: Matrix4, callback: (point: Vector3) => void): void {
    const corners = getBoxCorners(box).map((corner) => corner.applyMatrix4(matrix));
    const planes = getBoxPlanes(box).map((plane) => plane.applyMatrix4(matrix));
    for (const face of FACES) {
      crop(
        face.map((i) => corners[i]),
        this.planes,
      ).forEach(callback);
      crop(
        face.map((i) => this.vertices[i]),
        planes,
      ).forEach(callback);
    }
  }
}

/**
 * The two boxes that shadows from far away are fitted to: one around all items, and one around what the camera sees of
 * them. Both are worked out when they are read, so frames without such shadows don't pay for them.
 */
export class FrustumBounds {
  private readonly boxes: Box3[] = [];
  private readonly matrices: Matrix4[] = [];
  private readonly pSceneBox = new Box3();
  private readonly pViewBox = new Box3();
  // How many of the boxes each has taken in.
  private sceneCount = 0;
  private viewCount = 0;

  /** `maxShadowDistance` counts from the nearest thing in view, and only in perspective. */
  constructor(
    private readonly cameraMatrix: Matrix4,
    private readonly projMatrix: Matrix4,
    private readonly maxShadowDistance: number,
  ) {}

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
    if (this.viewCount < this.boxes.length) {
      this.viewCount = this.boxes.length;
      this.fitViewBox();
    }
    return this.pViewBox;
  }

  get sceneRadius(): number {
    return this.sceneBox.getSize(half).length() / 2;
  }

  private fitViewBox(): void {
    const volume = this.getShadowedVolume();
    this.pViewBox.makeEmpty();
    this.boxes.forEach((box, i) => {
      const matrix = this.matrices[i];
      if (this.pViewBox.containsBox(measure(box, matrix))) return;
      const seen = volume.test(matrix);
      if (seen === "all") this.pViewBox.union(worldBox);
      if (seen === "part")
        volume.forEachCommonCorner(box, matrix, (point) => this.pViewBox.expandByPoint(point));
    });
  }

  private getShadowedVolume(): ViewVolume {
    const { cameraMatrix, projMatrix, maxShadowDistance } = this;
    if (isOrthographic(projMatrix)) return ViewVolume.orthographic(cameraMatrix, projMatrix);
    const whole = ViewVolume.perspective(cameraMatrix, projMatrix, Number.POSITIVE_INFINITY);
    const eye = new Plane(new Vector3(0, 0, -1)).applyMatrix4(cameraMatrix);
    const isDeep = getBoxCorners(this.sceneBox).some(
      (corner) => eye.distanceToPoint(corner) > maxShadowDistance,
    );
    if (!isDeep) return whole;
    const nearest = this.findNearest(whole, eye);
    return ViewVolume.perspective(cameraMatrix, projMatrix, nearest + maxShadowDistance);
  }

  /**
   * The smallest distance from the camera's plane of what the volume contains; 0 when it is empty. What surrounds the
   * camera, such as the floor on which a house stands, only counts when there is nothing else.
   */
  private findNearest(volume: ViewVolume, eye: Plane, countsSurroundings = false): number {
    let nearest = Number.POSITIVE_INFINITY;
    this.boxes.forEach((box, i) => {
      const matrix = this.matrices[i];
      measure(box, matrix);
      const distance = eye.distanceToPoint(center) - getReach(eye, matrix);
      if (distance >= nearest || (distance < 0 && !countsSurroundings)) return;
      const seen = volume.test(matrix);
      if (seen === "all") nearest = distance;
      if (seen !== "part") return;
      volume.forEachCommonCorner(box, matrix, (point) => {
        nearest = Math.min(nearest, eye.distanceToPoint(point));
      });
    });
    if (Number.isFinite(nearest)) return nearest;
    return countsSurroundings ? 0 : this.findNearest(volume, eye, true);
  }
}

/** How far the box last measured extends from its centre towards a plane. */
function getReach({ normal: { x, y, z } }: Plane, { elements: m }: Matrix4): number {
  return (
    Math.abs(x * m[0] + y * m[1] + z * m[2]) * half.x +
    Math.abs(x * m[4] + y * m[5] + z * m[6]) * half.y +
    Math.abs(x * m[8] + y * m[9] + z * m[10]) * half.z
  );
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
