// The same scenes on WebGL 2 and 1, side by side in `e2e/shots/fallback-*.png`.

import { expect, it } from "vitest";
import { Color, Matrix4, Vector3, Vector4 } from "../../core/math";
import { hasSampleFiles } from "../../core/testing/sampleFiles";
import { createStructuredBox } from "../../geometry/builders/structuredPrimitives";
import { BackgroundType } from "../../materials/environment/bgOptions";
import { MaterialGrid } from "../../materials/materialGrid";
import { MaterialLine } from "../../materials/materialLine";
import { MaterialMatcap } from "../../materials/materialMatcap";
import { SpotLight } from "../../scene/lights/spotLight";
import { beginMeshTask } from "../../scene/meshTask";
import { Selection } from "../../scene/selection/selection";
import { OutlineSettings, SelectionRenderItem } from "../frame/outlineSettings";
import type { RenderRequest } from "../frame/renderRequest";
import { aim, ball, block, createTexture, FLOOR_POSITION, floor, pbr } from "../passes/testing/scenes";
import { createBothRenderers } from "../testing/bothRenderers";
import {
  createEnvironment,
  loadSampleEnvironment,
  SHOT_SCALE,
  type TestImage,
  TestStage,
} from "../testing/testRenderer";
import { flat, square } from "../testing/unlitScenes";
import type { FallbackFramebufferSet } from "./fallbackFramebufferSet";

const [WIDTH, HEIGHT] = [192 * SHOT_SCALE, 128 * SHOT_SCALE];
/**
 * The renderers are created once and shared by all tests below, so a test that changes one must
 * set it back. Their order matters: the WebGL 2 renderer comes first and the fallback second, here
 * and where the images are compared.
 */
const renderers = (await createBothRenderers()).map(({ renderer }) => renderer);
const fallback = renderers[1];
/**
 * Without the sample files a computed gradient lights the scenes, so the tests still run.
 */
const sky = hasSampleFiles
  ? await loadSampleEnvironment("noon_grass_1k")
  : await createEnvironment((u, v) => [0.3 + 0.5 * u, 1 - v, 0.6]);
/**
 * A checkerboard with squares of 8 texels. At (8, 0) the sum of the shifted coordinates is 1,
 * which is odd and gives the light colour; at (0, 0) it is 0 and gives the blue one.
 */
const stripes = await createTexture(64, (x, y) =>
  ((x >> 3) + (y >> 3)) % 2 ? [240, 240, 240, 255] : [60, 90, 160, 255],
);
/**
 * A ramp over both axes whose factors keep each channel within a byte. Red, for example, runs from
 * 250 at (0, 0) down to 250 - 126 - 63 = 61 at (63, 63).
 */
const clay = await createTexture(64, (x, y) => [250 - 2 * y - x, 190 - 2 * y, 150 - 2 * y + x, 255]);
/**
 * Black in the centre and brighter outwards by 2.1 per texel, so 100 texels from the centre the
 * value is 210.
 */
const shadow = await createTexture(256, (x, y) => [
  ...Array(3).fill(2.1 * Math.hypot(x - 128, y - 128)),
  255,
]);

/**
 * Puts one ball per look on a patterned floor, 110 apart and centred on x = 0. Three looks stand
 * at -110, 0 and 110; a single one stands at 0.
 */
function addBalls(stage: TestStage, ...looks: Parameters<typeof pbr>[0][]): void {
  const ground = pbr();
  ground.colorConfig.texture = stripes;
  stage.addMesh(floor(600), ground, FLOOR_POSITION);
  looks.forEach(
    (look, i) => void stage.addMesh(ball(), pbr(look), [110 * (i - (looks.length - 1) / 2), 0, 50]),
  );
}

/**
 * Each key is a test case and part of the name of the saved picture. A scene fills the stage it
 * gets, and may return more fields for the render request, as `overlays` does for its outlines. It
 * runs once per renderer, on a new stage each time.
 */
const SCENES: Record<string, (stage: TestStage) => Partial<RenderRequest> | undefined> = {
  surfaces(stage) {
    addBalls(
      stage,
      { color: [0.9, 0.3, 0.2] },
      { metalness: 1, roughness: 0.1 },
      { color: [0.1, 0.3, 0.8], clearcoat: 1 },
    );
    stage.add(aim(new SpotLight(), [-150, -200, 300]));
    stage.settings.background.type = BackgroundType.HDR_ENVIRONMENT;
  },
  // The comparison below looks for this scene by its name to give it more frames, so a new name
  // has to be changed there too.
  transparency(stage) {
    addBalls(
      stage,
      { color: [0.2, 0.9, 0.3], alpha: 0.5 },
      { refract: 1, roughness: 0.2 },
      { color: [1, 0.8, 0.7], subsurface: 1 },
    );
    stage.addMesh(block(30), pbr({ color: [1, 0.3, 0.7], subsurface: 1, alpha: 0.7 }), [40, -110, 15]);
  },
  bloom(stage) {
    addBalls(stage, { emissionColor: new Vector3(1, 0.8, 0.3), emissionMultiplier: 1 });
    // Replaces the 0.6 that the test sets before it calls the scene. The background colour of 0.1
    // also stays well under the bloom threshold of 0.5.
    stage.settings.background.hdrOptions.intensity = 0.1;
    stage.settings.background.backgroundColor = new Color(0.1, 0.1, 0.1);
    Object.assign(stage.settings.postprocessOptions.bloom, { enabled: true, threshold: 0.5, intensity: 1 });
  },
  ground(stage) {
    // This scene picks its own camera, after the test has set the common one.
    stage
      .addMesh(ball(), pbr({ metalness: 1, roughness: 0.1 }), [0, 0, 50])
      .lookAt([120, -380, 120], [0, 0, 80]);
    stage.settings.background.type = BackgroundType.HDR_ENVIRONMENT;
    Object.assign(stage.settings.background.hdrOptions, { projected: true, groundSize: 150 });
  },
  shadowCatcher(stage) {
    const material = pbr({ color: [0, 0, 0], lightmapEnabled: true });
    material.lightmapConfig.texture = shadow;
    const task = { ...beginMeshTask(new Matrix4(), square(90)) };
    stage.add((scene) => void scene.addBakedShadowCatcher(task, material, { blackPoint: 0, whitePoint: 1 }));
    stage.addMesh(ball(), pbr({ color: [0.9, 0.9, 0.9] }), [0, 0, 50]);
    stage.settings.background.type = BackgroundType.IMAGE;
    Object.assign(stage.settings.background.imageOptions, { image: clay, fit: "contain" });
  },
  overlays(stage) {
    const box = createStructuredBox({ width: 70, depth: 70, height: 70 });
    const at = new Matrix4().makeTranslation(-120, 0, 35);
    const selection = new Selection();
    // The face normals of a box lie along its axes, so only the top face has a z above 0.5.
    selection.addFace([...box.facesSet].find((face) => face.getNormal().z > 0.5));
    // The three signs pick a single corner of the box, in the box's own coordinates: the one
    // towards the camera, which looks from positive x, negative y and above.
    selection.addVertex([...box.verticesSet].find(({ x, y, z }) => x > 0 && y < 0 && z > 0));
    stage.addMesh(square(20000), Object.assign(new MaterialGrid(), { squareBaseScale: 1 / 20 }));
    stage.addMesh(box, pbr({ color: [0.7, 0.7, 0.7] }), at, {
      edgesMaterial: new MaterialLine(new Vector3()),
      vertices: true,
    });
    stage.addMesh(ball(), new MaterialMatcap(clay), [0, 0, 50], {
      bboxMaterial: new MaterialLine(new Vector3(0, 0.4, 0.8), 1, true),
    });
    stage.addMesh(
      square(60),
      Object.assign(flat([0, 0.65, 0.7]), { fading: true, fadingFrom: 20, fadingTo: 60 }),
      [130, -30, 0],
    );
    stage.add((scene) => {
      const [v0, v1, color] = [
        new Vector3(130, -30, 0),
        new Vector3(130, -30, 110),
        new Color(0.9, 0.2, 0.3),
      ];
      // The selection refers to faces and vertices of `box`, so it needs the same geometry and the
      // same matrix that the mesh above was added with.
      scene.addSelectionTask({
        selection,
        color: new Vector4(1, 0.6, 0, 0.6),
        parentGeometry: box,
        parentTransform: at,
      });
      scene.addSpriteLine({ v0, v1, color, width: 4, parentMatrix: null, depthTest: true });
      scene.addSpritePoint({ position: new Vector3(160, 0, 100), color, size: 20, round: true });
      scene.addSpritePoint({ position: new Vector3(160, 0, 70), color, size: 11, round: false });
    });
    // The outline has a ball of its own, separate from the matcap mesh. It must keep the same
    // position, (0, 0, 50), to run around the ball that is seen.
    const outlined = new SelectionRenderItem(ball());
    outlined.worldMatrix.makeTranslation(0, 0, 50);
    return { outlines: [new OutlineSettings(new Vector4(0.38, 0, 1, 0.7), 0.15, [outlined], [], false)] };
  },
};

// Draws each scene with both renderers under the same camera, environment and size, then compares
// the bytes. The images differ in detail by design, since the fallback lacks several effects, so
// only the mean difference is limited.
it.each(Object.keys(SCENES))("draws %s much as WebGL 2 does", async (name) => {
  const images: TestImage[] = [];
  for (const renderer of renderers) {
    const stage = new TestStage(renderer, WIDTH, HEIGHT).lookAt([120, -380, 170], [0, 0, 30], { fov: 35 });
    await stage.setEnvironment(sky);
    stage.settings.background.hdrOptions.intensity = 0.6;
    // Called after the common settings, so that whatever a scene sets wins over them.
    const request = SCENES[name](stage);
    // Only the transparency scene draws four frames before its picture; the others are pictured at
    // once.
    for (let i = 0; i < (name === "transparency" ? 4 : 0); i++) await stage.nextFrame();
    images.push(stage.render(request));
  }
  const [full, reduced] = images.map(({ data }) => data);
  // Saved before the check, so a failed comparison still leaves the picture to look at.
  await images[0].beside(images[1]).save(`fallback-${name}`);
  // The mean absolute difference per byte, on a scale of 255. A difference of 10 in a quarter of
  // the bytes gives exactly 2.5 and already fails.
  expect(full.reduce((sum, byte, i) => sum + Math.abs(byte - reduced[i]), 0) / full.length).toBeLessThan(2.5);
});

// `simplifyLights` moves a shadow-casting light to the plain ones, so both ways of adding the spot
// light must give the same pixel.
it("lights with shadow casters as plain lights, and with none on the weakest devices", async () => {
  const render = (casting: boolean) =>
    new TestStage(fallback)
      .addMesh(floor(), pbr(), FLOOR_POSITION)
      .add(aim(new SpotLight(), [0, 0, 200], {}, casting))
      .render()
      .at();
  expect(render(true)).toEqual(render(false));
  // Rules out that the two pixels above are equal only because both are black.
  expect(render(true)[0]).toBeGreaterThan(30);
  Object.assign(fallback.resources, { no_lights_mode: true });
  expect(render(true)[0]).toBe(0);
  // The resources belong to the shared renderer, and the tests that follow need their lights
  // again.
  Object.assign(fallback.resources, { no_lights_mode: false });
});

// A 4 x 2 image has three mip levels, and the first is the image itself, which leaves two to blur.
// An 8192 x 1 image would leave 13, but the target set stops at five. A 1 x 1 image has none. A
// side never goes below one pixel.
it.each([
  [1, 1, []],
  [4, 2, ["2x1", "1x1"]],
  [8192, 1, ["4096x1", "2048x1", "1024x1", "512x1", "256x1"]],
])("blurs an image of %i x %i without errors", (width, height, levels) => {
  const stage = new TestStage(fallback, width, height);
  stage.settings.postprocessOptions.bloom.enabled = true;
  stage.render();
  const { blurLevels } = fallback.fbTexturesMain as FallbackFramebufferSet;
  expect(blurLevels.map(({ vertical }) => `${vertical.width}x${vertical.height}`)).toEqual(levels);
});

// The release must free everything but the image that was read back last, which stays readable
// without another render. A later render has to create the freed targets again and give the same
// bytes.
it("keeps only the read-back image when it releases its resources", () => {
  const stage = new TestStage(fallback);
  const { data } = stage.render();
  fallback.releaseGPUResources();
  // Two images of 64 x 64 with 4 bytes per pixel, 32768 bytes in all.
  expect(fallback.getRenderTargetMemory()).toBe(2 * 64 * 64 * 4); // with the BRDF table
  expect(fallback.readImageData(false, { x: 0, y: 0, width: 64, height: 64 })).toEqual(data);
  expect(stage.render().data).toEqual(data);
});
