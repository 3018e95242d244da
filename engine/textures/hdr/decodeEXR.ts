import { EXRLoader } from "three/examples/jsm/loaders/EXRLoader.js";
import { FileBudget } from "../../core/limits/fileBudget";
import { FloatType } from "../../core/math";

/** Four floats a pixel, the bottom row first. */
export interface DecodedEXR {
  readonly data: Float32Array<ArrayBuffer>;
  readonly width: number;
  readonly height: number;
}

/** The largest half float. Renderers that write half floats make brighter things, such as the sun, infinite. */
const BRIGHTEST = 65504;
/** The name and type of the attribute that has the size; its length and four coordinates follow. */
const DATA_WINDOW = "dataWindow\0box2i\0";

export function decodeEXR(file: ArrayBuffer): DecodedEXR {
  new FileBudget("The EXR image").spend("HDR pixels", getDeclaredPixels(file));
  const { data, width, height } = new EXRLoader().setDataType(FloatType).parse(file) as DecodedEXR;
  // One infinite pixel would turn the whole image black when colours are measured against the brightest.
  for (let i = 0; i < data.length; i++) {
    if (!Number.isFinite(data[i])) data[i] = data[i] > 0 ? BRIGHTEST : 0;
  }
  return { data, width, height };
}

/** The pixel count in the header. The decoder allocates that many before it reads any. */
function getDeclaredPixels(file: ArrayBuffer): number {
  const start = new TextDecoder("latin1").decode(file.slice(0, 2 ** 16)).indexOf(DATA_WINDOW);
  if (start < 0) return 0;
  const view = new DataView(file, start + DATA_WINDOW.length + 4);
  const [left, top, right, bottom] = [0, 4, 8, 12].map((offset) => view.getInt32(offset, true));
  return (right - left + 1) * (bottom - top + 1);
}
