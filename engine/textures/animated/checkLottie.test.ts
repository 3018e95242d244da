/*
 * Checks that checkLottie refuses tiny animation files whose parts multiply into huge amounts of
 * work, and that it counts the masked layers of those it accepts. Each refused case names the
 * resource that the error must mention, which tells apart the limits on elements, points and
 * levels.
 */
import { expect, it } from "vitest";
import { checkLottie } from "./checkLottie";

const rectangle = { ty: "rc" };
const still = (k: unknown) => ({ a: 0, k });
const shapes = (...items: object[]) => ({ layers: [{ ty: 4, shapes: items }] });

/** Each composition shows the next one twice. */
const nested = (levels: number) => ({
  layers: [{ ty: 0, refId: "0" }],
  assets: Array.from({ length: levels }, (_, i) => ({
    id: `${i}`,
    layers: [
      { ty: 0, refId: `${i + 1}`, tt: 1 },
      { ty: 0, refId: `${i + 1}` },
    ],
  })),
});

it.each([
  ["compositions that show others", nested(24), "elements"],
  [
    "a composition that shows itself",
    { ...nested(1), layers: [{ refId: "0" }], assets: [{ id: "0", layers: [{ refId: "0" }] }] },
    "levels",
  ],
  [
    "repeated repeaters",
    shapes(rectangle, { ty: "rp", c: still(300) }, { ty: "rp", c: still(300) }),
    "elements",
  ],
  [
    "an animated repeater",
    shapes(rectangle, {
      ty: "rp",
      c: {
        a: 1,
        k: [
          { t: 0, s: [1] },
          { t: 9, s: [1e9] },
        ],
      },
    }),
    "elements",
  ],
  ["a star of many corners", shapes({ ty: "sr", pt: still(1e9) }), "points"],
  ["a gradient of many colours", shapes({ ty: "gf", g: { p: 1e9, k: still([0, 0, 0, 0]) } }), "points"],
])("refuses %s", (_, json, resource) => {
  const started = performance.now();
  expect(() => checkLottie(json)).toThrow(
    new RegExp(`The vector animation has more than [\\d,]+ ${resource}`),
  );
  // The 24 nested levels unfold into more than 16 million layers, so this holds only if each
  // composition is measured once and not once per copy.
  expect(performance.now() - started).toBeLessThan(1000);
});

it("counts the masked layers of every copy", () => {
  // Every level adds its own masked layer to twice the count of the next one: 1, 3, 7, 15, 31 from
  // the innermost outwards.
  expect(checkLottie(nested(5))).toBe(2 ** 5 - 1);
  expect(checkLottie(shapes(rectangle, { ty: "rp", c: still(20), o: still(-3) }))).toBe(0);
});
