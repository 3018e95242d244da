/*
 * Runs sort sessions directly in the test's thread, so the result is there when the call returns.
 * Centres go in as a raw buffer, and the indices are read back from the same order buffer that was
 * passed in. The camera's backward axis is +z by default, so a larger z is nearer and comes later
 * in the order.
 */
import { expect, it } from "vitest";
import { Vector3 } from "../../../core/math";
import { MersenneTwister } from "../../../core/math/mersenneTwister";
import { getBucketCount } from "./splatDepthSort";
import { SplatSortSession } from "./splatSortSession";

const camera = (x = 0, direction = new Vector3(0, 0, 1)) => ({
  cameraPosition: { x, y: 0, z: 0 },
  cameraDirection: direction,
});
const alongZ = (...depths: number[]) => Float32Array.from(depths.flatMap((z) => [0, 0, z])).buffer;

function sort(centers: ArrayBuffer, direction?: Vector3): number[] {
  // A centre takes 12 bytes and an index 4, hence a third.
  const order = new ArrayBuffer(centers.byteLength / 3);
  new SplatSortSession().receive({ centers, order, ...camera(0, direction) });
  return [...new Uint32Array(order)];
}

it("chooses the number of buckets by the number of splats", () => {
  // For 3e6 splats, log2(750000) is about 19.5 and rounds to 20. For 1 and 1e8 the exponent is
  // held at 10 and 20.
  expect([1, 4096, 1e6, 3e6, 1e8].map(getBucketCount)).toEqual([1025, 1025, 262145, 1048577, 1048577]);
});

it.each([
  ["from the back to the front", [-10, -20, -30], [2, 1, 0]],
  ["those behind the camera last", [5, -20, -10], [1, 2, 0]],
  ["equal depths in reverse", [7, 7, 7], [2, 1, 0]],
  ["what isn't finite as 0", [Number.NaN, -5, 5, -Infinity], [1, 3, 0, 2]],
])("orders %s", (_, depths, order) => {
  expect(sort(alongZ(...depths))).toEqual(order);
});

it("loses no splat when one bin takes all buckets", () => {
  // The first chunk is a point on the range's near end, which reaches into no bin.
  const order = sort(alongZ(...Array(256).fill(0), 31.5, 32));
  // The second chunk gives bin 31 all 1025 buckets. Depth 32 works out to key 1025, and without
  // the clamp to 1024 its splat would be missing from the order.
  expect([new Set(order).size, ...order.slice(-2)]).toEqual([258, 256, 257]);
});

it("agrees with an exact sort to within a bucket", () => {
  const random = new MersenneTwister(1);
  const centers = Float32Array.from({ length: 3 * 20_000 }, () => 100 * random.randomCoef() ** 3);
  const direction = new Vector3(1, -2, 3).normalize();
  const order = sort(centers.buffer, direction);
  const depths = order.map((splat) => new Vector3().fromArray(centers, 3 * splat).dot(direction));
  const exact = depths.toSorted((a, b) => a - b);
  expect(new Set(order).size).toBe(20_000);
  expect(Math.max(...depths.map((depth, i) => Math.abs(depth - exact[i])))).toBeLessThan(0.15);
});

it("sorts only with an order array, and only after a move or for new centres", () => {
  const session = new SplatSortSession();
  const order = new ArrayBuffer(8);
  // A move is measured from the camera of the last sort. The fifth step uses up the order array,
  // so the new centres wait for the next one.
  const steps = [
    [{ centers: alongZ(1, 2), order }, false],
    [camera(), true],
    [{ order }, false],
    [camera(0.0009), false],
    [camera(0.002), true],
    [{ centers: alongZ(2, 1) }, false],
    [{ order }, true],
  ] as const;
  expect(steps.map(([request]) => session.receive(request) !== null)).toEqual(
    steps.map(([, sorts]) => sorts),
  );
  expect([...new Uint32Array(order)]).toEqual([1, 0]);
});
