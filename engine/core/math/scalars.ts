export function equalsFloat(a: number, b: number, tolerance = 1e-5): boolean {
  return Math.abs(a - b) < tolerance;
}

/** If `min` is above `max`, `min` wins. */
export function clamp(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(value, max));
}

export function clamp01(value: number): number {
  return Math.min(Math.max(value, 0), 1);
}

/** Rounds to a number of decimals, halves upwards. */
export function roundToDecimals(value: number, decimals = 0): number {
  const factor = 10 ** decimals;
  return Math.round(value * factor) / factor;
}
