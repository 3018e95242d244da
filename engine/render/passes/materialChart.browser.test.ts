// Spheres of rising roughness, ours on the left and three's on the right, in `e2e/shots/chart-*.png`.

import * as three from "three";
import { describe, expect, it } from "vitest";
import { hasSampleFiles } from "../../core/testing/sampleFiles";
import { BackgroundType } from "../../materials/environment/bgOptions";
import type { HDRImage } from "../../materials/environment/hdrImage";
import { RGBEToLinear } from "../../textures/hdr/rgbe";
import { createTestGL } from "../testing/testContext";
import {
  createTestRenderer,
  loadSampleEnvironment,
  type Point,
  SHOT_SCALE,
  TestImage,
  TestStage,
} from "../testing/testRenderer";
import { ball, linearAt, pbr } from "./testing/scenes";

/**
 * World units for the radius and the spacing, pixels for the size. Only the pixels grow with
 * SHOT_SCALE, so the framing stays the same at any scale.
 */
const [WIDTH, HEIGHT, RADIUS, SPACING] = [200 * SHOT_SCALE, 160 * SHOT_SCALE, 50, 120];
const EYE: Point = [0, -900, 0];
/**
 * Degrees from top to bottom. At the eye's distance of 900 this shows 2 * 900 * tan(15.5°), about
 * 499 units, enough for four rows that span 3 * 120 + 2 * 50 = 460.
 */
const FOV = 31;
const ROUGHNESSES = [0, 0.25, 0.5, 0.75, 1];
/**
 * The names also key RATIOS, so a new row needs limits there to compile. Properties that a row
 * leaves out get their zeros in SPHERES.
 */
const ROWS = [
  { name: "metal", color: [1, 0.89, 0.62], metalness: 1 },
  { name: "plastic", color: [0.8, 0.8, 0.8] },
  { name: "glass", color: [1, 1, 1], refract: 1 },
  { name: "clear coat", color: [0.7, 0.15, 0.15], clearcoat: 1 },
] as const;
/**
 * The zeros come first so that the row's own values replace them. Five columns run from x = -240
 * to 240 and four rows from z = 180 down to -180, which centres the chart on the point that the
 * camera looks at.
 */
const SPHERES = ROWS.flatMap((look, row) =>
  ROUGHNESSES.map((roughness, column) => ({
    ...{ metalness: 0, refract: 0, clearcoat: 0, roughness },
    ...look,
    position: [(column - 2) * SPACING, 0, (1.5 - row) * SPACING] as Point,
  })),
);
/** The limits of our brightness over three's, by roughness. */
const RATIOS: Record<(typeof ROWS)[number]["name"], (roughness: number) => [min: number, max: number]> = {
  // three adds the light that bounces between facets, which rough metal loses here.
  metal: (roughness) => [0.6 - 0.3 * roughness, 1.1 - 0.45 * roughness],
  // The diffuse light is estimated from 128 directions.
  plastic: () => [0.85, 1.15],
  "clear coat": () => [0.85, 1.15],
  // The two blur what lies behind differently.
  glass: (roughness) => [0.85 - 0.15 * roughness, 1.15 + roughness],
};
/**
 * Shared by both drawings, as the comparison holds only for equal materials.
 */
const [IOR, THICKNESS, COAT_ROUGHNESS] = [1.5, 50, 0.05];

/**
 * Takes the name and the position out of each sphere, so that what is left can go to the material
 * as it is.
 */
async function drawOurs(stage: TestStage, environment: HDRImage): Promise<TestImage> {
  await stage.setEnvironment(environment);
  stage.settings.background.type = BackgroundType.HDR_ENVIRONMENT;
  const geometry = ball(RADIUS);
  for (const { name: _, position, ...look } of SPHERES) {
    const material = pbr({ ...look, IOR, thicknessValue: THICKNESS, clearcoatRoughness: COAT_ROUGHNESS });
    stage.addMesh(geometry, material, position);
  }
  return stage.render();
}

/** Into three's world, where y is up and the panorama starts on the other side. */
const toTheirs = ([x, y, z]: Point) => new three.Vector3(-x, z, y);

/**
 * Builds the same scene from three's own parts and returns it encoded like a picture for the
 * screen, so that one `measure` can read both images.
 */
async function drawTheirs(renderer: three.WebGLRenderer, environment: HDRImage): Promise<TestImage> {
  const { data, width, height } = (await environment.loadProcessed())!;
  const [texels, color] = [new Uint16Array(data.length), new three.Vector3()];
  // A pixel is four bytes of RGBE on the way in and four half floats on the way out, so one index
  // serves both arrays.
  for (let i = 0; i < data.length; i += 4)
    texels.set([...RGBEToLinear(data, i, color), 1].map(three.DataUtils.toHalfFloat), i);
  const scene = new three.Scene();
  scene.background = scene.environment = Object.assign(new three.DataTexture(texels, width, height), {
    type: three.HalfFloatType,
    mapping: three.EquirectangularReflectionMapping,
    minFilter: three.LinearFilter,
    magFilter: three.LinearFilter,
    flipY: true,
    needsUpdate: true,
  });
  const geometry = new three.SphereGeometry(RADIUS, 48, 24);
  for (const { color, position, roughness, metalness, clearcoat, refract } of SPHERES) {
    // The chart's colours are gamma-encoded and three expects linear ones here: 0.8 becomes 0.8 **
    // 2.2, about 0.61.
    const material = new three.MeshPhysicalMaterial({
      ...{ roughness, metalness, clearcoat, clearcoatRoughness: COAT_ROUGHNESS },
      ...{ transmission: refract, ior: IOR, thickness: THICKNESS },
      color: new three.Color().fromArray(color.map((value) => value ** 2.2)),
    });
    const mesh = new three.Mesh(geometry, material);
    mesh.position.copy(toTheirs(position));
    scene.add(mesh);
  }
  const camera = new three.PerspectiveCamera(FOV, WIDTH / HEIGHT, 1, 20000);
  camera.position.copy(toTheirs(EYE));
  camera.lookAt(0, 0, 0);

  // A float target keeps light above 1 and receives linear values, so the encoding below is the
  // sole one.
  const target = new three.WebGLRenderTarget(WIDTH, HEIGHT, { type: three.FloatType });
  const light = new Float32Array(4 * WIDTH * HEIGHT);
  renderer.setRenderTarget(target);
  renderer.render(scene, camera);
  renderer.readRenderTargetPixels(target, 0, 0, WIDTH, HEIGHT, light);
  // The clamped array rounds, and cuts what is brighter than white: 0.5 becomes 186, and 4 becomes
  // 255. Alpha stays at 255, since 1 to any power is 1.
  const bytes = Uint8ClampedArray.from(light, (value) => 255 * value ** (1 / 2.2));
  return new TestImage(new Uint8Array(bytes.buffer), WIDTH, HEIGHT);
}

/** The mean light of the square inside a sphere's outline. */
function measure(image: TestImage, [x, , z]: Point): number {
  // Pixels per world unit in the plane y = 0, where the spheres' centres lie. With a SHOT_SCALE of
  // 1 it is 160 / 499, about 0.32.
  const scale = HEIGHT / (2 * -EYE[1] * Math.tan((FOV * Math.PI) / 360));
  // The largest square in a circle has a side of 1.41 radii, so 1.3 keeps a margin from the rim
  // and the background.
  const side = Math.round(1.3 * RADIUS * scale);
  // The corner with the lowest coordinates, with rows counted upwards like z. At a SHOT_SCALE of
  // 1, the sphere at x = -240, z = 180 has its middle at (23.1, 137.7), and its square of 21
  // pixels starts at (13, 127).
  const [left, bottom] = [WIDTH / 2 + x * scale, HEIGHT / 2 + z * scale].map((at) =>
    Math.round(at - side / 2),
  );
  let sum = 0;
  for (let i = 0; i < side * side; i++)
    for (const value of linearAt(image, left + (i % side), bottom + Math.floor(i / side))) sum += value;
  return sum / (3 * side * side);
}

describe.skipIf(!hasSampleFiles)("a chart of materials", () => {
  // Vitest still runs the body of a skipped suite to collect its tests, so without this the
  // contexts would be created for nothing.
  if (!hasSampleFiles) return;
  const renderer = createTestRenderer();
  const gl = createTestGL();
  const theirRenderer = new three.WebGLRenderer({ canvas: gl.canvas, context: gl });

  it.each(["studio_small_03", "venice_sunset", "noon_grass", "brown_photostudio_02"])(
    "is about as bright as three's under %s",
    async (name) => {
      const environment = await loadSampleEnvironment(`${name}_1k`);
      const stage = new TestStage(renderer, WIDTH, HEIGHT).lookAt(EYE, [0, 0, 0], { fov: FOV });
      const ours = await drawOurs(stage, environment);
      const theirs = await drawTheirs(theirRenderer, environment);
      // Saved ahead of the checks, so that a chart that fails them can still be looked at.
      await ours.beside(theirs).save(`chart-${name}`);
      for (const { name: row, position, roughness } of SPHERES) {
        const ratio = measure(ours, position) / measure(theirs, position);
        // Both limits are exclusive. Metal of roughness 1 has to lie between 0.3 and 0.65, glass
        // of roughness 1 between 0.7 and 2.15.
        expect(ratio, `${row} ${roughness}`).toBeGreaterThan(RATIOS[row](roughness)[0]);
        expect(ratio, `${row} ${roughness}`).toBeLessThan(RATIOS[row](roughness)[1]);
      }
    },
  );
});
