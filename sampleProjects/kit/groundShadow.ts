/*
 * Bakes the shadow of a set of objects into a light map for the ground at z = 0. `collectCorners`
 * flattens the objects into a list in which each three corners form a triangle. `bakeGroundShadow`
 * then projects that list onto the ground once for each light direction, adds up how often each
 * pixel is covered, and blurs and fades the sum before encoding it. The work grows with the number
 * of triangles times the number of directions.
 */
import { Matrix4, Vector3 } from "../../engine/core/math";
import type { GeometryBake } from "../../engine/core/model/geometryBake";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import { HDRImageTexture } from "../../engine/textures/hdr/hdrImageTexture";
import { encodeRGBEImage } from "../../engine/textures/hdr/rgbe";
import { smoothstep, times } from "./curves";

const RESOLUTION = 256;
const SKY_SAMPLES = 200;
/**
 * All 330 samples weigh the same, so the key light gives 130 / 330 of the light, about 39%, and
 * the sky the rest.
 */
const KEY_SAMPLES = 130;
/** The radius of the key light at a distance of 1. */
const KEY_SIZE = 0.3;
/**
 * In radians, about 137.5 degrees. Turning by it each time keeps the points from lining up in
 * spokes.
 */
const GOLDEN_ANGLE = 2.39996;

/** The corners of all triangles, in the world. */
export function collectCorners(objects: readonly Plugin[]): Vector3[] {
  const visit = ({ vGeometry, matrix, children }: GeometryBake, parent: Matrix4): Vector3[] => {
    const world = parent.clone().multiply(matrix);
    // A node without geometry adds no corners, but its children are still visited with its matrix.
    const vertices = vGeometry?.vertices ?? [];
    const own = times(vertices.length / 3, (i) =>
      new Vector3().fromArray(vertices, 3 * i).applyMatrix4(world),
    );
    return own.concat(...children.map((child) => visit(child, world)));
  };
  return objects
    .flatMap((object) => object.getBakedBufferGeometries({}))
    .flatMap((bake) => visit(bake, new Matrix4()));
}

/** Evenly spread points of the unit disc. */
const sunflower = (count: number) =>
  times(count, (i) =>
    new Vector3(Math.cos(GOLDEN_ANGLE * i), Math.sin(GOLDEN_ANGLE * i), 0).multiplyScalar(
      Math.sqrt((i + 0.5) / count),
    ),
  );

/** For each pixel of the ground, the share of the light that the triangles block. */
function castShadows(corners: readonly Vector3[], size: number, toKey: Vector3): Float32Array {
  // Sky points are lifted from the disc onto the unit hemisphere. The outermost has a squared
  // radius of 199.5 / 200 and so a z of about 0.05, never 0, which matters because z is a divisor
  // below. `toKey` must point upwards for the same reason.
  const directions = [
    ...sunflower(SKY_SAMPLES).map((point) => point.setZ(Math.sqrt(1 - point.lengthSq()))),
    ...sunflower(KEY_SAMPLES).map((point) => point.multiplyScalar(KEY_SIZE).add(toKey)),
  ];
  const shade = new Float32Array(RESOLUTION ** 2);
  const [xs, ys] = [new Float32Array(corners.length), new Float32Array(corners.length)];
  for (const light of directions) {
    corners.forEach(({ x, y, z }, i) => {
      // Slides each corner along the light to the ground, then scales to pixels. With a size of
      // 100, a corner at x = 10 and z = 20 under light (0.6, 0, 0.8) lands at 10 - 15 = -5, which
      // is pixel 115.2. Rows run the other way, from +y to -y.
      xs[i] = (0.5 + (x - (z * light.x) / light.z) / size) * RESOLUTION;
      ys[i] = (0.5 - (y - (z * light.y) / light.z) / size) * RESOLUTION;
    });
    rasterize(xs, ys).forEach((isCovered, i) => {
      // Coverage is 0 or 1 for a direction, however many triangles overlap, so the sum stays
      // between 0 and about 1.
      shade[i] += isCovered / directions.length;
    });
  }
  return shade;
}

/** The light map of a square of ground under an even sky and a large key light. */
export function bakeGroundShadow(corners: readonly Vector3[], size: number, toKey: Vector3): HDRImageTexture {
  const shade = castShadows(corners, size, toKey);
  // Blurred, and faded out towards the square's edge.
  const data = new Float32Array(4 * shade.length);
  for (let i = 0; i < shade.length; i++) {
    const fromMiddle = Math.hypot((i % RESOLUTION) / RESOLUTION - 0.5, i / RESOLUTION ** 2 - 0.5);
    // Rows beyond the image count as 0, and in the outermost columns a neighbour comes from the
    // adjoining row. Neither shows, because the fade below is already 0 there.
    const around = [-RESOLUTION, 0, RESOLUTION].flatMap((row) =>
      [-1, 0, 1].map((k) => shade[i + row + k] ?? 0),
    );
    // The centre is in the sum once and added three times more, so the weights are 8 + 4 = 12.
    const blurred = (around.reduce((sum, value) => sum + value) + 3 * shade[i]) / 12;
    // The limits are given in reverse, so the fade is 1 up to 0.2 from the middle and 0 from 0.49
    // on. A fully blocked pixel near the middle gets 1 - 0.96 = 0.04.
    data.fill(1 - 0.96 * blurred * smoothstep(0.49, 0.2, fromMiddle), 4 * i, 4 * i + 4);
  }
  return new HDRImageTexture(
    encodeRGBEImage({ data, width: RESOLUTION, height: RESOLUTION }),
    "Ground shadow",
  );
}

/** Marks the pixels that the triangles cover. */
function rasterize(xs: Float32Array, ys: Float32Array): Uint8Array {
  const covered = new Uint8Array(RESOLUTION ** 2);
  const side = (a: number, b: number, x: number, y: number) =>
    (xs[b] - xs[a]) * (y - ys[a]) > (ys[b] - ys[a]) * (x - xs[a]);
  // The ranges are cut to the image, so a triangle wholly outside it gives an empty loop.
  const first = (values: Float32Array, i: number) =>
    Math.max(Math.ceil(Math.min(values[i], values[i + 1], values[i + 2])), 0);
  const last = (values: Float32Array, i: number) =>
    Math.min(Math.max(values[i], values[i + 1], values[i + 2]), RESOLUTION - 1);
  for (let i = 0; i < xs.length; i += 3) {
    const [left, right, bottom] = [first(xs, i), last(xs, i), last(ys, i)];
    for (let y = first(ys, i); y <= bottom; y++) {
      for (let x = left; x <= right; x++) {
        const turn = side(i, i + 1, x, y);
        // A pixel is inside when it lies on the same side of all three edges. Comparing the
        // answers with each other makes triangles of either winding count.
        if (turn === side(i + 1, i + 2, x, y) && turn === side(i + 2, i, x, y))
          covered[y * RESOLUTION + x] = 1;
      }
    }
  }
  return covered;
}
