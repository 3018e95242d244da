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
