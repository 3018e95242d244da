export interface FbxCurve {
  /** In seconds, ascending. */
  readonly times: ArrayLike<number>;
  readonly values: ArrayLike<number>;
}

/** Quaternions take the short way, so no step of an angle may be longer. */
const HALF_TURN = 180;
const MAX_INSERTED_KEYS = 100_000;

/** Inserts keys into a curve of degrees, half a turn apart. */
export function interpolateRotations({ times, values }: FbxCurve): FbxCurve {
  const dense = { times: [] as number[], values: [] as number[] };
  for (let i = 0; i < times.length; i++) {
    const steps = i === 0 ? 0 : Math.abs(values[i] - values[i - 1]) / HALF_TURN;
    if (dense.times.length - i + steps > MAX_INSERTED_KEYS)
      throw new Error("A rotation curve turns implausibly often");
    for (let step = 1; step < steps; step++) {
      dense.times.push(times[i - 1] + ((times[i] - times[i - 1]) * step) / steps);
      dense.values.push(values[i - 1] + Math.sign(values[i] - values[i - 1]) * HALF_TURN * step);
    }
    dense.times.push(times[i]);
    dense.values.push(values[i]);
  }
  return dense;
}

/**
 * Samples curves at the times of all their keys, one value per curve and time. Before its first key a curve has its
 * start value, as has a missing one throughout.
 */
export function joinCurves(
  curves: readonly (FbxCurve | undefined)[],
  startValues: readonly number[],
): { times: Float64Array; values: Float64Array } {
  const times = Float64Array.from(new Set(curves.flatMap((curve) => Array.from(curve?.times ?? [])))).sort();
  const values = new Float64Array(times.length * curves.length);
  for (const [component, curve = { times: [], values: [] }] of curves.entries()) {
    let next = 0;
    for (let i = 0; i < times.length; i++) {
      while (next < curve.times.length && curve.times[next] <= times[i]) next++;
      let value = next === 0 ? startValues[component] : curve.values[next - 1];
      if (next > 0 && next < curve.times.length) {
        const fraction = (times[i] - curve.times[next - 1]) / (curve.times[next] - curve.times[next - 1]);
        value += (curve.values[next] - value) * fraction;
      }
      values[i * curves.length + component] = value;
    }
  }
  return { times, values };
}
