import { type Box3, Matrix4, Quaternion, Vector3 } from "../../core/math";
import type { DrawnSplats } from "../../scene/renderTasks";

/** A cloud of gaussian splats. Objects, render tasks and exporters share it, so its arrays are never changed. */
export interface SplatData extends DrawnSplats {
  /** The number of spherical-harmonic bands beyond the base colour, 0 to 3. */
  readonly shBands: number;
  /** The coefficients of those bands, splat after splat. */
  readonly shCoefficients?: Float32Array;
}

/** Stands in for an extent of 0, which has no logarithm. */
export const MIN_SPLAT_SCALE = 1e-8;

/** Returns a cloud of zeros, without harmonics. */
export function allocateSplats(numSplats: number): SplatData {
  return {
    numSplats,
    positions: new Float32Array(3 * numSplats),
    scales: new Float32Array(3 * numSplats),
    rotations: new Float32Array(4 * numSplats),
    colors: new Uint8Array(4 * numSplats),
    shBands: 0,
  };
}

/** Sets the box to the bounds of the centres. Damaged centres are left out. */
export function measureSplats({ positions }: SplatData, box: Box3): void {
  let [minX, minY, minZ] = [Infinity, Infinity, Infinity];
  let [maxX, maxY, maxZ] = [-Infinity, -Infinity, -Infinity];
  for (let i = 0; i < positions.length; i += 3) {
    const x = positions[i];
    const y = positions[i + 1];
    const z = positions[i + 2];
    if (!Number.isFinite(x + y + z)) continue;
    if (x < minX) minX = x;
    if (x > maxX) maxX = x;
    if (y < minY) minY = y;
    if (y > maxY) maxY = y;
    if (z < minZ) minZ = z;
    if (z > maxZ) maxZ = z;
  }
  box.min.set(minX, minY, minZ);
  box.max.set(maxX, maxY, maxZ);
}

/** Returns the cloud moved by a matrix. Colours and harmonics are shared with the source. */
export function transformSplats(source: SplatData, matrix: Matrix4): SplatData {
  const positions = new Float32Array(source.positions.length);
  const scales = new Float32Array(source.scales.length);
  const rotations = new Float32Array(source.rotations.length);
  const [point, rotation, frame] = [new Vector3(), new Quaternion(), new Matrix4()];
  const axes = frame.elements;
  // A splat is its own mirror image, so turning one axis around makes a mirrored frame a rotation again.
  const handedness = matrix.determinant() < 0 ? -1 : 1;

  for (let i = 0; i < source.numSplats; i++) {
    point
      .fromArray(source.positions, 3 * i)
      .applyMatrix4(matrix)
      .toArray(positions, 3 * i);
    const q = 4 * i;
    rotation.set(
      source.rotations[q + 1],
      source.rotations[q + 2],
      source.rotations[q + 3],
      source.rotations[q],
    );
    frame.makeRotationFromQuaternion(rotation.normalize()).premultiply(matrix);
    for (let axis = 0; axis < 3; axis++) {
      const stretch = Math.max(point.fromArray(axes, 4 * axis).length(), MIN_SPLAT_SCALE);
      point.divideScalar(axis === 0 ? handedness * stretch : stretch).toArray(axes, 4 * axis);
      scales[3 * i + axis] = source.scales[3 * i + axis] + Math.log(stretch);
    }
    rotation.setFromRotationMatrix(frame).normalize();
    rotations[q] = rotation.w;
    rotations[q + 1] = rotation.x;
    rotations[q + 2] = rotation.y;
    rotations[q + 3] = rotation.z;
  }
  return { ...source, positions, scales, rotations };
}

/** Returns the cloud without the splats of the given indices. */
export function removeSplats(source: SplatData, indices: ReadonlySet<number>): SplatData {
  const kept = Uint32Array.from({ length: source.numSplats }, (_, i) => i).filter((i) => !indices.has(i));
  const gather = <Values extends Float32Array | Uint8Array>(
    values: Values,
    Values: new (length: number) => Values,
  ) => {
    const width = Math.floor(values.length / source.numSplats) || 0;
    const result = new Values(width * kept.length);
    for (let i = 0; i < kept.length; i++)
      for (let k = 0; k < width; k++) result[width * i + k] = values[width * kept[i] + k];
    return result;
  };
  const { shBands, shCoefficients } = source;
  const hasCoefficients = shCoefficients && (shCoefficients.length > 0 || kept.length === 0);
  return {
    numSplats: kept.length,
    positions: gather(source.positions, Float32Array),
    scales: gather(source.scales, Float32Array),
    rotations: gather(source.rotations, Float32Array),
    colors: gather(source.colors, Uint8Array),
    shBands,
    ...(hasCoefficients && { shCoefficients: gather(shCoefficients, Float32Array) }),
  };
}
