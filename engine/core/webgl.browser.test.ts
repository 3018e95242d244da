/*
 * Checks that the test browser's WebGL 2 can render to float textures.
 */
import { expect, it } from "vitest";

it("draws with float targets", () => {
  const gl = document.createElement("canvas").getContext("webgl2");
  expect(gl?.getExtension("EXT_color_buffer_float")).toBeTruthy();
});
