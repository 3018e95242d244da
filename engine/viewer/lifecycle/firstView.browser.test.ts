/*
 * Tests in a real browser what the first view of loaded content shows. Pixels read back from the
 * canvas tell whether the camera frames models of very different sizes, and a wrapped
 * `renderToImage` tells when the panels' swatches are drawn. Each test loads its content into a
 * fresh viewer and waits for it to settle, or for the first swatch, before it measures.
 */
import { expect, it } from "vitest";
import { Vector3 } from "../../core/math";
import { addMesh } from "../../export/testing/testScenes";
import { TestImport } from "../../import/testing/testImport";
import { TestProject } from "../../loading/testing/testProject";
import { BackgroundType } from "../../materials/environment/bgOptions";
import type { MaterialPBR } from "../../materials/materialPbr";
import { box, glowing } from "../../render/testing/testModels";
import { createEnvironment } from "../../render/testing/testRenderer";
import { createEmptyImageData } from "../../textures/image/pixelBuffers";
import { ImageTexture } from "../../textures/still/imageTexture";
import { fillShowroom } from "../../ui/customizers/testing/showroom";
import { TestApp, toArchive } from "../testing/testApp";

/** A column on a square base, four times as high as wide. */
function makeColumn(width: number): File {
  // Vertices 1 to 4 are the square at z = 0, and 5 to 8 the one at 4, all scaled by the width: 250
  // gives a column 1000 high.
  const corners = [0, 4].flatMap((z) => [
    [0, 0, z],
    [1, 0, z],
    [1, 1, z],
    [0, 1, z],
  ]);
  const lines = corners.map((corner) => `v ${corner.map((value) => value * width).join(" ")}`);
  // OBJ indices count from 1. Each face runs counter-clockwise as seen from outside, hence the
  // bottom as 4 3 2 1.
  const sides = ["4 3 2 1", "5 6 7 8", "1 2 6 5", "2 3 7 6", "3 4 8 7", "4 1 5 8"];
  return new File([[...lines, ...sides.map((side) => `f ${side}`)].join("\n")], "column.obj");
}

/** The fraction of a picture of the scene that the model covers. */
function measureCover({ renderer, orbitControls, library }: TestApp["app"]): number {
  // Changes a copy, so the live scene keeps its background. Without a background, alpha alone
  // tells the model from empty space.
  const settings = library.rendererSettings.clone();
  settings.background.type = BackgroundType.NONE;
  const camera = orbitControls.getCamera().cloneWithParent();
  const { canvas } = renderer.renderToImage({
    options: { camera, heightPixels: 60, imageFormat: "png" },
    settings,
  });
  const { data } = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height);
  // Every fourth byte is an alpha value; those above 128 count as model, out of `data.length / 4`
  // pixels.
  return data.filter((value, i) => i % 4 === 3 && value > 128).length / (data.length / 4);
}

it("shows all of a model of 0.1 mm, of a metre and of a kilometre", async () => {
  const covers: number[] = [];
  for (const width of [0.025, 250, 250_000]) {
    const viewer = new TestApp();
    const { app } = viewer;
    await app.loadProject();
    await app.loadExternalProject({ files: makeColumn(width), fitToView: true, preventAnimation: true });
    await viewer.settle();
    expect(viewer.pixel({ x: 80, y: 60 })).not.toEqual(viewer.pixel({ x: 2, y: 2 }));
    covers.push(measureCover(app));
  }
  // Being within 0.005 of 0.141 at all three widths shows that the framing does not depend on
  // scale.
  expect(covers).toEqual(Array(3).fill(expect.closeTo(0.141, 2)));
});

it("shows a part of a few millimetres on a backdrop of some metres from close by", async () => {
  const project = new TestImport();
  addMesh(project, "Backdrop", { geometry: box(3000), at: [0, 0, -1500] });
  addMesh(project, "Part", { geometry: box(3), at: [0, 0, 1.5], material: glowing([1, 0, 0]) });
  const viewer = await TestApp.open(project);
  viewer.app.api.fitToView({ objectNameOrId: "Part", preventAnimation: true });
  await viewer.settle();
  const [red, green] = viewer.pixel({ x: 80, y: 60 });
  // A grey or white pixel would give a difference near 0, the glowing red part a large one.
  expect(red - green).toBeGreaterThan(100);
});

it("shows a scene before it draws the swatches of its panels, which have the colours of their materials until then", async () => {
  const project = new TestProject();
  fillShowroom(project.library);
  project.library.rendererSettings.background.hdrOptions.hdrImage = await createEnvironment(() => [1, 1, 1]);
  const [{ colorConfig }] = project.get("Pedestal").getMaterialList() as MaterialPBR[];
  colorConfig.texture = new ImageTexture(createEmptyImageData(4, 4), "grain");
  colorConfig.colorValue = new Vector3(1, 0, 0);
  const files = await toArchive(project);

  const viewer = new TestApp({ width: 500, height: 300 }); // a panel is docked beside the canvas
  const { app, host } = viewer;
  await app.loadProject();
  // Infinite until the signal comes, so a swatch drawn earlier records minus infinity frames and
  // fails the check below.
  let framesBefore = Number.POSITIVE_INFINITY;
  app.sigSceneLoaded.connect(() => {
    framesBefore = viewer.frames;
  });
  const { renderToImage } = app.renderer;
  const swatches = () => [
    ...(host.shadowRoot?.querySelectorAll<HTMLElement>(".qelt-swatch_wrapper > img") ?? []),
  ];
  const seen: { frames: number; colors: string[] }[] = [];
  // Notes the state of the swatches before each picture is rendered, then passes the request on
  // with `app.renderer` as `this`, which the destructured function has lost.
  app.renderer.renderToImage = (...request) => {
    const colors = swatches().map(({ style }) => style.backgroundColor);
    seen.push({ frames: viewer.frames - framesBefore, colors });
    return renderToImage.apply(app.renderer, request);
  };
  await app.loadExternalProject({ files });
  await expect.poll(() => seen).not.toEqual([]);
  expect(seen[0].frames).toBeGreaterThan(0);
  // The first is the (1, 0, 0) set above, shown although that material also has a texture.
  expect(seen[0].colors).toEqual(["rgb(255, 0, 0)", "rgb(39, 50, 74)", "rgb(217, 198, 160)"]);
});
