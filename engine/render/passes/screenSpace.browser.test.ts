/*
 * Renders small scenes in a real browser and checks single pixels in linear colour against values
 * worked out by hand. The tests share one renderer, while each makes its own stage, so settings
 * changed in one scene don't reach the next. The first group runs with a perspective and an
 * orthographic lens, because the screen-space shaders rebuild positions differently for the two.
 */
import { describe, expect, it } from "vitest";
import { Color, Vector3 } from "../../core/math";
import { createEnvironment, createTestRenderer, TestStage } from "../testing/testRenderer";
import { expectNear } from "./testing/images";
import { block, FLOOR_POSITION, floor, linearAt, pbr } from "./testing/scenes";

const renderer = createTestRenderer();
const white = await createEnvironment(() => [1, 1, 1], 32);

function createStage(size = 64): TestStage {
  const stage = new TestStage(renderer, size);
  stage.settings.background.backgroundColor = new Color(0, 0, 0);
  return stage;
}

describe.each([{ fov: 45 }, { halfHeight: 130 }])("through the lens %o", (lens) => {
  // An alpha of 0.999 makes the material count as transparent while changing the colour far less
  // than the tolerance, so both cases can expect the same pixels.
  it.each([
    ["opaque", 1],
    ["transparent", 0.999],
  ])("an %s mirror shows what stands on it", async (_, alpha) => {
    const stage = createStage().lookAt([0, -300, 150], [0, 0, 0], lens);
    const mirror = pbr({ metalness: 1, roughness: 0, alpha });
    stage.addMesh(floor(400), mirror, FLOOR_POSITION);
    stage.addMesh(
      block(80, 20, 100),
      pbr({ emissionMultiplier: 0.5, emissionColor: new Vector3(1, 0, 0) }),
      [0, 10, 50],
    );
    Object.assign(stage.settings.twoRendererSettings.ssrSettings, { enabled: true, stepsOnStatic: 32 });
    const image = await stage.renderStill(2);
    // The first pixel looks at the floor in front of the block and has to mirror its red of 0.5.
    // The second must stay black: with `halfHeight` 130 a pixel spans about 4 units, so column 8
    // lies some 97 units left of the middle, past the block's half width of 40.
    expectNear([...linearAt(image, 32, 22), ...linearAt(image, 8, 22)], [0.5, 0, 0, 0, 0, 0], 0.03);
  });

  it("ambient occlusion darkens a corner and leaves the open floor alone", async () => {
    const stage = createStage().lookAt([0, -200, 200], [0, 0, 0], lens);
    await stage.setEnvironment(white);
    const material = pbr({ color: [0.8, 0.8, 0.8] });
    stage.addMesh(floor(), material, FLOOR_POSITION).addMesh(block(600, 20, 200), material, [0, 10, 100]);
    const open = await stage.renderStill(1, 1);
    stage.settings.twoRendererSettings.ssaoSettings.enabled = true;
    const image = await stage.renderStill(10, 1);
    // The wall meets the floor at the point the camera looks at, in the middle of the image, so
    // row 30 is floor close to the corner and row 2 is floor far from it. Dividing by the image
    // without occlusion cancels the lighting.
    expect(linearAt(image, 32, 30)[0] / linearAt(open, 32, 30)[0]).toBeLessThan(0.9);
    expect(linearAt(image, 32, 2)[0] / linearAt(open, 32, 2)[0]).toBeGreaterThan(0.96);
  });
});

it("gives each of many subsurface materials its own colour", async () => {
  // Shows 128 units on 128 pixels, so a tile's pixel is its position plus 64. Tile 9 has its
  // centre at pixel (24, 24) and stands at (-40, -40).
  const stage = createStage(128).lookAt([0, 0, 500], [0, 0, 0], { halfHeight: 64 });
  await stage.setEnvironment(white);
  const tiles = Array.from({ length: 64 }, (_, i) => ({
    x: 16 * (i % 8) + 8,
    y: 16 * (i >> 3) + 8,
    isRed: i % 2 === 0,
  }));
  for (const { x, y, isRed } of tiles) {
    const subsurfaceColor = isRed ? new Vector3(1, 0.3, 0.3) : new Vector3(0.3, 1, 0.3);
    stage.addMesh(
      block(16),
      pbr({ color: [0.8, 0.8, 0.8], subsurface: 1, subsurfaceRadius: 5, subsurfaceColor }),
      [x - 64, y - 64, 0],
    );
  }
  const image = stage.render();
  for (const { x, y, isRed } of tiles) {
    const [red, green] = linearAt(image, x, y);
    // The channel with a subsurface factor of 1 keeps the base colour, 0.8 ** 2.2 or about 0.61,
    // under white light. The other has a factor of 0.3 and must stay below 0.2, which fails if a
    // tile gets its neighbour's colour.
    expectNear([isRed ? red : green], [0.8 ** 2.2], 0.03);
    expect(isRed ? green : red).toBeLessThan(0.2);
  }
});

// None of these sizes is a multiple of 8, and a view of one pixel is smaller than a single block
// of the reduced targets.
it.each([1, 7, 31])(
  "runs every effect in a view of %i pixels, with settings that are no numbers",
  async (size) => {
    const stage = createStage(size).addMesh(
      floor(),
      pbr({ roughness: 0.1, subsurface: 1, emissionMultiplier: 0.5 }),
    );
    const { pcssSettings, ssaoSettings, ssrSettings, dofSettings, sssSettings } =
      stage.settings.twoRendererSettings;
    for (const effect of [pcssSettings, ssaoSettings, ssrSettings, dofSettings, sssSettings]) {
      // Every effect gets the same bad values, whether or not it reads a setting of that name. The
      // string would change the shader's code if it were pasted into a define as it is.
      Object.assign(effect, {
        enabled: true,
        samples: "1; discard",
        rays: Number.NaN,
        stepsOnStatic: 1e12,
        samplesOnStatic: -3,
      });
    }
    stage.settings.postprocessOptions.bloom.enabled = true;
    Object.assign(stage.viewport, { dofEnabled: true, dofOffset: 100, dofSize: 50 });
    // The tolerance is wide because the effects may shift the brightness, but a black pixel, 0.5
    // away, still fails.
    expectNear(linearAt(await stage.renderStill(2, 1)), [0.5], 0.26);
  },
);
