/*
 * Checks the final composite against curves and grading formulas written out again in TypeScript.
 * `optionsWith` builds the settings, `setUp` creates a context with one pass and one output, and
 * `composite` paints a source, renders it and hands back that output. Expected values are mostly
 * worked out in linear light and passed through `display` before the comparison. The cases at the
 * end cover WebGL 1 and the fallback of the gamma calculation.
 */
import { describe, expect, it } from "vitest";
import { Color, Vector2, Vector3 } from "../../../core/math";
import {
  NoiseType,
  PostprocessOptions,
  TonemappingOperator,
} from "../../../library/settings/postprocessOptions";
import { createTestContext, readPixels } from "../../testing/testContext";
import { createTarget, expectNear, paint, pixelAt, SIZE } from "../testing/images";
import { getRawLiftGammaGain } from "./liftGammaGain";
import { PostProcessPass, type PostProcessRequest } from "./postProcessPass";

type Groups = { [Name in keyof PostprocessOptions]?: Partial<PostprocessOptions[Name]> };

/** Switches the named groups on, and colour grading off unless it is named. */
function optionsWith(groups: Groups): PostprocessOptions {
  // Naming a group is enough to enable it, even with no fields, as in `{ vignette: {} }`. The
  // fields are assigned last, so they win over the defaults and over `enabled`.
  const options = new PostprocessOptions();
  options.colorGrading.enabled = false;
  for (const [name, fields] of Object.entries(groups))
    Object.assign(options[name as "noise"], { enabled: true }, fields);
  return options;
}

/**
 * Every call of `composite` draws into the same output, so an image returned earlier shows the
 * latest render. Read its pixels before the next call unless that is intended.
 */
function setUp(webgl1: boolean) {
  const { webGL } = createTestContext({ webgl1 });
  const pass = new PostProcessPass(webGL);
  const size = new Vector2(SIZE, SIZE);
  const [output, prepassTarget] = [createTarget(webGL), createTarget(webGL)];
  function composite(color: string, groups: Groups = {}, request: Partial<PostProcessRequest> = {}) {
    pass.render({
      source: paint(webGL, color),
      bloom: null,
      prepassTarget,
      output,
      external: null,
      options: optionsWith(groups),
      fxaa: false,
      resolution: size,
      canvasSize: size,
      transparentBackground: false,
      premultiplied: false,
      additive: false,
      ...request,
    });
    return output;
  }
  return { webGL, composite };
}

/**
 * Clamps before encoding, because a negative base with a fractional exponent gives NaN.
 */
const display = (...linear: number[]) => linear.map((value) => Math.max(value, 0) ** (1 / 2.2));
/**
 * Subtracting 1/30 makes black map to black: at 0 the fraction is 0.002 / 0.06, which is 1/30.
 */
const filmic = (y: number) => (y * (0.2 * y + 0.03) + 0.002) / (y * (0.2 * y + 0.3) + 0.06) - 1 / 30;
const mix3 = (rows: number[][], v: number[]) =>
  rows.map((row) => row[0] * v[0] + row[1] * v[1] + row[2] * v[2]);

/**
 * Each curve takes and returns linear light. CINEON's fraction is already encoded for display, so
 * it is raised to 2.2 here and `display` undoes that.
 */
const CURVES: [TonemappingOperator, (rgb: number[]) => number[]][] = [
  ["NONE", (rgb) => rgb],
  ["FILMIC", (rgb) => rgb.map((x) => filmic(2 * x) / filmic(11.2))],
  ["REINHARD", (rgb) => rgb.map((x) => x / (1 + x))],
  [
    "CINEON",
    (rgb) =>
      rgb.map((x) => x - 0.004).map((y) => ((y * (6.2 * y + 0.5)) / (y * (6.2 * y + 1.7) + 0.06)) ** 2.2),
  ],
  [
    "ACES",
    (rgb) => {
      const wide = mix3(
        [
          [0.59719, 0.35458, 0.04823],
          [0.076, 0.90834, 0.01566],
          [0.0284, 0.13383, 0.83777],
        ],
        rgb.map((x) => x / 0.6),
      );
      // At 0 the numerator is -0.000090537, so black comes out slightly negative; the test for
      // black below relies on this.
      const fitted = wide.map(
        (v) => (v * (v + 0.0245786) - 0.000090537) / (v * (0.983729 * v + 0.432951) + 0.238081),
      );
      return mix3(
        [
          [1.60475, -0.53108, -0.07367],
          [-0.10208, 1.10813, -0.00605],
          [-0.00327, -0.07276, 1.07602],
        ],
        fitted,
      );
    },
  ],
];

describe("on WebGL 2", () => {
  const { webGL, composite } = setUp(false);

  it.each(CURVES)("applies the exposure once and the curve %s", (operator, curve) => {
    // An exposure of 2 turns 1.5, 0.25 and 0.0625 into 3, 0.5 and 0.125; applied twice, it would
    // give 6, 1 and 0.25.
    const image = composite("vec4(1.5, 0.25, 0.0625, 0.0)", { adjustments: { operator, exposure: 2 } });
    expectNear(pixelAt(image), [...display(...curve([3, 0.5, 0.125])), 1]);
  });

  it("keeps black black where a curve dips below zero", () => {
    const image = composite("vec4(0.0)", {
      colorGrading: {},
      adjustments: { operator: TonemappingOperator.ACES },
    });
    expectNear(pixelAt(image), [0, 0, 0, 1]);
  });

  it("limits light to white with any grading, so that still frames add up alike", () => {
    // A contrast of exactly 1 and one barely off it must clip 3 to 1 alike, or the image would
    // jump as soon as a grade is touched.
    for (const contrast of [1, 1.000001]) {
      const groups = { colorGrading: {}, adjustments: { contrast } };
      expectNear(pixelAt(composite("vec4(3.0, 1.0, 0.25, 0.0)", groups)), [...display(1, 1, 0.25), 1]);
    }
  });

  // Scales the distance from 0.18 in log2 space: 0.5 has the logarithm -1, which becomes 0.18 -
  // 1.18 * 1.5 = -1.59, or about 0.33.
  const contrast = (c: number) => 2 ** (0.18 + (Math.log2(c) - 0.18) * 1.5);
  const saturated = new Color(0.5, 0.25, 0.125).getHSL({ h: 0, s: 0, l: 0 });
  // The filter gives 0.5 * 1 * 4 = 2, limited to 1, then 0.25 * 0.5 * 4 = 0.5 and 0. Without
  // saturation all channels take the HSL lightness (0.5 + 0.125) / 2 = 0.3125. A midtone level of
  // 0.25 gives a gamma of log 0.5 / log 0.25 = 0.5, which squares each channel.
  it.each<[string, Groups, number[]]>([
    ["filter", { colorFilter: { color: new Vector3(1, 0.5, 0), intensity: 4 } }, [1, 0.5, 0]],
    ["contrast", { adjustments: { contrast: 1.5 } }, [0.5, 0.25, 0.125].map(contrast)],
    ["no saturation", { adjustments: { saturation: 0 } }, [0.3125, 0.3125, 0.3125]],
    [
      "more saturation",
      { adjustments: { saturation: 2 } },
      new Color().setHSL(saturated.h, 0.84, saturated.l).toArray(),
    ],
    ["midtones", { colorBalance: { midtoneOffset: -0.25 } }, [0.25, 0.0625, 0.015625]],
  ])("grades by %s", (_, groups, linear) => {
    expectNear(
      pixelAt(composite("vec4(0.5, 0.25, 0.125, 0.0)", { colorGrading: {}, ...groups })),
      display(...linear),
    );
  });

  it("darkens towards the corners, also with a vignette that has no softness", () => {
    const image = composite("vec4(1.0)", { vignette: {} });
    expectNear(
      [pixelAt(image)[0], pixelAt(image, 0, 32)[0], pixelAt(image, 0, 0)[0]],
      display(1, 0.736, 0.536),
    );
    // Draws into the output that `image` already refers to, so the next line reads this second
    // render.
    composite("vec4(1.0)", { vignette: { radius: 0.6, softness: 0 } });
    expectNear([pixelAt(image, 0, 32)[0], pixelAt(image, 0, 0)[0]], display(1, 0.5));
  });

  it.each([
    [NoiseType.MULTIPLICATIVE, 0.45],
    [NoiseType.ADDITIVE, 0.55],
  ])("adds grain of type %i", (type, mean) => {
    const pixels = readPixels(composite("vec4(0.5)", { noise: { type, intensity: 0.2 } }));
    // Takes the red of each RGBA pixel back to linear light. A mean of 0.45 with a spread of 0.1
    // puts multiplicative grain between 0.4 and 0.5, and additive grain between 0.5 and 0.6.
    const reds = pixels.filter((_, i) => i % 4 === 0).map((value) => value ** 2.2);
    expect(reds.reduce((sum, value) => sum + value) / reds.length).toBeCloseTo(mean, 2);
    expect(Math.max(...reds) - Math.min(...reds)).toBeCloseTo(0.1, 2);
  });

  it("turns transmittance into straight or premultiplied alpha, with the glow over it", () => {
    const bloom = paint(webGL, "vec4(0.25)");
    const [grey] = display(0.5);
    // The source's alpha is transmittance, so 0.75 means a coverage of 0.25. Straight colour is
    // 0.125 / 0.25 = 0.5 before encoding; premultiplied colour is scaled by the coverage after
    // encoding. With no coverage the result must be 0 rather than a division by zero.
    // Premultiplied glow adds light without adding alpha.
    const cases: [string, Partial<PostProcessRequest>, number[]][] = [
      ["vec4(vec3(0.125), 0.75)", {}, [grey, grey, grey, 0.25]],
      ["vec4(vec3(0.125), 0.75)", { premultiplied: true }, [grey / 4, grey / 4, grey / 4, 0.25]],
      ["vec4(1.0)", {}, [0, 0, 0, 0]],
      ["vec4(1.0)", { bloom }, [...display(0.25, 0.25, 0.25), 0.25]],
      ["vec4(1.0)", { bloom, premultiplied: true }, [0.25, 0.25, 0.25, 0]],
    ];
    for (const [color, request, expected] of cases) {
      expectNear(pixelAt(composite(color, {}, { transparentBackground: true, ...request })), expected);
    }
  });

  it("adds to the output when accumulating", () => {
    // The first call overwrites what earlier tests left, so the sum starts from exactly 1.
    composite("vec4(1.0)");
    expectNear(pixelAt(composite("vec4(1.0)", {}, { additive: true })), [2, 2, 2, 2]);
  });

  it("turns the steps of a shallow edge into ramps, and leaves flat areas alone", () => {
    // The edge climbs one row every 8 pixels. Row 30 turns white at x = 8, so pixels 8 to 11 are
    // where the smoothing has to rise from darker to brighter.
    const image = composite("vec4(pixel.y < 30.0 + floor(pixel.x / 8.0))", {}, { fxaa: true });
    const ramp = [8, 9, 10, 11].map((x) => pixelAt(image, x, 30)[0] ** 2.2);
    expect(ramp).toEqual(ramp.toSorted((a, b) => a - b));
    expect(ramp[0]).toBeLessThan(0.7);
    expect(ramp[3]).toBeGreaterThan(0.85);
    expectNear([pixelAt(image, 10, 10)[0], pixelAt(image, 10, 50)[0]], [1, 0], 0);
  });
});

// The exposure of 3 must leave 0.2 unchanged, yet the tone curve still runs: REINHARD takes 1 to
// 0.5.
it("leaves the exposure to the colour pass on WebGL 1", () => {
  const { composite } = setUp(true);
  expectNear(pixelAt(composite("vec4(0.2)", { adjustments: { exposure: 3 } })), display(0.2), 0.01);
  expectNear(
    pixelAt(composite("vec4(1.0)", { adjustments: { exposure: 3, operator: "REINHARD" } })),
    display(0.5),
    0.01,
  );
});

// Each case breaks the exponent in another way: a midtone of 1 divides by log 1 = 0, a midtone of
// 0 gives an exponent of 0, and a lift of 0.7 above one half takes the logarithm of a negative
// number. All fall back to 1.
it.each([{ midtoneOffset: 0.5 }, { midtoneOffset: -0.5 }, { shadowOffset: 0.7 }])(
  "has a usable gamma with %o",
  (colorBalance) => {
    expect(getRawLiftGammaGain(optionsWith({ colorBalance })).gamma.toArray()).toEqual([1, 1, 1]);
  },
);
