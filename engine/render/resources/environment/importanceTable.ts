import { Vector3 } from "../../../core/math";
import type { HDRData } from "../../../core/math/hdrData";
import { RGBEToLinear } from "../../../textures/hdr/rgbe";

/** Draws positions from 0 to 1 with a density that follows a step function. */
export class ImportanceTable1D {
  /** The mean of the values. */
  readonly functionIntegral: number;
  private pCdf: Float64Array | null = null;

  constructor(readonly functionValues: Float32Array) {
    let sum = 0;
    for (let i = 0; i < functionValues.length; i++) sum += functionValues[i];
    this.functionIntegral = sum / functionValues.length;
  }

  /** Built on demand: few rows of an image are ever sampled. Uniform where all values are 0. */
  get cdf(): Float64Array {
    if (this.pCdf !== null) return this.pCdf;
    const { functionValues: values, functionIntegral: integral } = this;
    const cdf = new Float64Array(values.length + 1);
    for (let i = 0; i < values.length; i++) {
      cdf[i + 1] = cdf[i] + (integral > 0 ? values[i] / integral : 1) / values.length;
    }
    this.pCdf = cdf;
    return cdf;
  }

  sampleContinuous(u: number): { remapped: number; pdf: number; offset: number } {
    const { cdf, functionValues: values, functionIntegral: integral } = this;
    const offset = this.findInterval(u);
    const within = (u - cdf[offset]) / (cdf[offset + 1] - cdf[offset] || 1);
    return {
      remapped: (offset + within) / values.length,
      pdf: integral > 0 ? values[offset] / integral : 0,
      offset,
    };
  }

  /** The last step that starts at or before u. */
  findInterval(u: number): number {
    const { cdf } = this;
    let [low, high] = [0, cdf.length - 2];
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (cdf[middle] <= u) low = middle;
      else high = middle - 1;
    }
    return low;
  }
}

/** The same over an image: first a row, then a position in it. */
export class ImportanceTable2D {
  private readonly conditionals: ImportanceTable1D[];
  private readonly marginal: ImportanceTable1D;

  constructor(
    private readonly values: Float32Array,
    private readonly width: number,
    height: number,
  ) {
    this.conditionals = Array.from(
      { length: height },
      (_, y) => new ImportanceTable1D(values.subarray(y * width, (y + 1) * width)),
    );
    this.marginal = new ImportanceTable1D(
      Float32Array.from(this.conditionals, (row) => row.functionIntegral),
    );
  }

  /** With the index of the texel there. */
  sampleContinuous(u: number, v: number): { x: number; y: number; pdf: number; texel: number } {
    const row = this.marginal.sampleContinuous(v);
    const column = this.conditionals[row.offset].sampleContinuous(u);
    const texel = row.offset * this.width + column.offset;
    return { x: column.remapped, y: row.remapped, pdf: row.pdf * column.pdf, texel };
  }

  /** The density of every texel; 0 everywhere for a black image. */
  getDensities(): Float32Array {
    const { values } = this;
    const mean = this.marginal.functionIntegral || 1;
    const densities = new Float32Array(values.length);
    for (let i = 0; i < values.length; i++) densities[i] = values[i] / mean;
    return densities;
  }
}

/** Follows the luminance of an equirectangular image, smoothed over 3 x 3 texels and weighted by their solid angle. */
export function createEnvironmentImportance({ data, width, height }: HDRData): ImportanceTable2D {
  const color = new Vector3();
  const row = new Float32Array(width);
  const rowSums = new Float32Array(width * height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      RGBEToLinear(data, 4 * (y * width + x), color);
      row[x] = 0.299 * color.x + 0.587 * color.y + 0.114 * color.z;
    }
    for (let x = 0; x < width; x++) {
      rowSums[y * width + x] = row[(x || width) - 1] + row[x] + row[x + 1 < width ? x + 1 : 0];
    }
  }
  const values = new Float32Array(width * height);
  for (let y = 0; y < height; y++) {
    const [above, own, below] = [y + height - 1, y, y + 1].map((index) => (index % height) * width);
    const weight = Math.sin((Math.PI * (y + 0.5)) / height) / 9;
    for (let x = 0; x < width; x++) {
      values[own + x] = (rowSums[above + x] + rowSums[own + x] + rowSums[below + x]) * weight;
    }
  }
  return new ImportanceTable2D(values, width, height);
}
