import { Vector3 } from "../../../core/math";
import { getHaltonPoints } from "../../../core/math/halton";
import type { HDRData } from "../../../core/math/hdrData";
import { linearToRGBE, RGBEToLinear } from "../../../textures/hdr/rgbe";
import { createEnvironmentImportance } from "./importanceTable";

export const HDR_FILTER_SAMPLES = 128;
/** Keeps sums of samples within half floats. */
const HDR_MAX_VALUE = 10000;
const MAX_INTENSITY_CAP = 32;
const MIN_DENSITY = 1e-8;

/** A direction that was drawn by the densities, with z up. */
interface EnvironmentSample {
  readonly direction: Vector3;
  readonly density: number;
  readonly light: Vector3;
}

/** Where the light of an environment comes from. */
export interface EnvironmentSamples {
  readonly maxIntensity: number;
  /** Of every texel. */
  readonly densities: Float32Array;
  readonly samples: readonly EnvironmentSample[];
  /** As many half vectors of a GGX lobe of roughness 1 around z, which smoother ones squeeze. */
  readonly halfVectors: readonly Vector3[];
  readonly highestPDFdirection: Vector3;
}

/** Clamps the image in place first. */
export function sampleEnvironment(image: HDRData): EnvironmentSamples {
  const maxIntensity = Math.min(clampImage(image), MAX_INTENSITY_CAP);
  const table = createEnvironmentImportance(image);
  const halton = getHaltonPoints(HDR_FILTER_SAMPLES);
  const samples = halton.map((point) => {
    const { x, y, pdf, texel } = table.sampleContinuous(point.x, point.y);
    const azimuth = (1 - x) * 2 * Math.PI;
    const elevation = (0.5 - y) * Math.PI;
    const across = Math.cos(elevation);
    return {
      direction: new Vector3(across * Math.cos(azimuth), across * Math.sin(azimuth), Math.sin(elevation)),
      density: Math.max(pdf / (2 * Math.PI ** 2 * Math.abs(across)), MIN_DENSITY),
      light: RGBEToLinear(image.data, 4 * texel, new Vector3()),
    };
  });
  return {
    maxIntensity,
    densities: table.getDensities(),
    samples,
    halfVectors: halton.map(({ x, y }) => {
      const [across, azimuth] = [Math.sqrt(x), 2 * Math.PI * y];
      return new Vector3(across * Math.cos(azimuth), across * Math.sin(azimuth), Math.sqrt(1 - x));
    }),
    highestPDFdirection: samples.reduce((best, sample) => (sample.density > best.density ? sample : best))
      .direction,
  };
}

/** Returns the largest component that is left. */
function clampImage({ data }: HDRData): number {
  const color = new Vector3();
  let max = 0;
  for (let i = 0; i < data.length; i += 4) {
    const { x, y, z } = RGBEToLinear(data, i, color);
    const brightest = Math.max(x, y, z);
    max = Math.max(max, brightest);
    if (brightest <= HDR_MAX_VALUE) continue;
    color.clampScalar(0, HDR_MAX_VALUE);
    linearToRGBE(color.x, color.y, color.z, data, i);
  }
  return Math.min(max, HDR_MAX_VALUE);
}
