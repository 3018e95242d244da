export type UVPair = readonly [u: number, v: number];

const TRIANGLE: readonly UVPair[] = [
  [0, 0],
  [1, 0],
  [0, 1],
];
const QUAD: readonly UVPair[] = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
];

/** Points on the circle that touches the sides of the unit square, counter-clockwise from (1, 0.5). */
export function createCircleUVs(count: number): UVPair[] {
  return Array.from({ length: count }, (_, k) => {
    const angle = (2 * Math.PI * k) / count;
    return [0.5 * Math.cos(angle) + 0.5, 0.5 * Math.sin(angle) + 0.5];
  });
}

/** The UVs of a polygon that has none; fewer than three corners give none. */
export function getDefaultFaceUVs(cornerCount: number): readonly UVPair[] {
  if (cornerCount < 3) return [];
  if (cornerCount === 3) return TRIANGLE;
  return cornerCount === 4 ? QUAD : createCircleUVs(cornerCount);
}
