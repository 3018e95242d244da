/*
 * Loads an SVG node in a real browser and checks the size and segments of the resulting plane.
 */
import { expect, it } from "vitest";
import { objectNode } from "../testing/testNodes";
import { SVGImagePlaneSerializer } from "./svgImagePlaneSerializer";

it("reads an SVG image into a plane of the drawing's size", async () => {
  // The drawing has no width or height of its own, so the expected 200 by 100 can come only from
  // the viewBox.
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 100"><circle r="40"/></svg>';
  const settings = { form: "Image", textureSettings: { segments: { width: 3, height: 2 } } };
  const serializer = new SVGImagePlaneSerializer();
  const plane = serializer.makeInstance("id");
  serializer.deserialize(objectNode("SVG_OBJECT", { settings, binaryDependencies: ["svg"] }), plane, [
    new Blob([svg]),
  ]);
  // Reading returns before the image has loaded. The textures are assigned after the settings, so
  // once one appears the size is final as well.
  await expect.poll(() => plane.getActiveMaterial()?.getTextures()).toHaveLength(1);
  const { width, depth, widthSegments, depthSegments } = plane.settings;
  expect([width, depth, widthSegments, depthSegments]).toEqual([200, 100, 3, 2]);
});
