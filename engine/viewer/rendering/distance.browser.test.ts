/*
 * Draws small scenes with real WebGL renderers from near and far and reads the pixels back, to
 * check that glass, stickers, picking and point visibility hold up as the depth range grows. The
 * renderers are created once and shared, while scenes are built on a new `TestStage`. `aim` keeps
 * the same 200 units in sight at whatever distance, so pixel counts stay comparable between views;
 * `photograph` goes through `renderStillImage` instead, which picks clip planes of its own.
 * `stick` attaches a plane to a target as a decal with a layer, and a higher layer has to cover a
 * lower one.
 */
import { beforeAll, describe, expect, it } from "vitest";
import { Matrix4, Vector3 } from "../../core/math";
import { getIndexFromColor } from "../../core/math/pickingColor";
import { createBox } from "../../geometry/builders/box";
import { createCylinder, createTube } from "../../geometry/builders/cylinder";
import { RenderImageOptions } from "../../library/settings/renderImageOptions";
import { BoxSettings, PrimitiveBox } from "../../objects/primitives/primitiveBox";
import { PrimitiveSquarePlane } from "../../objects/primitives/primitiveSquarePlane";
import { SquarePlaneSettings } from "../../objects/primitives/squarePlaneSettings";
import { SelectRenderScene } from "../../render/picking/selectRenderScene";
import type { RendererBase } from "../../render/rendererBase";
import { RenderScene } from "../../render/scene/renderScene";
import { createBothRenderers } from "../../render/testing/bothRenderers";
import { box, glowing, pbr, type RGB, square } from "../../render/testing/testModels";
import { type Point, type TestImage, TestStage } from "../../render/testing/testRenderer";
import { Camera } from "../../scene/cameras/camera";
import { CameraType } from "../../scene/cameras/cameraSettings";
import type { Plugin } from "../../scene/plugin/plugin";
import { getClipPlanes, getZoomFraction } from "../controls/cameraConstants";
import { renderStillImage } from "./renderStillImage";

/**
 * Keyed by WebGL version and filled in `beforeAll`. Vitest runs the bodies of `describe` while it
 * collects the tests, before this is set, so read it only inside a test.
 */
let renderers: Record<1 | 2, RendererBase>;
beforeAll(async () => {
  renderers = Object.fromEntries(
    (await createBothRenderers()).map(({ version, renderer }) => [version, renderer]),
  ) as typeof renderers;
});

/** How much of the scene's middle shows, whatever the distance. */
const HEIGHT = 200;
/** More than a picture's rounding. */
const MIN_DIFFERENCE = 24;

/**
 * `direction` points from the middle of the scene to the eye. It is scaled by `distance` without
 * being normalised, so it should be of about unit length: [0.3, -0.4, 0.86] has a length of 0.995.
 */
interface View {
  readonly direction: Point;
  readonly distance: number;
  readonly isParallel?: boolean;
}

/** Frames the scene with the viewer's clip planes or, with a `depth`, with such as leave the depth buffer only that. */
function aim(stage: TestStage, { direction, distance, isParallel }: View, depth?: number): TestStage {
  // With a distance of 500 and a depth of 400, the planes lie at 300 and 700. Whatever is further
  // than half the depth from the middle is cut off.
  const planes = depth
    ? { near: distance - depth / 2, far: distance + depth / 2 }
    : getClipPlanes(getZoomFraction(distance));
  const [x, y, z] = direction.map((component) => component * distance);
  // The angle, in degrees, under which 200 units appear at this distance: about 22.6 at 500, but
  // only 0.7 at 16,000. A parallel view takes half the height directly, so both kinds show the
  // middle at the same scale.
  const fov = (2 * Math.atan(HEIGHT / 2 / distance) * 180) / Math.PI;
  return stage.lookAt([x, y, z], [0, 0, 0], {
    ...planes,
    ...(isParallel ? { halfHeight: HEIGHT / 2 } : { fov }),
  });
}

/** The share of the pixels in which two pictures differ. */
function compare({ data }: TestImage, other: TestImage): number {
  let count = 0;
  // Steps through whole pixels and ignores alpha. One channel that is off by more than the limit
  // is enough, and a pixel counts once however many channels differ. Both pictures must have the
  // same size.
  for (let i = 0; i < data.length; i += 4)
    if ([0, 1, 2].some((c) => Math.abs(data[i + c] - other.data[i + c]) > MIN_DIFFERENCE)) count++;
  return count / (data.length / 4);
}

describe("glass", () => {
  const glass = ([r, g, b]: RGB, refractAbsorptionDepth: number) => {
    const material = pbr({ refract: 1, roughness: 0, IOR: 1.3, refractAbsorptionDepth });
    material.refractAbsorptionColor = new Vector3(r, g, b);
    return material;
  };

  function addPanes(stage: TestStage): void {
    const pane = createBox({ width: 60, depth: 3, height: 60 });
    const tints: RGB[] = [
      [1, 0.4, 0.4],
      [0.4, 1, 0.4],
      [0.4, 0.5, 1],
    ];
    // The panes are 60 wide but only 30 apart, so neighbours overlap by half and light passes
    // through several tints. Their centres are (-30, 0, -12), (0, 12, 0) and (30, 24, 12).
    tints.forEach((tint, i) => void stage.addMesh(pane, glass(tint, 3), [30 * i - 30, 12 * i, 12 * i - 12]));
  }

  /** The juice touches the glass. */
  function addDrink(stage: TestStage): void {
    const [radiusSegments, closeEnds] = [48, true];
    const tumbler = createTube({ innerRadius: 33, outerRadius: 36, height: 120, radiusSegments });
    const juice = createCylinder({ radiusTop: 33, radiusBottom: 33, height: 80, radiusSegments, closeEnds });
    stage.addMesh(tumbler, glass([0.8, 1, 0.9], 10), [0, 0, -60]);
    stage.addMesh(juice, glass([1, 0.6, 0.1], 40), [0, 0, -60]);
  }

  it.each([
    ["three tinted panes", addPanes],
    ["a glass of juice", addDrink],
  ])("looks the same from everywhere in a room: %s", async (_name, add) => {
    const stage = new TestStage(renderers[2], 120, 90);
    add(stage);
    // Runs again after every `aim`, so that the layer count belongs to the planes in use and not
    // to those of the previous picture.
    const draw = async () => {
      for (let i = 0; i < 6; i++) await stage.nextFrame(); // the layers are counted
      return stage.render({ staticScene: true });
    };
    const views = [500, 1500, 4000, 8000, 16_000].flatMap((distance) =>
      [false, true].map((isParallel): View => ({ direction: [0.1, -0.96, 0.25], distance, isParallel })),
    );
    for (const view of views) {
      // The reference: the same view with the whole precision of the depth buffer spent on 400
      // units around the middle. The second picture differs only in its clip planes, so a mismatch
      // points to depth precision and not to the glass itself.
      aim(stage, view, 400);
      const exact = await draw();
      aim(stage, view);
      // Of the 120 × 90 = 10,800 pixels, at most 10 may differ.
      expect(compare(await draw(), exact), JSON.stringify(view)).toBeLessThan(0.001);
    }
  });
});

/**
 * Puts a square sticker on `target`, shifted by `y`. The transform has to be awaited before the
 * layer is set, because `decal` is taken to exist from then on.
 */
const stick = async (target: Plugin, width: number, color: RGB, layer: number, y = 0) => {
  const settings = Object.assign(new SquarePlaneSettings(), { width, depth: width });
  const sticker = new PrimitiveSquarePlane(settings);
  sticker.setPosition(new Vector3(0, y, 0));
  await sticker.onDecalTransformEnd({ object: target, matrix: new Matrix4() }, null);
  sticker.decal!.layer = layer;
  sticker.setActiveMaterial(null, glowing(color));
  return sticker;
};

function createSheet(color: RGB, look = {}, width = 400): PrimitiveSquarePlane {
  const sheet = new PrimitiveSquarePlane(Object.assign(new SquarePlaneSettings(), { width, depth: width }));
  sheet.setActiveMaterial(null, glowing(color, look));
  return sheet;
}

/** The pixels of a still image, 64 by 64, through a scene's camera that looks at the middle. */
function photograph(stage: TestStage, eye: Point, fov: number, isParallel = false): Uint8ClampedArray {
  const camera = new Camera();
  if (isParallel) camera.setCameraType(CameraType.ORTHOGRAPHIC);
  camera.setView(new Vector3(...eye), new Vector3(), new Vector3(0, 0, 1));
  camera.setPerspectiveFOV(fov);
  // `renderStillImage` derives the width from the camera's aspect ratio, so a ratio of 1 turns the
  // 64 rows into a square picture.
  camera.setAspect(1);
  // As a thumbnail, the image takes two warm-up frames and a single final one, without
  // accumulation.
  const { canvas } = renderStillImage(stage.renderer, {
    ...stage.collect(),
    tasks: stage.renderScene.renderMeshTasks,
    options: new RenderImageOptions(camera, 64),
    thumbnail: true,
    showAspectRatioBars: false,
  });
  return canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height).data;
}

describe.each([1, 2] as const)("stickers on a wardrobe, with WebGL %d", (version) => {
  it("show on one side of a sheet that is seen from both", async () => {
    const doubleSided = { doubleSided: true };
    const sheet = createSheet([0, 1, 0], doubleSided);
    const sticker = await stick(sheet, 160, [1, 0, 0], 1);
    // `stick` makes a one-sided material. Left like that, culling alone would hide the sticker
    // from behind, and a count of 0 would prove nothing about the sheet covering it.
    Object.assign(sticker.getActiveMaterial()!, doubleSided);
    for (const distance of [500, 2000, 8000]) {
      const stage = new TestStage(renderers[version], 120, 90).add(sheet).add(sticker);
      const countRed = (direction: Point) => {
        const { data } = aim(stage, { direction, distance }).render();
        // Looks at the red byte of each pixel and the green one after it, so neither the green
        // sheet nor anything white is counted.
        return data.filter((value, i) => i % 4 === 0 && value > 128 && data[i + 1] < 128).length;
      };
      // At 90 rows for 200 units, the sticker is about 72 pixels wide before foreshortening, which
      // leaves a wide margin above 1000.
      expect(countRed([0.3, -0.4, 0.86]), `in front, ${distance}`).toBeGreaterThan(1000);
      expect(countRed([0.3, -0.4, -0.86]), `behind, ${distance}`).toBe(0);
    }
  });

  it("keep their order and leave a handle in sight, also by the dozen", async () => {
    const colors: RGB[] = [
      [1, 0, 0],
      [0, 1, 0],
      [0, 0, 1],
    ];
    const sheet = createSheet([0, 0, 0]);
    // Each sticker is 6.5 narrower than the one below, which leaves a rim of 3.25 on every side,
    // or 3.9 pixels at 240 rows for 200 units. The last of the 24 is still 10.5 wide.
    const border = 3.25;
    const stickers: Plugin[] = [];
    for (let layer = 0; layer < 24; layer++)
      stickers.push(await stick(sheet, 160 - 2 * border * layer, colors[layer % 3], layer));
    const handle = createBox({ width: 160, depth: 4, height: 2 });
    for (const distance of [500, 2000, 6000]) {
      const stage = new TestStage(renderers[version], 320, 240);
      for (const sticker of stickers) stage.add(sticker);
      stage.addMesh(handle, glowing([1, 1, 1]), [0, 0, 11]);
      const image = aim(stage, { direction: [0, 0, 1], distance }).render();
      const shown = stickers.map((_, layer) => {
        // The middle of the layer's visible rim. Layer 0 gives -78.375 and row 26; layer 23 gives
        // -3.625 and row 116, just outside the handle, which covers about 2.4 rows on either side
        // of row 120.
        const y = (layer + 0.5) * border - 80;
        return image.at(160, Math.round(120 + (240 / HEIGHT) * y)).indexOf(255);
      });
      // The position of the first 255 is the channel that is lit, which equals `layer % 3` because
      // the colours repeat as red, green, blue. An opaque black pixel would give 3, its alpha, and
      // fail.
      expect(shown, `from ${distance}`).toEqual(stickers.map((_, layer) => layer % 3));
      expect(image.at(), `from ${distance}`).toEqual([255, 255, 255, 255]);
    }
  });

  it("leave a handle in sight in an image through a camera whose near plane is close", async () => {
    const sticker = await stick(createSheet([0, 0, 0]), 160, [1, 0, 0], 23);
    const stage = new TestStage(renderers[version]).add(sticker);
    stage.addMesh(box(20), glowing([1, 1, 1]), [0, 0, 40]);
    // Byte offset of the pixel in column 32 of row 32: 4 × 2080 = 8320. The handle is white and
    // the sticker pure red, so it is the green value that tells them apart.
    const middle = 4 * (32 * 64 + 32);
    const [red, green] = photograph(stage, [0, 0, 6000], 2).subarray(middle);
    expect([red, green]).toEqual([255, 255]);
  });

  it("cover smaller ones all along a hall", async () => {
    const floor = createSheet([0, 0, 0], {}, 60_000);
    const arrows: Plugin[] = [];
    // Makes 19 arrows, from -13,500 to 13,500. They share a layer but never overlap, with gaps of
    // 900 between them, and the carpet reaches 15,000 each way, so it lies over all of them.
    for (let y = -13_500; y < 15_000; y += 1500) arrows.push(await stick(floor, 600, [1, 0, 0], 7, y));
    const carpet = await stick(floor, 30_000, [0, 1, 0], 8);
    const countRed = (...objects: Plugin[]) => {
      const stage = new TestStage(renderers[version], 320, 240);
      for (const object of objects) stage.add(object);
      // These planes belong to a viewing distance of 2000, although the eye looks along the floor
      // at a point about 8,160 away.
      const planes = getClipPlanes(getZoomFraction(2000));
      const { data } = stage.lookAt([0, -15_000, 1600], [0, -7000, 0], { ...planes, fov: 50 }).render();
      return data.filter((value, i) => i % 4 === 0 && value > 128 && data[i + 1] < 128).length;
    };
    // The arrows by themselves set the scale. Should they not show at all, the limit would be 0
    // and the test would fail rather than pass for nothing.
    expect(countRed(...arrows, carpet)).toBeLessThan(0.1 * countRed(...arrows));
  });

  it("show from afar in a sheared group", async () => {
    const group = new Matrix4().makeShear(0, 0, 0, 0, 0, 4);
    const sheet = createSheet([0, 1, 0]);
    const sticker = await stick(sheet, 160, [1, 0, 0], 1);
    const stage = new TestStage(renderers[version], 120, 90);
    // Collected by hand instead of passing the objects to `add`, so that the group's matrix
    // applies to both.
    for (const object of [sheet, sticker])
      stage.add((scene) => object.collectRenderTasks(scene, group, null));
    expect(
      aim(stage, { direction: [0, -0.6, 0.8], distance: 8000 })
        .render()
        .at(),
    ).toEqual([255, 0, 0, 255]);
  });

  it("cover it and each other from everywhere in a room, also for the pointer", async () => {
    const renderer = renderers[version];
    const settings = new BoxSettings();
    settings.boxDimensions = new Vector3(800, 600, 2000);
    const wardrobe = new PrimitiveBox(settings);
    wardrobe.setPosition(new Vector3(0, 0, -2000));
    wardrobe.setActiveMaterial(null, glowing([0, 1, 0]));
    const [below, above] = [
      await stick(wardrobe, 160, [1, 0, 0], 0),
      await stick(wardrobe, 80, [0, 0, 1], 1),
    ];

    const views = [1000, 4000, 8000, 16_000].flatMap((distance) =>
      [false, true].map((isParallel): View => ({ direction: [0.3, -0.4, 0.86], distance, isParallel })),
    );
    for (const view of views) {
      /** The pixels that the last object gets, in the picture and for the pointer. */
      const measure = (...objects: Plugin[]) => {
        const stage = new TestStage(renderer, 120, 90);
        // A second scene with the same objects in the same order, but with what the picking
        // targets need in place of the visible materials.
        const picked = new RenderScene(new SelectRenderScene());
        picked.init();
        for (const object of objects) {
          stage.add(object);
          object.collectRenderTasks(picked, new Matrix4(), null);
        }
        aim(stage, view);
        const { data } = stage.render();
        // Borrows the viewport and settings of the stage, so `aim` has to come first for the
        // pointer to see the same view as the picture.
        renderer.renderSelectorTexture(
          { ...stage, scene: picked.glScene },
          { useEdges: false, useSubobjectIndex: false },
        );
        // The middle of the 120 by 90 picture, with a size that stays just within its 90 rows.
        const { object: indices } = renderer.getSelectorIndex(60, 45, 88);
        const channel = objects.at(-1) === above ? 2 : 0;
        // Picking colours encode the position of an object in the collection order, so the last
        // one has index 0 when measured alone and 1 when measured as a pair.
        const isLast = (i: number) =>
          getIndexFromColor(indices[i], indices[i + 1], indices[i + 2]) === objects.length - 1;
        const count = (bytes: Uint8Array, test: (i: number) => boolean) =>
          bytes.reduce((sum, _, i) => sum + Number(i % 4 === 0 && test(i)), 0);
        return [count(data, (i) => data[i + channel] > 128 && data[i + 1] < 128), count(indices, isLast)];
      };
      // The second object of each pair has to cover the first. It is measured alone to learn how
      // many pixels it should get.
      for (const objects of [
        [wardrobe, below],
        [below, above],
      ]) {
        const alone = measure(objects[1]);
        const [shown, picked] = measure(...objects);
        // The picture may not lose a single pixel to the object beneath, while the pointer's count
        // may fall short by up to a tenth.
        expect(shown, JSON.stringify(view)).toBe(alone[0]);
        expect(picked, JSON.stringify(view)).toBeGreaterThan(0.9 * alone[1]);
      }
    }
  });
});

it("shows clear stickers through each other from everywhere in a room", async () => {
  const sheet = createSheet([0, 0, 0]);
  const stickers = [await stick(sheet, 160, [1, 0, 0], 22), await stick(sheet, 80, [0, 0, 1], 23)];
  for (const sticker of stickers) sticker.getActiveMaterial()!.opacityExp.cachedValue = 0.5;
  for (const distance of [500, 2000, 6000]) {
    for (const isParallel of [false, true]) {
      const stage = new TestStage(renderers[2], 120, 90);
      stage.settings.twoRendererSettings.renderSettings.orderIndependentTransparencyForOpacity = true;
      for (const object of [sheet, ...stickers]) stage.add(object);
      aim(stage, { direction: [0.3, -0.4, 0.86], distance, isParallel });
      for (let i = 0; i < 6; i++) await stage.nextFrame(); // the layers are counted
      const [red, , blue] = stage.render().at();
      // Both stickers lie under the middle pixel. If the blue one hid the red one, or the other
      // way round, one of the two channels would drop to about 0.
      expect(Math.min(red, blue), `from ${distance}, parallel: ${isParallel}`).toBeGreaterThan(50);
    }
  }
});

it("finds points on stickers visible from everywhere in a room", async () => {
  const sheet = new PrimitiveSquarePlane();
  const sticker = await stick(sheet, 80, [1, 0, 0], 2);
  for (const distance of [500, 4000, 16_000]) {
    const stage = new TestStage(renderers[2]).add(sheet).add(sticker);
    const results: boolean[] = [];
    stage.add((scene) => {
      // The first point lies in the plane of the sheet, under the sticker, and must count as seen;
      // the second is 100 behind the sheet and must not.
      for (const z of [0, -100]) scene.addVisibilityTest(new Vector3(0, 0, z), (seen) => results.push(seen));
    });
    aim(stage, { direction: [0.1, 0, 0.99], distance });
    // Answers arrive some frames after the question. More than one pair may have come in by then,
    // so only the first is compared.
    while (results.length === 0) await stage.nextFrame();
    expect(results.slice(0, 2), `from ${distance}`).toEqual([true, false]);
  }
});

it("tells distant surfaces apart in an image through a scene's camera", () => {
  const stage = new TestStage(renderers[2]);
  stage.addMesh(square(4000), glowing([0, 1, 0]));
  // Only 1 unit above the green square, seen from about 5,830 away. Red fills the whole picture,
  // so any green at all means that the depth test confused the two.
  stage.addMesh(square(4000), glowing([1, 0, 0]), [0, 0, 1]);
  const data = photograph(stage, [0, -3000, 5000], 20);
  expect(data.filter((value, i) => i % 4 === 1 && value > 0)).toHaveLength(0);
});

it("cuts nothing off an image through a parallel camera that is close to the scene", () => {
  const stage = new TestStage(renderers[2]);
  // Just 5 units in front of the camera. `renderStillImage` takes the planes for the viewing
  // distance only with perspective cameras, so here it is `adaptNearPlane` that has to keep the
  // square in sight.
  stage.addMesh(square(4000), glowing([0, 1, 0]), [0, 0, 995]);
  const data = photograph(stage, [0, 0, 1000], 20, true);
  expect([...data.subarray(0, 4)]).toEqual([0, 255, 0, 255]);
});

it("shows a distant backdrop in an image through a scene's camera", () => {
  const stage = new TestStage(renderers[2]);
  // The backdrop is 28,000 from the eye, while the camera's target is only 3000 away. It is wide
  // enough to reach the corner pixel that is read.
  stage.addMesh(square(40_000), glowing([0, 1, 0]), [0, 0, -25_000]);
  const data = photograph(stage, [0, 0, 3000], 20);
  expect([...data.subarray(0, 4)]).toEqual([0, 255, 0, 255]);
});
