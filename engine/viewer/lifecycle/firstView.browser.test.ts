import { expect, it } from "vitest";
import { addMesh } from "../../export/testing/testScenes";
import { TestImport } from "../../import/testing/testImport";
import { BackgroundType } from "../../materials/environment/bgOptions";
import { box, glowing } from "../../render/testing/testModels";
import { TestApp } from "../testing/testApp";

/** A column on a square base, four times as high as wide. */
function makeColumn(width: number): File {
  const corners = [0, 4].flatMap((z) => [
    [0, 0, z],
    [1, 0, z],
    [1, 1, z],
    [0, 1, z],
  ]);
  const lines = corners.map((corner) => `v ${corner.map((value) => value * width).join(" ")}`);
  const sides = ["4 3 2 1", "5 6 7 8", "1 2 6 5", "2 3 7 6", "3 4 8 7", "4 1 5 8"];
  return new File([[...lines, ...sides.map((side) => `f ${side}`)].join("\n")], "column.obj");
}

/** The fraction of a picture of the scene that the model covers. */
function measureCover({ renderer, orbitControls, library }: TestApp["app"]): number {
  const settings = library.rendererSettings.clone();
  settings.background.type = BackgroundType.NONE;
  const camera = orbitControls.getCamera().cloneWithParent();
  const { canvas } = renderer.renderToImage({
    options: { camera, heightPixels: 60, imageFormat: "png" },
    settings,
  });
  const { data } = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height);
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
  expect(red - green).toBeGreaterThan(100);
});
