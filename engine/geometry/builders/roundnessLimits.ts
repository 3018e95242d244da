// A rounded shape never uses a greater radius for its edges than its size allows.

export function clampBoxRoundness(roundness: number, width: number, height: number, depth: number): number {
  return Math.min(roundness, 0.5 * Math.min(width, height, depth));
}

export function clampPlaneRoundness(
  roundness: number,
  width: number,
  depth: number,
  scaleX = 1,
  scaleY = 1,
): number {
  return Math.min(roundness, 0.5 * Math.min(width * scaleX, depth * scaleY));
}

export function clampCylinderRoundness(
  roundness: number,
  radiusTop: number,
  radiusBottom: number,
  height: number,
): number {
  return Math.min(roundness, 0.5 * height, radiusTop, radiusBottom);
}

export function clampTubeRoundness(
  roundness: number,
  innerRadius: number,
  outerRadius: number,
  height: number,
): number {
  return Math.min(roundness, 0.5 * Math.min(height, Math.abs(outerRadius - innerRadius)));
}

export interface ConeRoundnessLimits {
  /** Between the base and the side, in radians. */
  readonly angle: number;
  readonly halfAngle: number;
  /** Rounds the whole base and leaves no straight part of the side. */
  readonly roundnessMax: number;
  readonly roundnessClamped: number;
}

export function getConeRoundnessLimits(
  roundness: number,
  radius: number,
  height: number,
): ConeRoundnessLimits {
  const angle = Math.atan(height / radius);
  const halfAngle = angle / 2;
  const roundnessMax = radius * Math.tan(halfAngle);
  return { angle, halfAngle, roundnessMax, roundnessClamped: Math.min(roundness, roundnessMax) };
}
