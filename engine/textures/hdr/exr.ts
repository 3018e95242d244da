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

/** Many times what the slowest device needs. */
const TIME_LIMIT_MS = 30_000;
const TIME_LIMIT_MS_PER_BYTE = 0.01;

/** The decoder never returns from some damaged files, so it runs in a worker where there is one. */
export async function readEXR(file: ArrayBuffer): Promise<EXRData> {
  const decoded = typeof Worker === "undefined" ? null : await decodeInWorker(file);
  const { data, width, height } = decoded ?? (await import("./decodeEXR")).decodeEXR(file);
  return new EXRData(data, width, height, 4);
}

/** Resolves with null when the page may not start the worker, as on another origin than the engine's. */
async function decodeInWorker(file: ArrayBuffer): Promise<DecodedEXR | null> {
  let worker: Worker;
  try {
    worker = new Worker(new URL("./exrWorker.ts", import.meta.url), { type: "module" });
  } catch {
    return null;
  }
  let timer: ReturnType<typeof setTimeout> | undefined;
  return new Promise<DecodedEXR | null>((resolve, reject) => {
    const fail = (cause?: unknown) =>
      reject(new Error("The EXR image is damaged or not supported.", { cause }));
    timer = setTimeout(fail, TIME_LIMIT_MS + TIME_LIMIT_MS_PER_BYTE * file.byteLength);
    worker.onmessage = ({ data }) => (data instanceof Error ? fail(data) : resolve(data));
    worker.onerror = () => resolve(null);
    worker.postMessage(file);
  }).finally(() => {
    clearTimeout(timer);
    worker.terminate();
  });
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
