/*
 * Checks the boxes that `FrustumBounds` gathers from items, and the shadow volume made from them.
 * Items are cubes that a matrix places in front of a camera at the origin, which looks along
 * negative z. `viewBox` covers the parts that can be seen within the shadow distance, while
 * `sceneBox` takes in each item whole.
 */
import { describe, expect, it } from "vitest";
import { Box3, Matrix4, Vector3 } from "../../core/math";
import { FrustumBounds, UNIT_CUBE } from "./frustumBounds";
import { calcOrthoShadowVolume } from "./shadowVolume";

/**
 * The sides open by one unit per unit of distance, so at z = -110 the view reaches from x = -110
 * to 110.
 */
const PERSPECTIVE = new Matrix4().makePerspective(-1, 1, 1, -1, 1, 20000);
const ORTHOGRAPHIC = new Matrix4().makeOrthographic(-10, 10, 10, -10, 1, 1000);
const cube = (halfSize: number, x: number, z: number) =>
  new Matrix4().makeScale(halfSize, halfSize, halfSize).setPosition(x, 0, z);
/**
 * Adding 0 turns -0 into 0, which `toEqual` treats as different.
 */
const toNumbers = ({ min, max }: Box3) => [...min, ...max].map((value) => Math.round(value * 100) / 100 + 0);

describe("the view box, with shadows up to 500", () => {
  // The shadow distance counts from the nearest visible part: a huge box around the camera starts
  // at the near plane, 1, and ends at 501, while one that starts at 1100 ends at 1600.
  it.each([
    ["is all of a box in view", PERSPECTIVE, cube(5, 0, -100), [-5, -5, -105, 5, 5, -95]],
    ["leaves out a box behind the camera", PERSPECTIVE, cube(5, 0, 100), toNumbers(new Box3())],
    ["cuts a box at the side", PERSPECTIVE, cube(10, 105, -100), [95, -10, -110, 110, 10, -95]],
    ["is the frustum inside a huge box", PERSPECTIVE, cube(9000, 0, 0), [-501, -501, -501, 501, 501, -1]],
    ["keeps a box that is farther away", PERSPECTIVE, cube(5, 0, -1000), [-5, -5, -1005, 5, 5, -995]],
    ["ends behind the nearest part", PERSPECTIVE, cube(900, 0, -2000), [-900, -900, -1600, 900, 900, -1100]],
    [
      "ignores the distance for an orthographic view",
      ORTHOGRAPHIC,
      cube(9000, 0, 0),
      [-10, -10, -1000, 10, 10, -1],
    ],
  ])("%s", (_, projection, matrix, expected) => {
    const bounds = new FrustumBounds(new Matrix4(), projection, 500);
    bounds.testAndUpdate(UNIT_CUBE, matrix);
    expect(toNumbers(bounds.viewBox)).toEqual(expected);
    expect(toNumbers(bounds.sceneBox)).toEqual(toNumbers(UNIT_CUBE.clone().applyMatrix4(matrix)));
  });
});

// The floor comes into view about 99 away, so 500 more would end near 600. The house lies between
// 1401 and 1599 and must still be covered whole.
it("shows the shadows of a house on a floor that reaches behind the camera", () => {
  const bounds = new FrustumBounds(new Matrix4(), PERSPECTIVE, 500);
  bounds.testAndUpdate(UNIT_CUBE, new Matrix4().makeScale(9000, 1, 9000).setPosition(0, -100, 0));
  const house = cube(99, 0, -1500);
  bounds.testAndUpdate(UNIT_CUBE, house);
  expect(bounds.viewBox.containsBox(UNIT_CUBE.clone().applyMatrix4(house))).toBe(true);
});

describe("a shadow volume", () => {
  const axes = [new Vector3(0, 1, 0), new Vector3(0, 0, 1), new Vector3(1, 0, 0)] as const;

  it("spans what is seen sideways, and every caster in depth", () => {
    const bounds = new FrustumBounds(new Matrix4(), PERSPECTIVE, 500);
    bounds.testAndUpdate(UNIT_CUBE, cube(5, 0, -100));
    // This cube is out of view but can cast a shadow along x, the third axis. It stretches the
    // depth from 5 back to -995, hence 1000, and leaves y and z alone.
    bounds.testAndUpdate(UNIT_CUBE, cube(50, -945, 0));
    const viewProj = new Matrix4();
    expect(calcOrthoShadowVolume(axes, bounds, viewProj)).toBeCloseTo(1000);
    // The inverse takes the clip-space cube back to the world, where its extent can be compared.
    const volume = UNIT_CUBE.clone().applyMatrix4(viewProj.invert());
    expect(toNumbers(volume)).toEqual([-995, -5, -105, 5, 5, -95]);
  });

  it.each([0, 1])("stays invertible around %i flat items", (count) => {
    const [bounds, viewProj] = [new FrustumBounds(new Matrix4(), PERSPECTIVE, 500), new Matrix4()];
    if (count > 0) bounds.testAndUpdate(UNIT_CUBE, new Matrix4().makeScale(0, 5, 5).setPosition(0, 0, -50));
    calcOrthoShadowVolume(axes, bounds, viewProj);
    // The sum is finite only if the determinant is neither zero, infinite nor NaN.
    expect(Number.isFinite(1 / viewProj.determinant() + viewProj.determinant())).toBe(true);
  });
});
