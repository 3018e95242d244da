/*
 * Tests the thumbnailers against a fake renderer that draws nothing and records its requests, so a
 * test can count renders and inspect the camera, scene and settings it was given. Time is faked as
 * well: the tests step through expiry and polling by hand, and flip the shared flags while a
 * request is waiting.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Vector3 } from "../../core/math";
import { Signal } from "../../core/signal";
import { createBox } from "../../geometry/builders/box";
import { RendererSettings } from "../../library/settings/rendererSettings";
import { BackgroundType } from "../../materials/environment/bgOptions";
import type { HDRImage } from "../../materials/environment/hdrImage";
import { MaterialPBR } from "../../materials/materialPbr";
import { Camera } from "../../scene/cameras/camera";
import { PointLight } from "../../scene/lights/pointLight";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { ViewType } from "../../scene/meshes/viewType";
import type { ImageRequest, RenderedImage } from "./imageRenderer";
import { createThumbnailRenderOptions, Thumbnailers } from "./thumbnailers";

const VIEW = { resolution: 80, cameraPosition: new Vector3(0, -120, 0), targetPosition: new Vector3() };
const MINUTE = 60_000;

const createCube = () => new BufferObject(createBox({ width: 20, depth: 20, height: 20 }));
/**
 * Counts as loaded from the start. Each call makes a new object, which the material thumbnailer
 * takes for another environment because it compares by identity.
 */
const createEnvironment = () =>
  ({ sigChange: new Signal(), isLoaded: () => true, load: async () => {} }) as unknown as HDRImage;

let requests: ImageRequest[];
let thumbnailers: Thumbnailers;
let isContextLost: boolean;
let isStarting: boolean;

beforeEach(() => {
  // Comes before the thumbnailers are made, since the material thumbnailer starts its expiry
  // interval on construction.
  vi.useFakeTimers();
  requests = [];
  isContextLost = false;
  isStarting = false;
  thumbnailers = new Thumbnailers({
    // A getter, so that a waiting request sees the flag change. A plain property would keep the
    // value from setup.
    get isContextLost() {
      return isContextLost;
    },
    get isStarting() {
      return isStarting;
    },
    cacheCubemap: async () => {},
    renderToImage(request) {
      // Makes a swatch fail if it is drawn while the context is lost, instead of letting it pass
      // unnoticed.
      if (isContextLost) throw new Error("The context is lost");
      requests.push(request);
      return { blob: new Blob() } as RenderedImage;
    },
  });
});

afterEach(() => {
  thumbnailers.dispose();
  vi.useRealTimers();
});

it("renders a swatch again only for a changed material or environment, or when it has expired", async () => {
  const swatches = thumbnailers.materialThumbnailer;
  const material = new MaterialPBR();
  const environment = createEnvironment();
  // Each change is paired with the total of renders after it. The last picture is made at minute
  // 0. The sweep at minute 5 finds it exactly five minutes old, which isn't over the limit, so it
  // is still there at minute 9. The sweep at minute 10 removes it.
  const steps: [change: () => unknown, renders: number][] = [
    [() => swatches.init(VIEW, environment, [createCube()]), 1],
    [() => swatches.init(VIEW, environment, [createCube()]), 1],
    [() => Object.assign(material, { doubleSided: !material.doubleSided }), 2],
    [() => swatches.init(VIEW, createEnvironment(), [createCube()]), 3],
    [() => swatches.deleteCachedMaterial(material.databaseId), 4],
    [() => vi.advanceTimersByTime(9 * MINUTE), 4],
    [() => vi.advanceTimersByTime(MINUTE), 5],
  ];
  for (const [change, renders] of steps) {
    change();
    await swatches.createRender(material);
    expect(requests.length).toBe(renders);
  }
  // The fifth request is the one made after expiry.
  const { options, renderScene } = requests[4];
  expect(options).toMatchObject({ heightPixels: 80, imageFormat: "jpeg" });
  expect(renderScene?.renderMeshTasks[0].facesMaterial?.doubleSided).toBe(material.doubleSided);
});

it("lets a swatch wait twenty seconds for its environment", async () => {
  const swatches = thumbnailers.materialThumbnailer;
  // The expectation is attached right away, because the rejection arrives while the timers advance
  // and would otherwise be unhandled.
  const early = expect(swatches.createRender(new MaterialPBR())).rejects.toThrow("Maximum wait time (20s)");
  await vi.advanceTimersByTimeAsync(19_900);
  // Starts 100 ms before the first request gives up, so it still has most of its own twenty
  // seconds when the environment arrives.
  const late = swatches.createRender(new MaterialPBR());
  await vi.advanceTimersByTimeAsync(100);
  await early;
  swatches.init(VIEW, createEnvironment(), [createCube()]);
  await vi.advanceTimersByTimeAsync(100);
  expect((await late).format).toBe("jpeg");
});

it("renders no swatch before the scene's first picture, however long that takes", async () => {
  const swatches = thumbnailers.materialThumbnailer;
  isStarting = true;
  const swatch = swatches.createRender(new MaterialPBR());
  // Three times the limit for the environment, to show that waiting for the first picture doesn't
  // use it up.
  await vi.advanceTimersByTimeAsync(MINUTE);
  swatches.init(VIEW, createEnvironment(), [createCube()]);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(requests).toEqual([]);
  isStarting = false;
  // One poll interval, enough for the request to notice the change.
  await vi.advanceTimersByTimeAsync(100);
  expect((await swatch).format).toBe("jpeg");

  isStarting = true;
  const unseen = expect(swatches.createRender(new MaterialPBR())).rejects.toThrow("disposed");
  await vi.advanceTimersByTimeAsync(100);
  // Ends the wait for the first picture. Objects and environment are there from the init above, so
  // the request gets as far as the disposal check and rejects with that error, not with the
  // timeout.
  swatches.dispose();
  await vi.advanceTimersByTimeAsync(100);
  await unseen;
});

it("renders a swatch once the lost context is back", async () => {
  const swatches = thumbnailers.materialThumbnailer;
  swatches.init(VIEW, createEnvironment(), [createCube()]);
  isContextLost = true;
  const swatch = expect(swatches.createRender(new MaterialPBR())).resolves.toMatchObject({ format: "jpeg" });
  // About ten polls find everything ready except the context.
  await vi.advanceTimersByTimeAsync(1000);
  isContextLost = false;
  await vi.advanceTimersByTimeAsync(100);
  await swatch;
});

it("frames an object from the front, with its own material", () => {
  const cube = createCube();
  cube.setActiveMaterial(null, new MaterialPBR());
  cube.changePosition(new Vector3(100, 0, 0));
  cube.setViewType(ViewType.WIRED);
  expect(thumbnailers.renderObjectThumbnail({}, [cube]).imageFormat).toBe("png");
  const { x, y } = requests[0].options.camera.getPosition();
  // The factor is 1 / tan(12.5°), from half the field of view, and the root of 300 is half the
  // diagonal of a cube with sides of 20. The camera thus stands about 78.13 in front of the cube,
  // on the negative y side.
  expect([x, y]).toEqual([100, expect.closeTo(-4.5107 * Math.sqrt(300), 2)]);
  // The wired cube was collected as a textured mesh, and is wired again afterwards.
  expect([requests[0].renderScene?.glScene.opaqueTrianglePBR.length, cube.getCurrentViewType()]).toEqual([
    1,
    ViewType.WIRED,
  ]);

  // A hidden cube files no mesh task, so the camera turns to the origin instead of x = 100.
  cube.setVisible(false);
  thumbnailers.renderObjectThumbnail({}, [cube]);
  expect(requests[1].options.camera.getPosition().x).toBe(0);
  expect(
    [createCube(), cube, new PointLight()].map((object) => thumbnailers.supportsThumbnail(object)),
  ).toEqual([true, false, false]);
});

it("renders a project's whole scene, as PNG where its background is transparent", () => {
  const scene = { camera: new Camera(), settings: new RendererSettings() };
  createThumbnailRenderOptions(thumbnailers, { ...scene, highQuality: true });
  scene.settings.background.type = BackgroundType.NONE;
  createThumbnailRenderOptions(thumbnailers, { ...scene, fromSelection: true });
  // Without a render scene, the renderer draws the viewer's whole scene.
  expect(requests).toMatchObject([
    { renderScene: null, options: { heightPixels: 1000, imageFormat: "jpeg" } },
    { options: { heightPixels: 285, imageFormat: "png" } },
  ]);
  // The thumbnail is drawn with a colour background, while the project's own settings keep theirs.
  expect([requests[1].settings?.background.type, scene.settings.background.type]).toEqual([
    BackgroundType.COLOR,
    BackgroundType.NONE,
  ]);
});
