/*
 * Checks shadows by where they fall in rendered images, against positions that follow from the
 * geometry. Most tests render a scene twice, without and with the shadow, and look at the ratio,
 * which cancels the brightness of the light and the colour of the floor. The renderer and the matt
 * material are shared by the module, while each measurement gets a stage of its own.
 */
import { describe, expect, it } from "vitest";
import { Vector2, Vector3 } from "../../../core/math";
import { DirectionalLight } from "../../../scene/lights/directionalLight";
import type { Light } from "../../../scene/lights/light";
import { PointLight } from "../../../scene/lights/pointLight";
import { RectangleLight } from "../../../scene/lights/rectangleLight";
import { SpotLight } from "../../../scene/lights/spotLight";
import { createEnvironment, createTestRenderer, type Point, TestStage } from "../../testing/testRenderer";
import { expectNear } from "../testing/images";
import { aim, block, FLOOR_POSITION, floor, linearAt, pbr } from "../testing/scenes";

const renderer = createTestRenderer();
// Awaited before any test runs, so that no image is drawn while this data is still loading.
await renderer.ltcLoadPromise;
const matt = pbr({ reflectivityValue: 0 });

/**
 * A floor under a roof at height 100 that covers x < -40. The camera looks down from below the roof, 2 units to a
 * pixel. Returns how much of the light arrives at each x.
 */
function measureShadow(lights: readonly Light[], soft: boolean) {
  // The image is 128 pixels wide for 256 units, so x falls on pixel 64 + x / 2: -100 is pixel 14
  // and 100 is pixel 114.
  const stage = new TestStage(renderer, 128).lookAt([0, 0, 90], [0, 0, 0], { halfHeight: 128 });
  stage.addMesh(floor(600), matt, FLOOR_POSITION);
  for (const light of lights) stage.add(light);
  // Rendered before the roof is added and before the lights cast, as the divisor for the shaded
  // image.
  const open = stage.render();
  stage.addMesh(block(260, 600, 1), matt, [-170, 0, 100]).settings.twoRendererSettings.pcssSettings.enabled =
    soft;
  for (const light of lights) light.settings.shadow.casting = true;
  const shaded = stage.render();
  return (x: number, channel = 0) =>
    linearAt(shaded, 64 + x / 2)[channel] / linearAt(open, 64 + x / 2)[channel];
}

// From here the roof's edge falls on x = 0.
const FROM: Point = [-120, 0, 300];
/**
 * Functions rather than lights, because `measureShadow` switches casting on and would leave a
 * shared light changed for the next test.
 */
const LIGHTS: Record<string, () => Light> = {
  sun: () => aim(new DirectionalLight(), FROM, { intensity: 2, angleDegrees: 10 }),
  "point light": () => aim(new PointLight(), FROM, { intensity: 2.5, radius: 40 }),
  "spot light": () => aim(new SpotLight(), FROM, { intensity: 0.6, radius: 40 }),
  rectangle: () => aim(new RectangleLight(), FROM, { intensity: 0.6, size: new Vector2(80, 80) }),
};

describe.each(Object.keys(LIGHTS))("a %s", (name) => {
  it("casts a hard edge where geometry puts it", () => {
    const at = measureShadow([LIGHTS[name]()], false);
    expectNear(
      [-100, -6, 4, 100].map((x) => at(x)),
      [0, 0, 1, 1],
      0.02,
    );
  });

  it("casts a penumbra as wide as its size asks for", () => {
    const at = measureShadow([LIGHTS[name]()], true);
    expectNear(
      [-100, -36, 36, 100].map((x) => at(x)),
      [0, 0, 1, 1],
      0.02,
    );
    // The lights of radius 40 stand 200 above the roof and the floor lies 100 below it, so the
    // penumbra reaches 40 * 100 / 200 = 20 units to either side of x = 0. That puts -36 and 36
    // outside it, and -10 and 10 on the slope. The wide tolerance leaves room for the different
    // shapes of the lights.
    expectNear(
      [-10, 0, 10].map((x) => at(x)),
      [0.22, 0.5, 0.8],
      0.17,
    );
  });
});

it.each([false, true])("keeps the layers of several casters apart (soft: %s)", (soft) => {
  // Each light has a colour channel to itself, so a mixed-up layer shows as an edge in the wrong
  // channel.
  const at = measureShadow(
    [
      aim(new DirectionalLight(), [-360, 0, 300], { intensity: 2, color: new Vector3(0, 0, 1) }),
      aim(new SpotLight(), FROM, { intensity: 0.6, color: new Vector3(0, 1, 0) }),
      aim(new PointLight(), [40, 0, 300], { intensity: 2.5, color: new Vector3(1, 0, 0) }),
    ],
    soft,
  );
  // The roof's edge at x = -40 is thrown to x = -80 by the red light, 0 by the green and 80 by the
  // blue. Going right, the four points are therefore lit by none, by red, by red and green, and by
  // all three.
  const colors = [-110, -40, 40, 110].flatMap((x) => [0, 1, 2].map((channel) => at(x, channel)));
  expectNear(colors, [0, 0, 0, 1, 0, 0, 1, 1, 0, 1, 1, 1], 0.02);
});

it.each<Point>([
  [1, 0.3, 0.2],
  [-1, 0.3, 0.2],
  [0.3, 1, 0.2],
  [0.3, -1, 0.2],
  [0.3, 0.2, 1],
  [0.3, 0.2, -1],
])("finds the cube face in the direction %f, %f, %f", (...direction) => {
  const along = (distance: number) => new Vector3(...direction).multiplyScalar(distance).toArray();
  const stage = new TestStage(renderer, 33).lookAt(along(120), along(200), { fov: 90 });
  stage.add(aim(new PointLight(), [0, 0, 0], { intensity: 1 }, true));
  // The camera stands between the small block and the wall, so it sees the wall alone. The middle
  // pixel, 16, lies in the small block's shadow; pixel 24 looks about 39 units aside, well past a
  // shadow some 21 units wide.
  const image = stage.addMesh(block(10), matt, along(100)).addMesh(block(200), matt, along(300)).render();
  expect([image.at()[0], image.at(24)[0] > 100]).toEqual([0, true]);
});

it("casts a soft shadow of an overhead environment on a wide floor, without acne", async () => {
  const stage = new TestStage(renderer, 128).lookAt([0, -500, 300]);
  await stage.setEnvironment(await createEnvironment((_, v) => (v < 1 / 32 ? [200, 200, 200] : [0, 0, 0])));
  stage.addMesh(floor(2000), matt, FLOOR_POSITION).addMesh(block(100, 100, 10), matt, [0, 0, 100]);
  const open = stage.render();
  stage.settings.background.hdrOptions.shadowIntensitySingle = 1;
  stage.settings.twoRendererSettings.pcssSettings.enabled = true;
  const shaded = stage.render();
  expect(linearAt(shaded)[0] / linearAt(open)[0]).toBeLessThan(0.25);
  // This column runs down the left of the picture, away from the block. Turning shadows on must
  // not change it, so self-shadowing on the open floor would fail here.
  for (let y = 0; y < 100; y++) expectNear(shaded.at(10, y), open.at(10, y), 1);
});

it("casts the shadow of a turned environment on the wall that faces its light", async () => {
  const stage = new TestStage(renderer, 16).lookAt([0, 60, 0]);
  // The sun stands on the horizon towards -y, and after half a turn towards +y.
  await stage.setEnvironment(
    await createEnvironment((u, v) => (Math.hypot(u - 0.25, v - 0.5) < 0.03 ? [50, 50, 50] : [0, 0, 0])),
  );
  // The camera at y = 60 is between the wall and the small block at y = 100, and looks at the side
  // that the turned sun lights.
  stage.addMesh(block(400, 10, 400), matt).addMesh(block(100, 10, 100), matt, [0, 100, 0]);
  const sky = stage.settings.background.hdrOptions;
  sky.rotation = Math.PI;
  // Taken after the turn, so that both images have the same light and differ by the shadow alone.
  const open = stage.render();
  sky.shadowIntensitySingle = 1;
  expect(linearAt(stage.render())[0] / linearAt(open)[0]).toBeLessThan(0.1);
});
