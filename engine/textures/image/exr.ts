import { FloatType } from "../../core/math";

/** A decoded OpenEXR image of three or four floats a pixel. Decoders deliver the bottom row first. */
export class EXRData {
  constructor(
    readonly data: Float32Array,
    readonly width: number,
    readonly height: number,
    readonly channels: 3 | 4,
  ) {}
}

/** The largest half float. Renderers that write half floats make brighter things, such as the sun, infinite. */
const BRIGHTEST = 65504;

export async function readEXR(file: ArrayBuffer): Promise<EXRData> {
  const { EXRLoader } = await import("three/examples/jsm/loaders/EXRLoader.js");
  const { data, width, height } = new EXRLoader().setDataType(FloatType).parse(file) as EXRData;
  // One infinite pixel would turn the whole image black when colours are measured against the brightest.
  for (let i = 0; i < data.length; i++) {
    if (!Number.isFinite(data[i])) data[i] = data[i] > 0 ? BRIGHTEST : 0;
  }
  return new EXRData(data, width, height, 4);
}

/** The image with its rows reversed, in four channels. */
export function flipImageEXR({ data, width, height, channels }: EXRData): EXRData {
  const flipped = new Float32Array(width * height * 4);
  let from = 0;
  for (let y = height - 1; y >= 0; y--) {
    const end = 4 * width * (y + 1);
    for (let to = end - 4 * width; to < end; to += 4, from += channels) {
      flipped[to] = data[from];
      flipped[to + 1] = data[from + 1];
      flipped[to + 2] = data[from + 2];
      flipped[to + 3] = channels === 4 ? data[from + 3] : 1;
    }
  }
  return new EXRData(flipped, width, height, 4);
}
