/** The permutation of the reference implementation. It is fixed, so noise is the same on every run. */
export const PERMUTATION: readonly number[] = [
  151, 160, 137, 91, 90, 15, 131, 13, 201, 95, 96, 53, 194, 233, 7, 225, 140, 36, 103, 30, 69, 142, 8, 99, 37,
  240, 21, 10, 23, 190, 6, 148, 247, 120, 234, 75, 0, 26, 197, 62, 94, 252, 219, 203, 117, 35, 11, 32, 57,
  177, 33, 88, 237, 149, 56, 87, 174, 20, 125, 136, 171, 168, 68, 175, 74, 165, 71, 134, 139, 48, 27, 166, 77,
  146, 158, 231, 83, 111, 229, 122, 60, 211, 133, 230, 220, 105, 92, 41, 55, 46, 245, 40, 244, 102, 143, 54,
  65, 25, 63, 161, 1, 216, 80, 73, 209, 76, 132, 187, 208, 89, 18, 169, 200, 196, 135, 130, 116, 188, 159, 86,
  164, 100, 109, 198, 173, 186, 3, 64, 52, 217, 226, 250, 124, 123, 5, 202, 38, 147, 118, 126, 255, 82, 85,
  212, 207, 206, 59, 227, 47, 16, 58, 17, 182, 189, 28, 42, 223, 183, 170, 213, 119, 248, 152, 2, 44, 154,
  163, 70, 221, 153, 101, 155, 167, 43, 172, 9, 129, 22, 39, 253, 19, 98, 108, 110, 79, 113, 224, 232, 178,
  185, 112, 104, 218, 246, 97, 228, 251, 34, 242, 193, 238, 210, 144, 12, 191, 179, 162, 241, 81, 51, 145,
  235, 249, 14, 239, 107, 49, 192, 214, 31, 181, 199, 106, 157, 184, 84, 204, 176, 115, 121, 50, 45, 127, 4,
  150, 254, 138, 236, 205, 93, 222, 114, 67, 29, 24, 72, 243, 141, 128, 195, 78, 66, 215, 61, 156, 180,
];

// Twice as long as needed, so that the sum of two bytes can be looked up.
const perm = Uint8Array.from({ length: 512 }, (_, i) => PERMUTATION[i & 255]);
const permMod12 = perm.map((value) => value % 12);

/** Three components for each of the 12 edge directions of a cube. */
const grad3 = new Float32Array(
  [
    [1, 1, 0],
    [-1, 1, 0],
    [1, -1, 0],
    [-1, -1, 0],
    [1, 0, 1],
    [-1, 0, 1],
    [1, 0, -1],
    [-1, 0, -1],
    [0, 1, 1],
    [0, -1, 1],
    [0, 1, -1],
    [0, -1, -1],
  ].flat(),
);

/** Four components for each of 32 directions: a 0 in one place and every choice of signs in the others. */
const grad4 = new Float32Array(
  [0, 1, 2, 3].flatMap((zero) =>
    Array.from({ length: 8 }, (_, signs) => {
      const gradient: number[] = [4, 2, 1].map((bit) => (signs & bit ? -1 : 1));
      gradient.splice(zero, 0, 0);
      return gradient;
    }).flat(),
  ),
);

// Factors that skew space to a grid of cubes and back, by dimension.
const F2 = (Math.sqrt(3) - 1) / 2;
const G2 = (3 - Math.sqrt(3)) / 6;
const F3 = 1 / 3;
const G3 = 1 / 6;
const F4 = (Math.sqrt(5) - 1) / 4;
const G4 = (5 - Math.sqrt(5)) / 20;

/** How much a corner adds: nothing beyond its radius. */
function falloff(radius: number, squaredDistance: number): number {
  const q = Math.max(radius - squaredDistance, 0);
  return q * q * (q * q);
}

/**
 * Smooth noise over space, about -1 to 1.
 *
 * A point lies in a simplex whose corners lead from the cell's origin to its far corner, one step along each
 * axis, the axis with the largest offset first. So corner c has stepped along the axes of the c highest ranks.
 */
export class SimplexNoise {
  noise2D(x: number, y: number): number {
    const s = (x + y) * F2;
    const i = Math.floor(x + s);
    const j = Math.floor(y + s);
    const t = (i + j) * G2;
    const x0 = x - (i - t);
    const y0 = y - (j - t);
    const rankX = x0 > y0 ? 1 : 0;
    let sum = 0;
    for (let corner = 0; corner <= 2; corner++) {
      const stepX = rankX >= 2 - corner ? 1 : 0;
      const stepY = 1 - rankX >= 2 - corner ? 1 : 0;
      const dx = x0 - stepX + corner * G2;
      const dy = y0 - stepY + corner * G2;
      const gradient = 3 * permMod12[(i & 255) + stepX + perm[(j & 255) + stepY]];
      sum += falloff(0.5, dx * dx + dy * dy) * (grad3[gradient] * dx + grad3[gradient + 1] * dy);
    }
    return 70 * sum;
  }

  noise3D(x: number, y: number, z: number): number {
    const s = (x + y + z) * F3;
    const i = Math.floor(x + s);
    const j = Math.floor(y + s);
    const k = Math.floor(z + s);
    const t = (i + j + k) * G3;
    const x0 = x - (i - t);
    const y0 = y - (j - t);
    const z0 = z - (k - t);
    // Of equal offsets the earlier axis ranks higher.
    const rankX = (x0 >= y0 ? 1 : 0) + (x0 >= z0 ? 1 : 0);
    const rankY = (y0 > x0 ? 1 : 0) + (y0 >= z0 ? 1 : 0);
    const rankZ = 3 - rankX - rankY;
    let sum = 0;
    for (let corner = 0; corner <= 3; corner++) {
      const stepX = rankX >= 3 - corner ? 1 : 0;
      const stepY = rankY >= 3 - corner ? 1 : 0;
      const stepZ = rankZ >= 3 - corner ? 1 : 0;
      const dx = x0 - stepX + corner * G3;
      const dy = y0 - stepY + corner * G3;
      const dz = z0 - stepZ + corner * G3;
      const gradient = 3 * permMod12[(i & 255) + stepX + perm[(j & 255) + stepY + perm[(k & 255) + stepZ]]];
      sum +=
        falloff(0.6, dx * dx + dy * dy + dz * dz) *
        (grad3[gradient] * dx + grad3[gradient + 1] * dy + grad3[gradient + 2] * dz);
    }
    return 32 * sum;
  }

  /** Spans a narrower range than the other two. */
  noise4D(x: number, y: number, z: number, w: number): number {
    const s = (x + y + z + w) * F4;
    const i = Math.floor(x + s);
    const j = Math.floor(y + s);
    const k = Math.floor(z + s);
    const l = Math.floor(w + s);
    const t = (i + j + k + l) * G4;
    const x0 = x - (i - t);
    const y0 = y - (j - t);
    const z0 = z - (k - t);
    const w0 = w - (l - t);
    // Of equal offsets the later axis ranks higher.
    const rankX = (x0 > y0 ? 1 : 0) + (x0 > z0 ? 1 : 0) + (x0 > w0 ? 1 : 0);
    const rankY = (y0 >= x0 ? 1 : 0) + (y0 > z0 ? 1 : 0) + (y0 > w0 ? 1 : 0);
    const rankZ = (z0 >= x0 ? 1 : 0) + (z0 >= y0 ? 1 : 0) + (z0 > w0 ? 1 : 0);
    const rankW = 6 - rankX - rankY - rankZ;
    let sum = 0;
    for (let corner = 0; corner <= 4; corner++) {
      const stepX = rankX >= 4 - corner ? 1 : 0;
      const stepY = rankY >= 4 - corner ? 1 : 0;
      const stepZ = rankZ >= 4 - corner ? 1 : 0;
      const stepW = rankW >= 4 - corner ? 1 : 0;
      const dx = x0 - stepX + corner * G4;
      const dy = y0 - stepY + corner * G4;
      const dz = z0 - stepZ + corner * G4;
      const dw = w0 - stepW + corner * G4;
      const hash = perm[(j & 255) + stepY + perm[(k & 255) + stepZ + perm[(l & 255) + stepW]]];
      const gradient = 4 * (perm[(i & 255) + stepX + hash] % 32);
      sum +=
        falloff(0.5, dx * dx + dy * dy + dz * dz + dw * dw) *
        (grad4[gradient] * dx +
          grad4[gradient + 1] * dy +
          grad4[gradient + 2] * dz +
          grad4[gradient + 3] * dw);
    }
    return 27 * sum;
  }
}
