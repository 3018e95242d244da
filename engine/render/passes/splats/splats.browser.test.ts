/*
 * Draws small splat scenes with the real sort worker and checks single pixels. A cloud stays
 * invisible until its first order arrives, so tests of sorted splats poll until the expected
 * colour is on top, unless they ask for a complete frame. Red and green splats at different depths
 * show by the winning colour which was blended last. All tests draw through one renderer, so
 * object ids must not repeat.
 */
import { expect, it, vi } from "vitest";
import { Matrix4 } from "../../../core/math";
import { hasSampleFiles, readSampleFile } from "../../../core/testing/sampleFiles";
import { BackgroundType } from "../../../materials/environment/bgOptions";
import type { DrawnSplats, GaussianSplatTask } from "../../../scene/renderTasks";
import { createTestRenderer, type Point, SHOT_SCALE, TestStage } from "../../testing/testRenderer";
import { BLACK, createFlatStage, RED, square, toByte } from "../../testing/unlitScenes";
import { expectNear } from "../testing/images";
import { pbr } from "../testing/scenes";

const renderer = createTestRenderer();
const GREEN = [0, 255, 0, 255];
/**
 * Cached sets are matched by object id and data version. As every cloud starts at version 1, a
 * repeated id could bring back another cloud's textures.
 */
let nextId = 0;

/** Of round splats by default. */
function createCloud(splats: [Point, number[]][], scale: Point = [8, 8, 8], rotation = [1, 0, 0, 0]) {
  // Scales are stored as natural logarithms, so 8 becomes about 2.08.
  const splatData: DrawnSplats = {
    numSplats: splats.length,
    positions: Float32Array.from(splats.flatMap(([position]) => position)),
    scales: Float32Array.from(splats.flatMap(() => scale.map(Math.log))),
    rotations: Float32Array.from(splats.flatMap(() => rotation)),
    colors: Uint8Array.from(splats.flatMap(([, color]) => color)),
  };
  return {
    splatData,
    worldMatrix: new Matrix4(),
    objectId: `cloud${nextId++}`,
    dataVersion: 1,
    editMode: false,
  };
}

function show(clouds: GaussianSplatTask[], stage = createFlatStage(renderer)): TestStage {
  for (const cloud of clouds) stage.add((scene) => scene.addGaussianSplatTask(cloud));
  return stage;
}

/** Waits for the worker's order to put a colour on top. */
async function expectOnTop(stage: TestStage, channel: 0 | 1, x?: number): Promise<void> {
  // Each poll draws a new frame, because an order that arrives later can't change an image already
  // read.
  await expect.poll(() => stage.render().at(x)[channel]).toBeGreaterThan(245);
}

it.each(["orthographic", "perspective"])("draws a splat's falloff in an %s view", async (lens) => {
  const stage = show([createCloud([[[0.5, 0.5, 0], RED]])]);
  // The full angle is 2 · atan(0.1), about 11.4 degrees. At a distance of 320 the view then
  // reaches 32 units from its middle, so both lenses can share the expected values.
  if (lens === "perspective") stage.lookAt([0, 0, 320], [0, 0, 0], { fov: (360 / Math.PI) * Math.atan(0.1) });
  stage.settings.background.type = BackgroundType.NONE;
  expect(stage.render().at()).toEqual([0, 0, 0, 0]); // not sorted yet
  await expectOnTop(stage, 0);
  const image = stage.render();
  // With no background, alpha is the splat's own falloff. It has to match in both directions, as
  // the splat is round, and to reach 0 further out.
  expectNear([image.at(44)[3], image.at(32, 20)[3], image.at(57)[3]], [0.356 * 255, 0.356 * 255, 0], 2);
});

it("turns a long splat by its quaternion", async () => {
  // The real part comes first, and a quaternion holds half the angle: π/8 here turns the splat by
  // 45 degrees about z.
  const eighthTurn = [Math.cos(Math.PI / 8), 0, 0, Math.sin(Math.PI / 8)];
  const stage = show([createCloud([[[0.5, 0.5, 0], RED]], [10, 1, 1], eighthTurn)]);
  await expectOnTop(stage, 0);
  // The two pixels lie on opposite diagonals, so a turn the wrong way would fail both checks.
  expect([stage.render().at(40, 40)[0] > 150, stage.render().at(24, 40)]).toEqual([true, BLACK]);
});

it("sorts again when the camera, the cloud or its data change", async () => {
  const cloud = createCloud([
    [[0, 0, 20], RED],
    [[0, 0, -20], GREEN],
  ]);
  const stage = show([cloud]);
  await expectOnTop(stage, 0);
  await expectOnTop(stage.lookAt([0, 0, -500], [0, 0, 0], { halfHeight: 32 }), 1);
  // Half a turn about x negates z, which brings the red splat back to the front for the camera at
  // -500.
  cloud.worldMatrix.makeRotationX(Math.PI);
  await expectOnTop(stage, 0);
  cloud.splatData.colors.set([...GREEN, ...RED]);
  // The version is part of the set's fingerprint. Without the step up, the textures with the old
  // colours would stay in use.
  cloud.dataVersion++;
  await expectOnTop(stage, 1);
});

it.each([1, 2])(
  "sorts %i clouds at once for an image that can't wait, and leaves the view its own order",
  async (count) => {
    const red = createCloud([[[0, 0, 20], RED]]);
    const green = createCloud([[[0, 0, -20], GREEN]]);
    const both = createCloud([
      [[0, 0, 20], RED],
      [[0, 0, -20], GREEN],
    ]);
    // One cloud is cached under its own id, two under the shared key null.
    const stage = show(count === 1 ? [both] : [red, green]);
    const getTop = (z: number, complete: boolean) => {
      const [r, g] = stage.lookAt([0, 0, z], [0, 0, 0], { halfHeight: 32 }).render({ complete }).at();
      return [r > 245, g > 245];
    };
    expect(getTop(500, true)).toEqual([true, false]);
    await expectOnTop(stage, 0);
    expect(getTop(-500, true)).toEqual([false, true]);
    // Nothing waits here for the worker: the view must still have its order for 500, although the
    // complete image before it was sorted for -500.
    expect(getTop(500, false)).toEqual([true, false]);
  },
);

it("merges more than eight clouds, and notices a move that keeps the sum of a matrix", async () => {
  const clouds = Array.from({ length: 10 }, (_, i) => createCloud([[[0, 0, 0], i === 9 ? RED : GREEN]]));
  clouds[9].worldMatrix.makeTranslation(0, -0.5, 0.5);
  const stage = show(clouds);
  await expectOnTop(stage, 0);
  // The offsets add up to 0 before and after, so comparing sums would miss the move. Red goes from
  // 0.5 in front of the nine green splats to 0.5 behind them.
  clouds[9].worldMatrix.makeTranslation(0, 0.5, -0.5);
  await expectOnTop(stage, 1);
});

it("hides splats behind surfaces and behind the camera", async () => {
  const stage = show([
    createCloud([
      [[0, 0, 0], RED],
      [[0, 0, 200], GREEN],
    ]),
  ]).lookAt([0, 0, 100]);
  // The green splat at 200 is behind the camera at 100, but last in the order. If it were drawn,
  // it would cover the red one.
  await expectOnTop(stage, 0);
  expect(
    stage
      .addMesh(square(50), pbr({ color: [0, 0, 0] }), [0, 0, 50])
      .render()
      .at(),
  ).toEqual(BLACK);
});

it("draws a cloud that is being edited as points, at once", () => {
  const image = show([
    {
      ...createCloud([
        [
          [0.5, 0.5, 0],
          [toByte(0.5), 0, 0, 9],
        ],
      ]),
      editMode: true,
    },
  ]).render();
  // A single render without polling is enough, since points need no order. The colour's alpha of 9
  // is not copied to the points, and four pixels away a splat of scale 8 would still show.
  expect([image.at(), image.at(36)]).toEqual([[toByte(0.5), 0, 0, 255], BLACK]);
});

it("ends the worker of a cloud that has left the scene", () => {
  const idle = createFlatStage(renderer);
  const drawIdle = () => Array.from({ length: 50 }, () => idle.draw());
  // Ages out what earlier tests left in the caches, so that their workers don't end while the spy
  // counts.
  drawIdle();
  const terminate = vi.spyOn(Worker.prototype, "terminate");
  show([createCloud([[[0, 0, 0], RED]])]).draw();
  drawIdle();
  expect(terminate).toHaveBeenCalledOnce();
  terminate.mockRestore();
});

it("keeps the clouds of the view while a panel's swatches are drawn", async () => {
  const stage = show([createCloud([[[0.5, 0.5, 0], RED]])]);
  await expectOnTop(stage, 0);
  const swatch = createFlatStage(renderer);
  // As many draws as the cache limit: if swatches aged the caches, the cloud would be freed and
  // missing from the single render below.
  for (let i = 0; i < 50; i++) swatch.draw({ thumbnail: true });
  expect(stage.render().at()[0]).toBeGreaterThan(245);
});

it.skipIf(!hasSampleFiles)("draws a captured plant", async () => {
  // 32 bytes for each splat: position, scale, colour, rotation.
  const bytes = new Uint8Array(await (await readSampleFile("ply/plant.splat")).arrayBuffer());
  const floats = new Float32Array(bytes.buffer);
  const numSplats = bytes.length / 32;
  const gather = (size: number, get: (splat: number, i: number) => number) =>
    Float32Array.from({ length: size * numSplats }, (_, at) => get(Math.floor(at / size), at % size));
  const splatData = {
    numSplats,
    positions: gather(3, (splat, i) => floats[8 * splat + i]),
    scales: gather(3, (splat, i) => Math.log(floats[8 * splat + 3 + i])),
    colors: Uint8Array.from(gather(4, (splat, i) => bytes[32 * splat + 24 + i])),
    rotations: gather(4, (splat, i) => bytes[32 * splat + 28 + i] / 128 - 1),
  };
  const worldMatrix = new Matrix4()
    .makeRotationX(-Math.PI / 2)
    .multiply(new Matrix4().makeScale(200, 200, 200));
  const stage = show(
    [{ ...createCloud([]), splatData, worldMatrix }],
    new TestStage(renderer, 200 * SHOT_SCALE).lookAt([0, -280, 90]),
  );
  await expect.poll(() => stage.render().at()[2]).toBeLessThan(200);
  await stage.render().save("splats");
});
