/*
 * Checks the noise in two ways: against the implementation in three.js, and against stored values.
 * The stored values also cover four dimensions, which the comparison leaves out.
 */
import { SimplexNoise as ReferenceNoise } from "three/examples/jsm/math/SimplexNoise.js";
import { expect, it } from "vitest";
import { PERMUTATION, SimplexNoise } from "./simplexNoise";

const noise = new SimplexNoise();

it("equals another implementation that is given the same permutation", () => {
  // The reference fills its table from `random() * 256`, rounded down, so a byte divided by 256
  // comes back as the same byte. One iterator serves all calls and hands out the bytes in order.
  const bytes = PERMUTATION.values();
  const reference = new ReferenceNoise({ random: () => (bytes.next().value ?? 0) / 256 });
  for (let i = -500; i < 500; i++) {
    const [x, y, z] = [i * 0.37, i * -1.13 + 0.5, i % 7];
    expect(noise.noise2D(x, y)).toBeCloseTo(reference.noise(x, y), 12);
    expect(noise.noise3D(x, y, z)).toBeCloseTo(reference.noise3d(x, y, z), 12);
  }
});

it("has the values it always had", () => {
  expect(noise.noise2D(0.5, 0.25)).toBeCloseTo(-0.6471486502994073, 14);
  expect(noise.noise2D(1.3, -2.7)).toBeCloseTo(-0.42041934958012794, 14);
  expect(noise.noise3D(0.5, 0.25, 0.75)).toBeCloseTo(0.48243125, 14);
  expect(noise.noise4D(0.5, 0.25, 0.75, 0.1)).toBeCloseTo(-0.006177158529890319, 14);
  expect(noise.noise4D(1.3, -2.7, 0.4, 9.9)).toBeCloseTo(0.15759526667943302, 14);
  expect(noise.noise4D(-3.2, 4.1, -0.6, 2.2)).toBeCloseTo(-0.05582249946319051, 14);
  // At the origin the first corner has no offset and the others are beyond their radius, so the
  // sum is 0.
  expect([noise.noise2D(0, 0), noise.noise3D(0, 0, 0), noise.noise4D(0, 0, 0, 0)]).toEqual([0, 0, 0]);
});
