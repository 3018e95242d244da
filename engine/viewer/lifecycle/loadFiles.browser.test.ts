import { expect, it } from "vitest";
import { Box3 } from "../../core/math";
import { hasSampleFiles, readSampleFile } from "../../core/testing/sampleFiles";
import { TestApp } from "../testing/testApp";

it.runIf(hasSampleFiles)("frames a CAD file once it is meshed", async () => {
  const viewer = new TestApp();
  await viewer.app.loadProject();
  const files = await readSampleFile("cad/abstract_pca.step"); // far from the origin
  await viewer.app.loadExternalProject({ files, fitToView: true, preventAnimation: true });
  const [model] = viewer.app.library.objects;
  expect(model.getBBox(new Box3()).isEmpty()).toBe(false);
  await viewer.settle();
  const { x, y } = viewer.locate(model.getName());
  expect(Math.hypot(x - 80, y - 60)).toBeLessThan(2);
});
