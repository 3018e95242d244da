import { type Quaternion, Vector3 } from "../../core/math";

type Axis = readonly [x: number, y: number, z: number];

const SIDES: readonly (readonly [normal: Axis, left: Axis, up: Axis])[] = [
  [
    [1, 0, 0],
    [0, 1, 0],
    [0, 0, 1],
  ],
  [
    [0, 1, 0],
    [-1, 0, 0],
    [0, 0, 1],
  ],
  [
    [0, 0, 1],
    [0, -1, 0],
    [1, 0, 0],
  ],
  [
    [-1, 0, 0],
    [0, -1, 0],
    [0, 0, 1],
  ],
  [
    [0, -1, 0],
    [1, 0, 0],
    [0, 0, 1],
  ],
  [
    [0, 0, -1],
    [0, -1, 0],
    [-1, 0, 0],
  ],
];

/** A side of a box that textures are projected from. */
export interface BoxSide {
  readonly normal: Vector3;
  /** The direction of u, with the width of the side as its length. */
  readonly left: Vector3;
  /** The direction of v, with the height of the side as its length. */
  readonly up: Vector3;
}

export function getBoxSides(orientation: Quaternion, scale: Vector3): BoxSide[] {
  const size = new Vector3(Math.abs(scale.x), Math.abs(scale.y), Math.abs(scale.z));
  return SIDES.map(([normal, left, up]) => ({
    normal: new Vector3(...normal).applyQuaternion(orientation),
    left: new Vector3(...left).multiply(size).applyQuaternion(orientation),
    up: new Vector3(...up).multiply(size).applyQuaternion(orientation),
  }));
}

/** The number of the side that a normal faces most: the first of equals, and 0 for no direction. */
export function findBoxSide(sides: readonly BoxSide[], normal: Vector3): number {
  let found = 0;
  let greatest = -1;
  for (let side = 0; side < sides.length; side++) {
    const dot = sides[side].normal.dot(normal);
    if (dot > greatest) {
      greatest = dot;
      found = side;
    }
  }
  return found;
}
