/*
 * Turns the bytes of a Gaussian splat file into flat arrays of positions, scales, rotations and
 * colours. A file is read into memory first; its extension then picks the parser, where "splat"
 * means fixed-size binary records and any other kind is taken as PLY. For PLY, the header is
 * parsed once and shared: the compressed parser gets the first try, and the plain one takes over
 * if it returns nothing. The parsers share one row callback, which feeds the progress signal.
 */
import { bytesOf } from "../../core/files/binary";
import type { FileData } from "../../core/files/files";
import { Signal } from "../../core/signal";
import {
  getCoefficientProperties,
  REQUIRED_PROPERTIES,
  SH_C0,
  SPLAT_RECORD_SIZE,
} from "../../formats/splat/constants";
import { allocateSplats, MIN_SPLAT_SCALE, type SplatData } from "../../objects/splats/splatData";
import { type ImportProgress, readImportFile } from "../model/importFiles";
import { parseCompressedPly, toColorByte } from "./compressedPly";
import { createRowReader, type PlyHeader, parsePlyHeader } from "./plyFile";

/**
 * Rows between two multiples stay silent, so listeners don't run for every splat. With 25,000 rows
 * the signal gets 0, 0.4 and 0.8, and never 1, so it can't serve as a sign of completion.
 */
const PROGRESS_INTERVAL = 10_000;

/** Reads splat PLY files, plain or compressed, and ".splat" files. */
export class SplatImporter {
  /** The fraction of the rows that has been read. */
  readonly sigProgress = new Signal<number>();

  async importFile({ file, name, extension }: FileData, progress?: ImportProgress): Promise<SplatData> {
    return this.importFromBuffer(await readImportFile(file, name, progress), extension);
  }

  importFromBuffer(data: ArrayBuffer | ArrayBufferView<ArrayBuffer>, kind = "ply"): SplatData {
    return kind === "splat" ? this.parseSplatBinary(bytesOf(data)) : this.parsePly(bytesOf(data));
  }

  parsePly(bytes: Uint8Array): SplatData {
    const header = parsePlyHeader(bytes);
    return parseCompressedPly(bytes, header, this.onRow) ?? this.parsePlainPly(bytes, header);
  }

  parseSplatBinary(bytes: Uint8Array): SplatData {
    if (bytes.length % SPLAT_RECORD_SIZE !== 0) {
      throw new Error(`Invalid .splat file: buffer size (${bytes.length}) is not a multiple of 32`);
    }
    // The bytes may be a window into a larger buffer; without the offset, reading would begin at
    // the start of that buffer.
    const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
    const splats = allocateSplats(bytes.length / SPLAT_RECORD_SIZE);
    const { numSplats, positions, scales, rotations, colors } = splats;
    for (let i = 0, at = 0; i < numSplats; i++, at += SPLAT_RECORD_SIZE) {
      for (let k = 0; k < 3; k++) {
        positions[3 * i + k] = view.getFloat32(at + 4 * k, true);
        // Scales are kept as logarithms. Raising small values to the minimum comes first, as the
        // logarithm of zero is -Infinity and that of a negative number NaN.
        scales[3 * i + k] = Math.log(Math.max(MIN_SPLAT_SCALE, view.getFloat32(at + 12 + 4 * k, true)));
      }
      let squaredLength = 0;
      for (let k = 0; k < 4; k++) squaredLength += (bytes[at + 28 + k] - 128) ** 2;
      // Rotation bytes are centred on 128: 255, 128, 128, 128 has length 127 and becomes 1, 0, 0,
      // 0. Four bytes of 128 have length 0, and dividing by 1 instead keeps NaN out of the
      // rotations.
      const length = Math.sqrt(squaredLength) || 1;
      for (let k = 0; k < 4; k++) {
        colors[4 * i + k] = bytes[at + 24 + k];
        rotations[4 * i + k] = (bytes[at + 28 + k] - 128) / length;
      }
      this.onRow(i, numSplats);
    }
    return splats;
  }

  /** Rows go straight into the cloud, so that a file of millions isn't held a third time. */
  private parsePlainPly(bytes: Uint8Array, header: PlyHeader): SplatData {
    const vertex = header.elements.find(({ name }) => name === "vertex");
    if (!vertex) throw new Error("PLY file does not contain vertex element");
    const names = vertex.properties.map(({ name }) => name);
    const missing = REQUIRED_PROPERTIES.filter((name) => !names.includes(name));
    if (missing.length > 0)
      throw new Error(`PLY file is missing required Gaussian splat properties: ${missing.join(", ")}`);

    const readRow = createRowReader(bytes, header, vertex);
    // The highest band count whose coefficients are all present wins. If one of the third band is
    // missing, the file is read with two bands, provided those are complete.
    const shBands =
      [3, 2, 1].find((bands) => getCoefficientProperties(bands).every((name) => names.includes(name))) ?? 0;
    // Looking columns up by name makes the order of properties in the file irrelevant. The loop
    // below depends on the order of REQUIRED_PROPERTIES instead: position, scale, rotation,
    // colour, then opacity.
    const columns = REQUIRED_PROPERTIES.map((name) => names.indexOf(name));
    const shColumns = getCoefficientProperties(shBands).map((name) => names.indexOf(name));
    const splats = allocateSplats(vertex.count);
    const { numSplats, positions, scales, rotations, colors } = splats;
    const shCoefficients = new Float32Array(numSplats * shColumns.length);
    // One row buffer is refilled for every splat, so its values must be copied out before the next
    // read.
    const row = new Float32Array(names.length);
    for (let i = 0; i < numSplats; i++) {
      readRow(row);
      let column = 0;
      for (let k = 0; k < 3; k++) positions[3 * i + k] = row[columns[column++]];
      for (let k = 0; k < 3; k++) scales[3 * i + k] = row[columns[column++]];
      for (let k = 0; k < 4; k++) rotations[4 * i + k] = row[columns[column++]];
      // A coefficient of 0 gives 0.5, the middle of the colour range.
      for (let k = 0; k < 3; k++) colors[4 * i + k] = toColorByte(0.5 + row[columns[column++]] * SH_C0);
      colors[4 * i + 3] = toColorByte(sigmoid(row[columns[column]]));
      for (let k = 0; k < shColumns.length; k++) shCoefficients[i * shColumns.length + k] = row[shColumns[k]];
      this.onRow(i, numSplats);
    }
    return shBands > 0 ? { ...splats, shBands, shCoefficients } : splats;
  }

  /**
   * An arrow function keeps `this` when the callback is handed to the compressed parser.
   */
  private readonly onRow = (i: number, count: number): void => {
    if (i % PROGRESS_INTERVAL === 0) this.sigProgress.emit(i / count);
  };
}

/**
 * Both branches give the same curve, but each takes the exponential of a number that isn't
 * positive, so it can't overflow. At 1000, the second form would be Infinity / Infinity, which is
 * NaN.
 */
function sigmoid(x: number): number {
  return x > 0 ? 1 / (1 + Math.exp(-x)) : Math.exp(x) / (1 + Math.exp(x));
}
