/*
 * Draws linear and radial gradients and reads single pixels back to check colour mixing, default
 * colours and odd stop positions. Other tests watch the change events, cloning, the transfer of
 * colours between gradients and the limit on resolution.
 */
import { expect, it } from "vitest";
import { Vector2, Vector3 } from "../../core/math";
import { getImageDataFromCanvasElement } from "../image/pixelBuffers";
import { TextureChangeType } from "../qeltTexture";
import { LinearGradientTexture } from "./linearGradientTexture";
import { RadialGradientTexture } from "./radialGradientTexture";

/**
 * One value from 0 to 1 fills all three channels, so a test needs to read only the red one.
 */
const stop = (grey: number, x: number, y: number) => ({
  color: new Vector3(grey, grey, grey),
  position: new Vector2(x, y),
});

/**
 * Returns the four RGBA bytes, which lie row by row, four to a pixel.
 */
function pixelAt(texture: LinearGradientTexture | RadialGradientTexture, x: number, y: number): number[] {
  const { data, width } = getImageDataFromCanvasElement(texture.getElement());
  return [...data.subarray(4 * (y * width + x), 4 * (y * width + x) + 4)];
}

it("mixes colours as light, with soft ends", () => {
  const texture = new LinearGradientTexture([stop(0, 0.5, 0), stop(1, 0.5, 1)]);
  // Row 128 is a quarter of the way: the sine easing gives 0.146 of the light, which is 107 as a
  // display value. Plain mixing of display values would put 128 in row 256, not 188.
  for (const [row, grey] of [
    [0, 0],
    [128, 107],
    [256, 188],
    [384, 237],
    [511, 255],
  ]) {
    expect(Math.abs(pixelAt(texture, 100, row)[0] - grey), `row ${row}`).toBeLessThanOrEqual(1);
  }
});

it("draws its default colours at every resolution", async () => {
  const linear = new LinearGradientTexture();
  const radial = new RadialGradientTexture();
  const begin = [pixelAt(linear, 0, 0), pixelAt(radial, 256, 256)].flat();
  const difference = begin.map((value, i) => Math.abs(value - [190, 149, 255, 255][i % 4]));
  expect(Math.max(...difference)).toBeLessThanOrEqual(1);
  expect([pixelAt(linear, 511, 511), pixelAt(radial, 0, 0)]).toEqual(Array(2).fill([84, 95, 218, 255]));
  // A resolution that isn't positive means full size, so 1024 pixels are drawn while the original
  // size stays 512.
  linear.resolution = -1;
  expect([linear.getElement().width, linear.getOriginalSize().width]).toEqual([1024, 512]);
  expect((await linear.getProcessedBlob()).type).toBe("image/jpeg");
});

it("draws stops in one place, and stops off the way", () => {
  // The repeated first stop adds no length and no pieces. The white stop lies 0.5 along the way
  // and the ends are 1 apart, so it lands at offset 0.5, row 256. The detour after it makes the
  // way longer than 1, and those offsets are clamped.
  const texture = new LinearGradientTexture([
    stop(0, 0, 0),
    stop(0, 0, 0),
    stop(1, 0, 0.5),
    stop(0, 1, 0),
    stop(0, 0, 1),
  ]);
  expect(pixelAt(texture, 5, 256)[0]).toBe(255);
  // First and last stop coincide, so offsets are divided by zero. The clamp has to turn Infinity
  // into 1, since addColorStop throws for numbers that aren't finite.
  const still = new LinearGradientTexture([stop(1, 0, 0), stop(0, 1, 1), stop(0, 0, 0)]);
  expect(still.getElement().width).toBe(512);
});

it("emits new stops, and none that it can't use", () => {
  const texture = new LinearGradientTexture([stop(Number.NaN, 0, 0), stop(1, 1, 1)], "Sky");
  const changes: number[] = [];
  texture.sigChange.connect(({ type }) => changes.push(type));
  const items = texture.getColorItems();
  // NaN is replaced by 0.5, and 127.5 rounds up to 128.
  expect(items[0].color.toArray()).toEqual([128 / 255, 128 / 255, 128 / 255]);
  // Equal stops and a single stop are both ignored without an event.
  texture.setColorItems(items);
  texture.setColorItems([stop(0, 0, 0)]);
  expect(changes).toEqual([]);
  texture.setColorItems([stop(0, 0, 0), stop(1, 1, 1)]);
  // Redrawing is announced first, while the new stops are taken in, and the settings after that.
  expect(changes).toEqual([TextureChangeType.FRAME, TextureChangeType.SETTINGS]);

  // A clone keeps stops and resolution but not the name "Sky".
  const clone = texture.clone();
  expect([clone.getName(), clone.resolution, clone.isColorItemsSameAsThis(texture.getColorItems())]).toEqual([
    "Linear Gradient Texture",
    512,
    true,
  ]);
});

it("takes the colours of another gradient without moving", () => {
  const texture = new RadialGradientTexture([stop(0, 0.5, 0.5), stop(1, 0.5, 1)]);
  texture.setColorItemsFromGradientTexture(
    new LinearGradientTexture([stop(1, 0, 0), stop(0, 0.25, 0), stop(1, 1, 0)]),
  );
  // The middle stop sits at a quarter of the source's length, so it goes a quarter of the way from
  // 0.5 to 1, to 0.625.
  const items = texture.getColorItems().map(({ color, position }) => [color.x, position.x, position.y]);
  expect(items).toEqual([
    [1, 0.5, 0.5],
    [0, 0.5, 0.625],
    [1, 0.5, 1],
  ]);
});

it.each([1e300, Number.POSITIVE_INFINITY, Number.NaN])("draws stops at the position %s", (y) => {
  // Huge and infinite positions are limited to 100 and NaN becomes 0, so the canvas gets finite
  // numbers.
  const items = [stop(0, 0.5, 0.5), stop(1, 0.5, y)];
  for (const texture of [new LinearGradientTexture(items), new RadialGradientTexture(items)]) {
    expect(pixelAt(texture, 0, 0)[3]).toBe(255);
  }
});

it("limits its resolution", () => {
  expect(new LinearGradientTexture(undefined, "a", null, 1e9).getUsedResolution()).toBe(8192);
});
