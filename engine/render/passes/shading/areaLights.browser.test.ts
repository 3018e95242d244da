/*
 * Draws the area light functions of the shader into a small float image and checks the pixels on
 * the CPU. The context, lookup table and target are made once and shared, so each test overwrites
 * the image of the last and must read it before the next draw. Two parameters run across and up
 * the image, so one draw covers 4096 combinations. The reference is a closed formula, another row
 * of the same image, or a slower calculation within the same shader.
 */
import { expect, it } from "vitest";
import { AppContext } from "../../../core/settings/appContext";
import { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderProgram } from "../../gl/shaderProgram";
import { createLtcTexture, fetchLtcTable } from "../../resources/lookupTables";
import { createTestContext, readPixels } from "../../testing/testContext";
import { fillTarget } from "../fillTarget";

new AppContext({ origin: "", assetsPath: "/zintara/assets" });

const SIZE = 64;
const { webGL } = createTestContext();
const table = createLtcTexture(webGL, await fetchLtcTable());
/**
 * Floats are needed for the small suns: a radius of 0.003 gives a diffuse share of at most
 * 0.000009, which 8 bits would round to 0.
 */
const target = new RenderTarget2D(webGL, webGL.gl2!.RGBA32F);
target.resize(SIZE, SIZE);

/** A floor seen from the mirror direction of a sun. Across: its zenith angle up to 80 degrees; up: the azimuth. */
const program = new ShaderProgram(webGL, {
  defines: { LIGHTING_DIRECTIONAL: true, LTC_TABLE: true },
  uniforms: ["sLtc", "uLight"],
  fragment: `
    #include <ltcAreaLights>
    uniform vec3 uLight; // size, roughness, Fresnel intensity
    varying vec2 vUV;
    DECL_OUTPUT_COLOR
    void main() {
      float zenith = radians(80.0) * vUV.x;
      vec3 L = vec3(sin(zenith) * vec2(cos(PI2 * vUV.y), sin(PI2 * vUV.y)), cos(zenith));
      vec3 N = vec3(0, 0, 1), one = vec3(1), diffuse, specular;
      LtcLightingParams params = LtcLightingParams(N, reflect(-L, N), vec3(0), uLight.y, one, one, N, 0.0, 0.0, one, uLight.z);
      ltcDirectionalLight(-L, uLight.x, one, ltcSurface(params), diffuse, specular);
      OUTPUT_COLOR = vec4(diffuse.r, specular.r, L.z, 0.0);
    }`,
});

/**
 * Returns the samples row by row, so `i % SIZE` selects the zenith angle and the row the azimuth.
 */
function sweep(size: number, roughness: number, fresnelIntensity: number) {
  const uniforms = program.use();
  uniforms.sLtc.bind(table);
  uniforms.uLight.set(size, roughness, fresnelIntensity);
  fillTarget(webGL, target);
  const pixels = readPixels(target);
  return Array.from({ length: SIZE * SIZE }, (_, i) => ({
    diffuse: pixels[4 * i],
    specular: pixels[4 * i + 1],
    cosine: pixels[4 * i + 2],
  }));
}

const SIZES = [0.003, 0.02, 0.1];

it.each(SIZES)("lights a floor by the form factor of a disk of radius %f", (size) => {
  // The share is the cosine times the squared sine of the sun's angular radius, whose tangent is
  // `size`: for 0.1 that is 0.01 / 1.01, about 0.0099. The formula needs the whole disk above the
  // horizon, which holds at 80 degrees plus the 5.7 of the largest sun.
  const errors = sweep(size, 0.5, 0).map(({ diffuse, cosine }) =>
    Math.abs(diffuse / ((cosine * size ** 2) / (1 + size ** 2)) - 1),
  );
  expect(Math.max(...errors)).toBeLessThan(0.05);
});

it.each(SIZES.flatMap((size) => [0, 0.05, 0.2, 0.6, 1].map((roughness) => [size, roughness])))(
  "has a highlight without holes or fireflies for the radius %f and the roughness %f",
  (size, roughness) => {
    // The azimuth must make no difference.
    const samples = sweep(size, roughness, 1);
    // Compares with the same zenith angle in the first row. A hole there divides by 0, and the
    // resulting NaN or Infinity fails the test as well.
    const errors = samples.map(({ specular }, i) => Math.abs(specular / samples[i % SIZE].specular - 1));
    expect(Math.max(...errors)).toBeLessThan(0.1);
  },
);

// The reference walks the outline in 128 steps and adds up the z of the cross products of
// neighbouring directions, over 2π. Its sign depends on the sense of rotation, hence the `abs`.
it("gives near and tilted disks the form factor of their outline", () => {
  // Across: the disk's tilt, up to almost edge-on; up: its radius. All of it stays above the horizon.
  const disks = new ShaderProgram(webGL, {
    defines: { LIGHTING_DISK: true, LTC_TABLE: true },
    uniforms: ["sLtc"],
    fragment: `
      #include <ltcAreaLights>
      varying vec2 vUV;
      DECL_OUTPUT_COLOR
      void main() {
        vec3 normal = vec3(0.6 * sin(1.3 * vUV.x), 0.8 * sin(1.3 * vUV.x), cos(1.3 * vUV.x));
        LtcShape disk = ltcDisk(vec3(0.5, -0.2, 1.0), normal, 0.05 + 0.9 * vUV.y);
        float lambert = 0.0;
        vec3 last = normalize(disk.center + disk.halfWidth);
        for (int i = 1; i <= 128; i++) {
          float angle = PI2 * float(i) / 128.0;
          vec3 next = normalize(disk.center + disk.halfWidth * cos(angle) + disk.halfHeight * sin(angle));
          lambert += cross(last, next).z / PI2;
          last = next;
        }
        OUTPUT_COLOR = vec4(LTC_Evaluate_Disk(disk, LTC_UP) / abs(lambert));
      }`,
  });
  disks.use().sLtc.bind(table);
  fillTarget(webGL, target);
  // All four channels hold the same ratio, so none has to be picked out.
  expect(Math.max(...readPixels(target).map((ratio) => Math.abs(ratio - 1)))).toBeLessThan(0.02);
});

// The general path gets the light's direction as both centre and normal of the disk, and must
// agree with the shortcut.
it.each([0.003, 0.1, 1])("needs no half axes for a facing disk of radius %f", (size) => {
  // Across: the roughness; up: the light's way around the normal, down to the horizon.
  const program = new ShaderProgram(webGL, {
    defines: { LIGHTING_DISK: true, LTC_TABLE: true },
    uniforms: ["sLtc", "uSize"],
    fragment: `
      #include <ltcAreaLights>
      uniform float uSize;
      varying vec2 vUV;
      DECL_OUTPUT_COLOR
      void main() {
        vec3 N = normalize(vec3(0.3, -0.2, 1.0)), V = normalize(vec3(0.8, 0.1, 0.6));
        vec3 L = vec3(sin(1.5 * vUV.y) * vec2(cos(9.0 * vUV.y), sin(9.0 * vUV.y)), cos(1.5 * vUV.y));
        LtcLobe lobe = ltcLobe(N, V, vUV.x, vec3(1.0), 1.0);
        float expected = LTC_Evaluate_Disk(ltcTransform(lobe, ltcDisk(L, L, uSize)), LTC_UP);
        OUTPUT_COLOR = vec4(ltcEvaluateFacingDisk(lobe, L, uSize), expected, 0.0, 0.0);
      }`,
  });
  const uniforms = program.use();
  uniforms.sLtc.bind(table);
  uniforms.uSize.set(size);
  fillTarget(webGL, target);
  const pixels = readPixels(target);
  // The absolute part of the tolerance takes over near the horizon, where the expected value may
  // approach 0.
  for (let i = 0; i < pixels.length; i += 4)
    expect(Math.abs(pixels[i] - pixels[i + 1])).toBeLessThan(1e-3 * pixels[i + 1] + 1e-5);
});
