/** A decoded high-dynamic-range image: four bytes a pixel, three mantissas and their shared exponent. */
export class HDRData {
  constructor(
    readonly data: Uint8Array,
    readonly width: number,
    readonly height: number,
    readonly gamma = 1,
    readonly exposure = 1,
  ) {}

  clone(): HDRData {
    return new HDRData(this.data.slice(), this.width, this.height, this.gamma, this.exposure);
  }
}
