/*
 * Checks the matrix, direction and angle helpers on inputs whose results can be worked out by
 * hand, then the picking colours by a round trip and the Halton points by their known fractions.
 * Several rotations are judged by where they take a vector, not by their components. X, Y and Z
 * are shared between the tests, so they are cloned before any operation that works in place.
 */
import { describe, expect, it } from "vitest";
import { Euler, Matrix4, Quaternion, Vector3 } from ".";
import { getHaltonPoints } from "./halton";
import {
  addMatrices,
  avoidZeroScale,
  createZeroMatrix,
  equalsFloatQuaternion,
  equalsFloatVec3,
  getLookQuaternion,
  getOrientedAngle,
  getPerpendicularUnitVector,
  getQuaternionDifference,
  getRotationBetweenDirections,
  getSphericalAngles,
  getTRSDecomposition,
  isIdentity,
  matricesEqual,
  quaternionToContinuousEuler,
  unwrapAngleNear,
  wrapAngle,
} from "./mathHelpers";
import { getColorFromIndex, getIndexFromColor } from "./pickingColor";

const { PI } = Math;
const X = new Vector3(1, 0, 0);
const Y = new Vector3(0, 1, 0);
const Z = new Vector3(0, 0, 1);

describe("matrices", () => {
  it("compares strictly below the tolerance", () => {
    expect(isIdentity(new Matrix4().makeTranslation(1e-7, 0, 0))).toBe(true);
    expect(isIdentity(new Matrix4().makeTranslation(1e-6, 0, 0))).toBe(false);
    // 0.5 is exact in binary, so the difference equals the tolerance without rounding and must
    // fail.
    expect(matricesEqual(new Matrix4(), new Matrix4().makeTranslation(0, 0.5, 0), 0.5)).toBe(false);
  });

  it("decomposes all but shear", () => {
    const moved = getTRSDecomposition(new Matrix4().makeTranslation(1, 2, 3));
    expect([moved.success, moved.pos.toArray(), moved.scale.toArray()]).toEqual([true, [1, 2, 3], [1, 1, 1]]);
    expect(getTRSDecomposition(new Matrix4().makeShear(1, 0, 0, 0, 0, 0)).success).toBe(false);
  });

  it("adds into the first and avoids zero scales in place", () => {
    const sum = createZeroMatrix();
    expect(addMatrices(sum, new Matrix4())).toBe(sum);
    expect(isIdentity(sum)).toBe(true);
    // Negative zero equals 0 in a comparison, so it is replaced as well.
    const scale = new Vector3(0, 2, -0);
    expect(avoidZeroScale(scale)).toBe(scale);
    expect(scale.toArray()).toEqual([0.01, 2, 0.01]);
  });
});

describe("directions", () => {
  // Straight up has no horizontal part, so the x axis stands in for it and the azimuth is 0. The
  // signs of y and z decide those of azimuth and elevation.
  it.each([
    [Z, 0, PI / 2],
    [new Vector3(0, -1, 0), -PI / 2, 0],
    [new Vector3(-1, 0, -1).normalize(), PI, -PI / 4],
  ])("has the spherical angles of %o", (direction, azimuth, elevation) => {
    const angles = getSphericalAngles(direction);
    expect(angles[0]).toBeCloseTo(azimuth);
    expect(angles[1]).toBeCloseTo(elevation);
  });

  // The vector is crossed with the axis of its smallest component. For Z, x and y tie at 0 and the
  // y axis is taken: Y cross Z is X.
  it.each([
    [new Vector3(1, 1, 0), new Vector3(-1, 1, 0).normalize()],
    [Z, X],
    [new Vector3(0, 2, 2), new Vector3(0, -1, 1).normalize()],
  ])("finds the vector perpendicular to %o", (v, expected) => {
    expect(equalsFloatVec3(getPerpendicularUnitVector(v), expected)).toBe(true);
  });

  // The second direction is opposite to `up`, so their cross product would vanish and a
  // perpendicular vector has to replace `up`.
  it.each([
    [new Vector3(1, 2, 3), Z],
    [new Vector3(0, 0, -5), Z],
  ])("looks along %o with %o up", (direction, up) => {
    const rotation = getLookQuaternion(direction, up);
    const front = direction.clone().normalize();
    expect(rotation.length()).toBeCloseTo(1);
    expect(equalsFloatVec3(X.clone().applyQuaternion(rotation), front)).toBe(true);
    // When looking along the up axis this product is about 0, so rounding may leave it slightly
    // negative.
    expect(Z.clone().applyQuaternion(rotation).dot(up)).toBeGreaterThanOrEqual(-1e-9);
  });

  it("turns the second direction onto the first, opposite ones too", () => {
    // Opposite directions leave the turning axis open, so only the turned vector is compared. The
    // length of 3 shows that inputs need not be unit vectors.
    for (const [a, b] of [
      [X, Y],
      [X, new Vector3(-3, 0, 0)],
      [Z, Z],
    ])
      expect(
        equalsFloatVec3(b.clone().normalize().applyQuaternion(getRotationBetweenDirections(a, b)), a),
      ).toBe(true);
    expect([getOrientedAngle(X, Y, Z), getOrientedAngle(X, Y, Z.clone().negate())]).toEqual([
      PI / 2,
      -PI / 2,
    ]);
  });

  it("has the rotation that leads from one orientation to another", () => {
    const a = new Quaternion().setFromAxisAngle(X, 1);
    const b = new Quaternion().setFromAxisAngle(Y, 2);
    // The inverse of `a` cancels with `a` itself, so even the sign of the quaternion matches `b`.
    expect(equalsFloatQuaternion(getQuaternionDifference(a, b).multiply(a), b)).toBe(true);
  });
});

describe("continuous angles", () => {
  it("wraps an odd number of half turns to the other end", () => {
    expect([PI, -PI, 3 * PI, -3 * PI, 0].map(wrapAngle)).toEqual([-PI, PI, -PI, PI, 0]);
    // -3 and 3 are almost a full turn apart, so one turn is added: about 3.28, which is 0.28 from
    // the reference.
    expect(unwrapAngleNear(-3, 3)).toBeCloseTo(-3 + 2 * PI);
    expect(unwrapAngleNear(3, 4 * PI - 3)).toBeCloseTo(3 + 2 * PI);
  });

  it("follows a rotation through many turns about each axis", () => {
    for (const axis of [X, Y, Z]) {
      // Each result is the reference for the next step. Steps of 0.1 stay far below half a turn,
      // so the nearest angles are unambiguous.
      let euler = new Euler();
      for (let angle = 0; angle < 20; angle += 0.1) {
        const before = euler;
        const rotation = new Quaternion().setFromAxisAngle(axis, angle);
        euler = quaternionToContinuousEuler(rotation, before);
        // A quaternion and its negation are one rotation, hence the absolute value.
        expect(Math.abs(new Quaternion().setFromEuler(euler).dot(rotation))).toBeCloseTo(1);
        if (axis !== Y) expect(euler.x + euler.z).toBeCloseTo(angle);
      }
    }
  });
});

it("writes indices as colours and reads them from pixels", () => {
  // From -1 to 16777214 there are 2 ** 24 indices, as many as three bytes can tell apart.
  for (const index of [-1, 0, 255, 65535, 16777214]) {
    const [red, green, blue] = getColorFromIndex(index).toArray();
    // Flooring would read a channel that rounding left just below its byte as one less; the margin
    // of 0.01 expected below prevents that.
    const pixel = [red, green, blue].map((channel) => Math.floor(channel * 255)) as [number, number, number];
    expect(getIndexFromColor(...pixel)).toBe(index);
  }
  expect(getColorFromIndex(-1).x).toBe(0.01 / 255);
});

it("spreads Halton points", () => {
  // The indices count from 1 inside: 3 is 11 in base 2, mirrored to 3/4, and 10 in base 3,
  // mirrored to 1/9.
  const points = getHaltonPoints(3).map((point) => point.toArray());
  expect(points.flat()).toEqual(
    [0.5, 1 / 3, 0.25, 2 / 3, 0.75, 1 / 9].map((value) => expect.closeTo(value, 12)),
  );
});
