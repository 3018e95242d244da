/*
 * Checks the conversion of single colours, with numbers from 0 to 1.
 */
import { expect, it } from "vitest";
import { convertSpecGlossToMetalRough } from "./specGloss";

/**
 * Four digits accept differences below 0.00005.
 */
const around = (...values: number[]) => values.map((value) => expect.closeTo(value, 4));

it.each([
  ["a mirror", [1, 1, 1, 1], [1, 1, 1], 0, [1, 1, 1], 1, 1],
  ["a dielectric", [0.5, 0.5, 0.5, 0.3], [0, 0, 0], 0.8, [0.5094, 0.5094, 0.5094], 0, 0.2],
  ["a metal", [0, 0, 0, 1], [0.9, 0.8, 0.7], 1, [0.9, 0.8, 0.7], 1, 0],
])("converts %s", (_, diffuse, specular, glossiness, color, metallic, roughness) => {
  const result = convertSpecGlossToMetalRough(diffuse, specular, glossiness);
  expect(result.baseColor.toArray()).toEqual(around(...color));
  // Roughness is the complement of glossiness, so 0.8 gives 0.2; opacity is the fourth diffuse
  // number, passed through.
  expect([result.metallic, result.roughness, result.opacity]).toEqual(
    around(metallic, roughness, diffuse[3]),
  );
});
