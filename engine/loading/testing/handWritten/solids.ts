/**
 * Turns a few sizes into plain records of parametric bodies. Each shape function fills in the
 * primitive's fields, with fixed segment counts, and hands them to `solid`, which adds the placing
 * and its defaults. Rotations are quaternions in the order x, y, z, w; `turn` makes one from an
 * angle and `combine` chains two. The functions keep no state, so they can be called in any order.
 */
export type Vector = readonly [number, number, number];
export type Quaternion = readonly [number, number, number, number];

/** One parametric body, of a node type of the scene format. */
export interface Solid {
  readonly name: string;
  readonly material: string;
  readonly type: string;
  /**
   * The field names depend on the type, and nothing here checks that the two match.
   */
  readonly primitive: Readonly<Record<string, unknown>>;
  readonly at: Vector;
  readonly turned: Quaternion;
  readonly scale: Vector;
}

/**
 * A cone takes the radius for its base only, a cylinder for both ends.
 */
interface Round {
  readonly radius: number;
  readonly height: number;
  /** How far its edges are rounded. */
  readonly edge?: number;
}

/**
 * Each part may be left out by itself; `solid` then puts in the origin, no rotation or no scaling.
 */
interface Placing {
  /** Where the middle of the solid's base stands. */
  readonly at?: Vector;
  readonly turned?: Quaternion;
  readonly scale?: Vector;
}

/**
 * Solids without a placing share this very array and `UNSCALED`, so neither may be changed in
 * place.
 */
export const UNTURNED: Quaternion = [0, 0, 0, 1];
export const UNSCALED: Vector = [1, 1, 1];

/** A rotation about one axis, in degrees. */
export function turn(axis: "x" | "y" | "z", degrees: number): Quaternion {
  // A quaternion holds the sine and cosine of half the angle, hence 360 and not 180. A turn of 90
  // degrees about y gives about [0, 0.707, 0, 0.707].
  const half = (degrees * Math.PI) / 360;
  const s = Math.sin(half);
  return [axis === "x" ? s : 0, axis === "y" ? s : 0, axis === "z" ? s : 0, Math.cos(half)];
}

/** The second rotation, then the first. */
export function combine([ax, ay, az, aw]: Quaternion, [bx, by, bz, bw]: Quaternion): Quaternion {
  // The quaternion product of the first and the second, in which the order matters: tilting by 60
  // degrees about x after turning by -90 about z gives about [0.354, 0.354, -0.612, 0.612].
  return [
    aw * bx + ax * bw + ay * bz - az * by,
    aw * by - ax * bz + ay * bw + az * bx,
    aw * bz + ax * by - ay * bx + az * bw,
    aw * bw - ax * bx - ay * by - az * bz,
  ];
}

function solid(
  type: string,
  name: string,
  material: string,
  primitive: Solid["primitive"],
  { at = [0, 0, 0], turned = UNTURNED, scale = UNSCALED }: Placing = {},
): Solid {
  // The shape's own fields are spread last and would win over `computeNormals`.
  return { name, material, type, primitive: { computeNormals: true, ...primitive }, at, turned, scale };
}

/**
 * A radius of 0 switches the rounding off, which is how a cylinder or cone without an edge stays
 * sharp.
 */
const rounded = (radius: number) => ({
  roundnessRadius: String(radius),
  roundnessRadiusSegments: 6,
  roundnessEnabled: radius > 0,
});

export function box(name: string, material: string, [x, y, z]: Vector, radius: number, placing?: Placing) {
  const boxDimensions = { x: String(x), y: String(y), z: String(z) };
  const primitive = { boxDimensions, boxSegments: { x: 1, y: 1, z: 1 }, ...rounded(radius) };
  return solid("PRIMITIVE_BOX", name, material, primitive, placing);
}

export function cylinder(name: string, material: string, size: Round, placing?: Placing) {
  const primitive = {
    cylinderRadiusTop: String(size.radius),
    cylinderRadiusBottom: String(size.radius),
    cylinderHeight: String(size.height),
    cylinderRadiusSegments: 64,
    cylinderHeightSegments: 1,
    cylinderCapSegments: 1,
    cylinderCloseEnds: true,
    ...rounded(size.edge ?? 0),
  };
  return solid("PRIMITIVE_CYLINDER", name, material, primitive, placing);
}

export function cone(name: string, material: string, size: Round, placing?: Placing) {
  const primitive = {
    coneRadiusBottom: String(size.radius),
    coneHeight: String(size.height),
    coneRadiusSegments: 64,
    coneHeightSegments: 1,
    coneCloseEnds: true,
    ...rounded(size.edge ?? 0),
  };
  return solid("PRIMITIVE_CONE", name, material, primitive, placing);
}

export function sphere(name: string, material: string, radius: number, placing?: Placing) {
  const primitive = { sphereRadius: String(radius), sphereWidthSegments: 64, sphereHeightSegments: 32 };
  return solid("PRIMITIVE_SPHERE", name, material, primitive, placing);
}

export function torus(name: string, material: string, ring: number, tube: number, placing?: Placing) {
  const primitive = {
    torusRingRadius: String(ring),
    torusTubeRadius: String(tube),
    torusRingSegments: 64,
    torusTubeSegments: 24,
  };
  return solid("PRIMITIVE_TORUS", name, material, primitive, placing);
}

/** Its axis runs from the middle of its base upwards; the height counts both caps. */
export function capsule(name: string, material: string, radius: number, height: number, placing?: Placing) {
  // These sizes stay numbers, whereas the other shapes write theirs as strings.
  const primitive = {
    capsuleRadius: radius,
    capsuleHeight: height,
    capsuleHeightSegments: 1,
    capsuleCapSegments: 12,
    capsuleRadiusSegments: 32,
  };
  return solid("PRIMITIVE_CAPSULE", name, material, primitive, placing);
}
