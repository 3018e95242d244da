/*
 * Checks what the texture base class does without a real source, through a test subclass: naming
 * from a path, notification on resize, scaled sizes and pixel filtering. The cases rely on exact
 * order, since listeners read the revision while a change is being emitted.
 */
import { expect, test } from "vitest";
import { Vector3 } from "../core/math";
import { ExpressionEntity } from "../expressions/expressionEntity";
import { QeltTexture, TextureChangeType } from "./qeltTexture";
import { TextureFilterSettings } from "./settings/textureFilterSettings";
import { TestTexture } from "./testing/testTexture";

// Only the last path segment counts, so the dot in "b.c" is no extension; a name with nothing left
// falls back to the default.
test.each([
  ["C:\\images\\my.photo (1).png", "myphoto 1"],
  ["a/b.c/d", "d"],
  ["#.png", "Texture"],
  ["", "Texture"],
])("names the texture of the file %j %j", (path, name) => {
  const texture = new TestTexture({ name: path });
  expect(texture.getName()).toBe(name);
  texture.setName("other");
  expect(texture.getName()).toBe(name);
  expect(new ExpressionEntity(texture)).toMatchObject({ type: "TEXTURE" });
});

test("emits new pixels before the new resolution", () => {
  const texture = new TestTexture({ resolution: 0 });
  const changes: unknown[] = [];
  texture.sigChange.connect(({ type }) => changes.push([type, texture.getRevision()]));
  // Zero is falsy, so the constructor stores -1, the source's own size.
  expect(texture.resolution).toBe(-1);
  texture.resolution = 512;
  texture.resolution = 512;
  expect(changes).toEqual([
    [TextureChangeType.FRAME, 2],
    [TextureChangeType.SETTINGS, 2],
  ]);
});

// For 333 the scale is 333 / 2048, which makes the height 166.5, expected as 167.
test.each([
  [512, 512, 256],
  [-1, 2048, 1024],
  [4096, 4096, 2048],
  [333, 333, 167],
])("scales the image to resolution %i", (resolution, width, height) => {
  expect(new TestTexture({ resolution }).getRescaledResolution()).toEqual({ width, height });
});

test("applies a slot's filter and then its colour", () => {
  const settings = new TextureFilterSettings();
  settings.invert = true;
  const filtered = (isNormal: boolean, overlay?: Vector3) => {
    const pixels = { width: 1, height: 1, data: Uint8ClampedArray.of(10, 20, 30, 40) };
    return [...QeltTexture.applyFilterToImageData(pixels, { settings, isNormal }, overlay).data];
  };
  expect(filtered(true)).toEqual([10, 235, 30, 40]);
  expect(filtered(false)).toEqual([245, 235, 225, 40]);
  // Inverting first gives 245, 235, 225, which red then multiplies to 245, 0, 0; the other order
  // would end in 245, 255, 255.
  expect(filtered(false, new Vector3(1, 0, 0))).toEqual([245, 0, 0, 40]);
});
