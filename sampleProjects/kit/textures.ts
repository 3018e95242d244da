/*
 * Computes repeating height patterns and paints them pixel by pixel on a canvas, which becomes a
 * JPEG texture. The patterns are built from value noise on top of a repeatable hash, so they come
 * out the same on each run. `paint` asks a callback for the colour at each pixel, and finished
 * textures stay in a map that lasts as long as the module.
 */
import { base64ToBinaryConvert } from "../../engine/core/files/binary";
import { getOrAdd } from "../../engine/core/values/getOrAdd";
import { ImageTexture } from "../../engine/textures/still/imageTexture";
import { smoothstep } from "./curves";

/** A value from 0 to 1 at each point of the unit square, which tiles. */
type Pattern = (u: number, v: number) => number;

const SIZE = 512;

/** A repeatable number from 0 to 1. */
export function random(a: number, b = 0): number {
  // The added 1 and 7 keep a = b = 0 from multiplying out to a hash of zero.
  let hash = Math.imul(a + 1, 0x27d4eb2d) ^ Math.imul(b + 7, 0x165667b1);
  hash = Math.imul(hash ^ (hash >>> 15), 0x85ebca6b);
  hash = Math.imul(hash ^ (hash >>> 13), 0xc2b2ae35);
  // `>>> 0` makes the hash unsigned, so the result can be 0 but stays below 1.
  return ((hash ^ (hash >>> 16)) >>> 0) / 2 ** 32;
}

/** Value noise with so many cells across and down. */
function noise(u: number, v: number, across: number, down = across): number {
  const [x, y] = [Math.floor(u * across), Math.floor(v * down)];
  const [s, t] = [smoothstep(0, 1, u * across - x), smoothstep(0, 1, v * down - y)];
  // The remainder wraps the far corners of the last cells back to the first, which makes the noise
  // tile: with 5 across, x = 4 and i = 1 give column 0. This needs whole cell counts. `1000 *
  // across` gives each horizontal count its own numbers.
  const at = (i: number, j: number) => random(((x + i) % across) + 1000 * across, (y + j) % down);
  return (at(0, 0) * (1 - s) + at(1, 0) * s) * (1 - t) + (at(0, 1) * (1 - s) + at(1, 1) * s) * t;
}

/**
 * Must be even, or the over-and-under of `weave` would break where the texture repeats.
 */
const THREADS = 48;

const PATTERNS = {
  weave(u, v) {
    const [x, y] = [u * THREADS, v * THREADS];
    const isWarp = (Math.floor(x) + Math.floor(y)) % 2 === 0;
    const [across, along] = isWarp ? [x, y] : [y, x];
    // Falls to 0 at both edges of a thread. In the middle of a square it is 1 * (0.6 + 0.4) = 1,
    // and it dips where the thread goes under.
    const thread = Math.sin(Math.PI * (across % 1)) ** 0.6 * (0.6 + 0.4 * Math.sin(Math.PI * (along % 1)));
    const slub = isWarp ? noise(u, v, THREADS, 12) : noise(u, v, 12, THREADS);
    return thread * (0.5 + 0.35 * slub + 0.15 * noise(u, v, 128));
  },
  /** The grain runs along v. */
  wood(u, v) {
    // The whole number 9 lets the rings meet at the tile's edge, while the noise bends them.
    const rings = Math.sin(2 * Math.PI * (9 * u + 2.2 * noise(u, v, 5, 2))) * 0.5 + 0.5;
    return 0.22 * rings + 0.3 * noise(u, v, 14, 2) + 0.28 * noise(u, v, 70, 4) + 0.2 * noise(u, v, 220, 24);
  },
  leather: (u, v) =>
    0.45 * Math.abs(2 * noise(u, v, 56) - 1) ** 0.5 + 0.3 * noise(u, v, 120) + 0.25 * noise(u, v, 6),
  // Dark only where both noises are high: 0.9 * 0.9 = 0.81 shows, 0.8 * 0.8 = 0.64 does not.
  speckles: (u, v) =>
    (0.88 + 0.12 * noise(u, v, 9)) * (1 - smoothstep(0.66, 0.86, noise(u, v, 110) * noise(u, v, 83))),
} satisfies Record<string, Pattern>;

export type PatternName = keyof typeof PATTERNS;

function paint(name: string, shade: (u: number, v: number) => readonly number[]): ImageTexture {
  const image = new ImageData(SIZE, SIZE);
  for (let i = 0; i < SIZE * SIZE; i++) {
    const color = shade((i % SIZE) / SIZE, Math.floor(i / SIZE) / SIZE);
    image.data.set([255 * color[0], 255 * color[1], 255 * color[2], 255], 4 * i);
  }
  const canvas = Object.assign(document.createElement("canvas"), { width: SIZE, height: SIZE });
  canvas.getContext("2d")?.putImageData(image, 0, 0);
  const file = new Blob([base64ToBinaryConvert(canvas.toDataURL("image/jpeg", 0.8))], { type: "image/jpeg" });
  return new ImageTexture(file, name);
}

const painted = new Map<string, ImageTexture>();
const paintOnce: typeof paint = (name, shade) => getOrAdd(painted, name, () => paint(name, shade));

/** Greys from `darkest` to white, for a material to tint. */
export function shadeMap(name: PatternName, darkest: number): ImageTexture {
  return paintOnce(name, (u, v) => Array(3).fill(darkest + (1 - darkest) * PATTERNS[name](u, v)));
}

export function normalMap(name: PatternName): ImageTexture {
  const height = PATTERNS[name];
  // The suffix keeps this entry apart from the shade map of the same pattern.
  return paintOnce(`${name} normals`, (u, v) => {
    const here = height(u, v);
    const [dx, dy] = [height((u + 1 / SIZE) % 1, v) - here, height(u, (v + 1 / SIZE) % 1) - here];
    const length = Math.hypot(dx, dy, 0.5);
    // Level ground gives (0.5, 0.5, 1). `dy` keeps its sign because v runs down the image. The
    // constant 0.5 keeps `length` above zero, and a smaller one would make the relief steeper.
    return [-dx, dy, 0.5].map((component) => 0.5 + (0.5 * component) / length);
  });
}
