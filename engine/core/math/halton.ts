import { Vector2 } from ".";

/** The term of a Halton sequence: evenly spread numbers between 0 and 1, the first one at index 0. */
export function getHalton(index: number, base: number): number {
  let value = 0;
  let factor = 1 / base;
  for (let rest = index + 1; rest > 0; rest = Math.floor(rest / base)) {
    value += factor * (rest % base);
    factor /= base;
  }
  return value;
}

export function getHaltonPoints(count: number, baseX = 2, baseY = 3): Vector2[] {
  return Array.from({ length: count }, (_, i) => new Vector2(getHalton(i, baseX), getHalton(i, baseY)));
}
