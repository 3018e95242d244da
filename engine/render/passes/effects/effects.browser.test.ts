/*
 * Renders small painted images through the blur, bloom and depth of field passes on a real context
 * and compares single pixels with values worked out by hand. Most cases run on WebGL 2; a second
 * context covers the paths that differ on WebGL 1. The inputs are chosen so that the expected
 * numbers follow from the kernels and settings.
 */
import { describe, expect, it } from "vitest";
import { Matrix4 } from "../../../core/math";
import { bindRenderTarget } from "../../gl/framebuffers";
import { createTestContext } from "../../testing/testContext";
import { DepthOfFieldPass } from "../depthOfField/depthOfFieldPass";
import { createInfo, createTarget, expectNear, paint, pixelAt } from "../testing/images";
import { BloomPass } from "./bloomPass";
import { BlurDirection, BlurPass } from "./blurPass";

const { webGL } = createTestContext();
const { webGL: webGL1 } = createTestContext({ webgl1: true });

describe("blur", () => {
  it("spreads a line by the binomial weights, along one axis only", () => {
    // The line has the value 16, the sum of the row 1, 4, 6, 4, 1, so the blurred pixels come out
    // as whole numbers. The vertical blur leaves the line as it is, since it is constant along y.
    const [source, target] = [paint(webGL, "vec4(pixel.x == 32.0) * 16.0"), createTarget(webGL)];
    const pass = new BlurPass(webGL);
    const row = () => [29, 30, 31, 32, 33, 34].map((x) => pixelAt(target, x)[0]);
    bindRenderTarget(target);
    pass.render(source, 0, BlurDirection.Horizontal);
    expectNear(row(), [0, 1, 4, 6, 4, 1], 0.03);
    pass.render(source, 0, BlurDirection.Vertical);
    expectNear(row(), [0, 0, 0, 16, 0, 0], 0.03);
  });

  // Each sum is the centre plus twice the pair weights: level 1 has 0.3125 + 2 * 0.328125 = 31/32.
  // Level 7 lies past the table and takes its last kernel, which sums to 1.
  it.each([
    [1, 31 / 32],
    [2, 1],
    [3, 511 / 512],
    [7, 1],
  ])("at level %i keeps %f of an even image, on WebGL 1", (lod, sum) => {
    const [source, target] = [paint(webGL1, "vec4(1.0)"), createTarget(webGL1)];
    bindRenderTarget(target);
    new BlurPass(webGL1).render(source, lod, BlurDirection.Horizontal);
    expectNear(pixelAt(target), [sum]);
  });
});

describe("bloom", () => {
  // The expected alpha is 1 whatever alpha the source has.
  it.each([
    ["vec4(0.5)", 1, [0, 0, 0, 1]],
    ["vec4(3.0, 1.0, 1.0, 0.0)", 0, [2, 0, 0, 1]],
    ["vec4(3.0)", 1, [1.4, 1.4, 1.4, 1]],
  ])("extracts from %s with the curve %i", (color, curve, expected) => {
    const info = createInfo();
    info.settings.postprocessOptions.bloom.curve = curve;
    const target = createTarget(webGL);
    new BloomPass(webGL).renderExtract(info, paint(webGL, color), target);
    expectNear(pixelAt(target), expected);
  });

  // The weight falls linearly as 1.1 minus the size; the intensity of 2 doubles it in the result.
  it.each([
    [0, 1.1],
    [0.5, 0.6],
    [1, 0.1],
  ])("at size %f gives the finest level the weight %f", (size, weight) => {
    const info = createInfo();
    Object.assign(info.settings.postprocessOptions.bloom, { size, intensity: 2 });
    const target = createTarget(webGL);
    new BloomPass(webGL).renderCombine(
      info,
      paint(webGL, "vec4(1.0)", createTarget(webGL, { mipmaps: true })),
      target,
    );
    expectNear(pixelAt(target), [2 * weight]);
  });

  // Red gains 0.6 while alpha stays 0, although the glow's texture has an alpha of 1.
  it("adds its glow to the image on WebGL 1", () => {
    const image = paint(webGL1, "vec4(0.2, 0.2, 0.2, 0.0)");
    new BloomPass(webGL1).renderCombine(createInfo(), paint(webGL1, "vec4(0.2, 0.0, 0.0, 1.0)"), image);
    expectNear(pixelAt(image), [0.8, 0.2, 0.2, 0]);
  });
});

describe("depth of field", () => {
  const pass = new DepthOfFieldPass(webGL);
  const STRIPES = "vec4(mod(floor(pixel.x / 2.0), 2.0))";

  /** Depth values are distances in units of 256. */
  function blur(distance: number, color: string, { dofOffset = 100, blend = false } = {}) {
    // With an orthographic range from 0 to 256 depth is linear, so a distance of 115 is stored as
    // 115 / 256.
    const projMatrix = new Matrix4().makeOrthographic(-1, 1, 1, -1, 0, 256);
    const targets = {
      image: paint(webGL, color),
      depth: paint(webGL, `vec4(float(${distance}) / 256.0)`),
      coc1: createTarget(webGL),
      coc2: createTarget(webGL),
      blur: createTarget(webGL, { mipmaps: true }),
      destination: paint(webGL, "vec4(1.0)"),
      blend,
    };
    pass.render(createInfo({ projMatrix, dofOffset, dofSize: 800, staticScene: true }), targets);
    return targets;
  }

  it.each([
    [0, -0.8],
    [90, 0],
    [115, 0],
    [170, 0.5],
    [230, 1],
    [256, 1],
  ])("at distance %i has the circle of confusion %f", (distance, coc) => {
    // The stored value maps 0..1 to -1..1, with negative values in front of the focus. Pixels 32
    // and 34 lie in a black and a white stripe: in focus they must stay exactly 0 and 1, otherwise
    // both drift towards grey.
    const { coc1, destination } = blur(distance, STRIPES);
    expectNear([pixelAt(coc1)[0] * 2 - 1], [coc]);
    expectNear(
      [pixelAt(destination, 32)[0], pixelAt(destination, 34)[0]],
      coc === 0 ? [0, 1] : [0.5, 0.5],
      coc === 0 ? 0 : 0.25,
    );
  });

  it("survives a focus distance of 0", () => {
    expectNear(pixelAt(blur(50, "vec4(0.25)", { dofOffset: 0 }).destination), [0.25]);
  });

  it("blends a blurred white layer over white without a dark fringe", () => {
    const { destination } = blur(230, "vec4(pixel.x < 32.0)", { blend: true });
    // At the layer's edge about half is covered. Premultiplied white adds what the blend takes
    // from the white destination, so red stays near 1 while alpha drops to about 0.5.
    const [red, , , transmittance] = pixelAt(destination);
    expect(red).toBeGreaterThan(0.97);
    expectNear([transmittance], [0.5], 0.25);
  });
});
