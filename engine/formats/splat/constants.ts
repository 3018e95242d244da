/** The spherical-harmonic basis function of band 0, 1 / (2 sqrt(pi)). */
export const SH_C0 = 0.28209479177387814;

/** The vertex properties of a splat PLY file, in the order in which they are written. */
// biome-ignore format: one attribute a line
export const REQUIRED_PROPERTIES = [
  "x", "y", "z",
  "scale_0", "scale_1", "scale_2",
  "rot_0", "rot_1", "rot_2", "rot_3",
  "f_dc_0", "f_dc_1", "f_dc_2", "opacity",
] as const;

/** By the number of bands beyond the base colour. */
const COEFFICIENT_COUNTS = [0, 9, 24, 45];

/** The properties that hold the coefficients of the higher bands. */
export function getCoefficientProperties(shBands: number): string[] {
  return Array.from({ length: COEFFICIENT_COUNTS[shBands] ?? 0 }, (_, k) => `f_rest_${k}`);
}

/** How the coordinates of a splat file, in which -y is up, become those of a scene. */
export const FILE_TO_SCENE = { scale: 100, angleAboutX: -Math.PI / 2 } as const;

/** Of a ".splat" file: position and linear scale as floats, then colour and rotation as bytes. */
export const SPLAT_RECORD_SIZE = 32;
