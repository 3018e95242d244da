import { getIndexFromColor } from "../../core/math/pickingColor";
import { SelectTargets } from "./selectRenderScene";

/** A square of both index textures around the pointer: RGBA bytes, bottom row first. */
export interface SelectorIndex {
  readonly subobject: Uint8Array;
  readonly object: Uint8Array;
  /** What the object indices stood for when these pixels were drawn. */
  readonly targets: SelectTargets;
}

export type IndexTexture = "subobject" | "object";

/** The two indices of a pixel; -1 where it has none. */
export type IndexPair = readonly [subobject: number, object: number];

/** Its indices are beyond those of any scene. */
export function createEmptySelectorIndex(size: number): SelectorIndex {
  const createBytes = () => new Uint8Array(4 * size * size).fill(255);
  return { subobject: createBytes(), object: createBytes(), targets: new SelectTargets() };
}

function decode(bytes: Uint8Array, pixel: number): number {
  return getIndexFromColor(bytes[4 * pixel], bytes[4 * pixel + 1], bytes[4 * pixel + 2]);
}

/** The pixels that pass a test: by priority, then nearest to the centre, then in row order. */
function rank(
  index: SelectorIndex,
  texture: IndexTexture,
  accepts: (pixel: number, distanceSquared: number, radius: number) => boolean,
): IndexPair[] {
  const bytes = index[texture];
  const side = Math.sqrt(bytes.length / 4);
  const radius = side / 2;
  const getDistanceSquared = (pixel: number) =>
    ((pixel % side) - radius) ** 2 + (Math.floor(pixel / side) - radius) ** 2;
  return Array.from({ length: side * side }, (_, pixel) => pixel)
    .filter((pixel) => accepts(pixel, getDistanceSquared(pixel), radius))
    .sort((a, b) => bytes[4 * b + 3] - bytes[4 * a + 3] || getDistanceSquared(a) - getDistanceSquared(b))
    .map((pixel) => [decode(index.subobject, pixel), decode(index.object, pixel)]);
}

/** The best pixel of the whole square that isn't empty in the given texture. */
export function chooseSelectorPixel(index: SelectorIndex, texture: IndexTexture): IndexPair {
  return rank(index, texture, (pixel) => decode(index[texture], pixel) !== -1)[0] ?? [-1, -1];
}

/** All pixels of the circle within the square, the best first. */
export function rankPixelsInCircle(index: SelectorIndex, texture: IndexTexture): IndexPair[] {
  return rank(index, texture, (_, distanceSquared, radius) => distanceSquared < radius ** 2);
}
