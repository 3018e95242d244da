import { runInWorker } from "../../core/limits/workerJob";
import type { DecodedEXR } from "./decodeEXR";

/** A decoded OpenEXR image of three or four floats a pixel. Decoders deliver the bottom row first. */
export class EXRData {
  constructor(
    readonly data: Float32Array,
    readonly width: number,
    readonly height: number,
    readonly channels: 3 | 4,
  ) {}
}

/** The decoder never returns from some damaged files. */
export async function readEXR(file: ArrayBuffer): Promise<EXRData> {
  const { data, width, height } = await runInWorker<ArrayBuffer, DecodedEXR>({
    subject: "The EXR image",
    fileSize: file.byteLength,
    request: file,
    startWorker: () => new Worker(new URL("./exrWorker.ts", import.meta.url), { type: "module" }),
    runHere: async () => (await import("./decodeEXR")).decodeEXR(file),
  });
  return new EXRData(data, width, height, 4);
}

/** The image with its rows reversed, in four channels. */
export function flipImageEXR({ data, width, height, channels }: EXRData): EXRData {
  const flipped = new Float32Array(width * height * 4);
  for (let y = 0; y < height; y++) {
    const row = data.subarray(y * width * channels, (y + 1) * width * channels);
    const start = 4 * width * (height - 1 - y);
    if (channels === 4) {
      flipped.set(row, start);
      continue;
    }
    for (let x = 0; x < width; x++) {
      flipped.set(row.subarray(3 * x, 3 * x + 3), start + 4 * x);
      flipped[start + 4 * x + 3] = 1;
    }
  }
  return new EXRData(flipped, width, height, 4);
}
