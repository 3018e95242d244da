/*
 * Pins the generator's integer sequence to fixed values, then checks what is built on that
 * sequence: seeding, reals, bounded integers and normal values. `draw` takes integers from a
 * generator and moves it forward, so the order of calls inside a test matters. The scaling test
 * replaces the integer source instead, to reach the ends of each range.
 */
import { expect, it } from "vitest";
import { MersenneTwister } from "./mersenneTwister";

const draw = (generator: MersenneTwister, count: number) =>
  Array.from({ length: count }, () => generator.genrand_int32());

it("gives the reference integers, also after a thousand and more draws", () => {
  const generator = new MersenneTwister(1000);
  expect(draw(generator, 3)).toEqual([2807145907, 882709079, 493951047]);
  // With the 3 draws above this makes 1999, so the next integer is number 2000. It lies in the
  // fourth block of 624, after several runs of `regenerate`.
  draw(generator, 1996);
  expect(generator.genrand_int32()).toBe(4108172516);
  // Seeding a used generator also resets its position, so nothing of the earlier draws remains.
  generator.init_by_array([0x123, 0x234, 0x345, 0x456], 4);
  expect(draw(generator, 3)).toEqual([1067595299, 955945823, 477289528]);
  expect(generator.genrand_res53()).toBe(0.9562863929915079);
});

it("drops the lowest bit for an integer of 31 bits", () => {
  // The first integer for this seed is 2807145907; shifted right by one bit it is 1403572953.
  expect(new MersenneTwister(1000).genrand_int31()).toBe(1403572953);
});

// Storing the seed in a Uint32Array does the conversion: NaN and infinity become 0, fractions are
// cut off, and the rest wraps modulo 2^32. Undefined selects the default seed.
it.each([
  [undefined, 0],
  [Number.NaN, 0],
  [Number.POSITIVE_INFINITY, 0],
  [3.9, 3],
  [-1, 4294967295],
  [1000 + 2 ** 32, 1000],
])("takes the seed %s as %s", (seed, same) => {
  expect(draw(new MersenneTwister(seed), 4)).toEqual(draw(new MersenneTwister(same), 4));
});

it("scales integers to reals", () => {
  // The own property hides the prototype's method, so every derived method called on the object
  // gets the constant integer.
  const fixed = (integer: number) =>
    Object.assign(new MersenneTwister(), { genrand_int32: () => integer }) as MersenneTwister;
  const [lowest, highest] = [fixed(0), fixed(4294967295)];
  expect([lowest.genrand_real1(), highest.genrand_real1()]).toEqual([0, 1]);
  expect([lowest.randomCoef(), highest.randomCoef(3)]).toEqual([-1, 1]);
  expect(highest.random()).toBeLessThan(1);
  // 4294967295 / 2^32 * 7 is just below 7, so it is floored to 6.
  expect(highest.randomUInt(7)).toBe(6);
  expect(lowest.genrand_real3()).toBeGreaterThan(0);
  // A first value of 1 leaves both values of the pair at their own mean.
  expect([highest.randomBoxMullerGaussian(5, 2), highest.randomBoxMullerGaussian(9, 2)]).toEqual([5, 9]);
});

it("makes normal values in pairs, each with its own mean and deviation", () => {
  const generator = new MersenneTwister(7);
  const values = Array.from({ length: 20000 }, () => generator.randomBoxMullerGaussian(0, 1));
  const mean = values.reduce((sum, value) => sum + value) / values.length;
  const variance = values.reduce((sum, value) => sum + value ** 2) / values.length;
  expect(mean).toBeCloseTo(0, 1);
  expect(variance).toBeCloseTo(1, 1);

  const again = new MersenneTwister(7);
  expect(again.randomBoxMullerGaussian(0, 1)).toBe(values[0]);
  // This takes an integer between the two halves of a pair. The spare was stored by the first
  // call, so it must not change.
  again.random();
  expect(again.randomBoxMullerGaussian(10, 2)).toBe(10 + 2 * values[1]);
});
