/*
 * Renders the same scenes on WebGL 1 and WebGL 2 and judges the pixels, so that a fallback on the
 * older API can't drift from the newer one. The renderers and the sky are made once for the module
 * and shared, while each stage is built afresh. The first test compares the two images with each
 * other; the other two check each renderer against values worked out from the scene.
 */
import { expect, it } from "vitest";
import { Matrix4, Vector3 } from "../../../core/math";
import { DirectionalLight } from "../../../scene/lights/directionalLight";
import { PointLight } from "../../../scene/lights/pointLight";
import { RectangleLight } from "../../../scene/lights/rectangleLight";
import { SpotLight } from "../../../scene/lights/spotLight";
import { createBothRenderers } from "../../testing/bothRenderers";
import { glowing } from "../../testing/testModels";
import { createEnvironment, TestStage } from "../../testing/testRenderer";
import { aim, ball, block, FLOOR_POSITION, floor, linearAt, pbr } from "../testing/scenes";

/**
 * Awaited at module level because `it.each(renderers)` below needs the finished array while the
 * tests are being collected.
 */
const renderers = await createBothRenderers();
const sky = await createEnvironment(
  (u, v) => [0.5 - 0.4 * v, 0.3 + 0.1 * Math.sin(2 * Math.PI * u), 0.3],
  32,
);

it.each<[string, Parameters<typeof pbr>[0]]>([
  ["plastic", { color: [0.9, 0.3, 0.2], roughness: 0.4 }],
  ["coated metal", { metalness: 1, roughness: 0.6, clearcoat: 1, clearcoatRoughness: 0.3 }],
  ["wax", { color: [0.8, 0.8, 0.8], subsurface: 1, subsurfaceColor: new Vector3(1, 0.7, 0.7) }],
  ["frosted glass", { refract: 1, roughness: 0.3, thicknessValue: 30 }],
])("shades %s on WebGL 1 as on WebGL 2", async (_, look) => {
  const images = [];
  for (const { renderer } of renderers) {
    const stage = new TestStage(renderer, 96).lookAt([0, -200, 120], [0, 0, 40]);
    await stage.setEnvironment(sky);
    stage
      .addMesh(floor(), pbr({ color: [0.7, 0.7, 0.7] }), FLOOR_POSITION)
      .addMesh(ball(), pbr(look), [0, 0, 50]);
    stage.add(aim(new DirectionalLight(), [-200, -200, 200])).add(aim(new PointLight(), [200, -100, 200]));
    stage.add(aim(new SpotLight(), [0, -400, 400])).add(aim(new RectangleLight(), [0, 300, 500]));
    images.push(await stage.renderStill(1, 3));
  }
  const [full, reduced] = images.map(({ data }) => data);
  // The mean is over every byte on the 0 to 255 scale, so a few pixels may differ strongly along
  // an edge, but a shift of the whole picture by 2 fails.
  const meanError = full.reduce((sum, byte, i) => sum + Math.abs(byte - reduced[i]), 0) / full.length;
  expect(meanError).toBeLessThan(2);
});

it.each(renderers)("tints glass by the way through it on WebGL $version", async ({ renderer }) => {
  const refractAbsorptionColor = new Vector3(1, 0.5, 0);
  const glass = pbr({ refract: 1, roughness: 0, refractAbsorptionColor, refractAbsorptionDepth: 100 });
  const stage = new TestStage(renderer, 32).addMesh(floor(), glowing([1, 1, 1]), FLOOR_POSITION);
  const [red, green, blue] = linearAt(await stage.addMesh(block(100), glass, [0, 0, 60]).renderStill(1, 3));
  // The block is as thick as the absorption depth, so white light takes on the tint once: 0.5 is
  // about 0.218 in linear light. One digit of precision allows an error of 0.05.
  expect(green / red).toBeCloseTo(0.5 ** 2.2, 1);
  expect(blue).toBeLessThan(0.01);
});

it.each(renderers)("takes more joints than uniforms can hold on WebGL $version", ({ renderer }) => {
  // A 4x4 matrix fills four uniform vectors, so one matrix more than a quarter of the limit can't
  // fit: 256 vectors give 65 joints.
  const count = renderer.webGL.gl_maxVertexUniformVectors / 4 + 1;
  const geometry = block(40);
  const length = (4 * geometry.vertices.length) / 3;
  // Each vertex hangs half on joint 0, which stays put, and half on the last joint, the one beyond
  // the limit.
  geometry.joints = Uint16Array.from({ length }, (_, i) => (i % 4 === 1 ? count - 1 : 0));
  geometry.jointWeights = Float32Array.from({ length }, (_, i) => (i % 4 < 2 ? 0.5 : 0));
  const stage = new TestStage(renderer, 30).lookAt([0, 0, 500], [0, 0, 0], { halfHeight: 150 });
  stage.settings.background.setColorFromString("#000");
  for (const x of [-200, 200]) {
    const jointMatrices = Array.from({ length: count }, () => new Matrix4());
    jointMatrices[count - 1].makeTranslation(x, 0, 0);
    stage.addMesh(geometry, glowing([1, 0, 0]), [0, 0, 0], { jointMatrices });
  }
  const image = stage.render();
  // Half of a shift by 200 puts the blocks at x = -100 and 100. At 10 units to a pixel these are
  // pixels 5 and 25, and the middle stays black. A lost last joint would leave both blocks in the
  // middle.
  expect([5, 15, 25].map((x) => image.at(x)[0] > 200)).toEqual([true, false, true]);
});
