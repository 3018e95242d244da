import { yieldWhenBusy } from "../../core/async/yieldToPage";
import { concatUint8Arrays } from "../../core/files/binary";
import { FileBudget } from "../../core/limits/fileBudget";
import { HDRData } from "../../core/math/hdrData";
import { downScaleImage } from "../image/downscale";
import { getReduction } from "./getReduction";
import { decodeRGBEImage, encodeRGBEImage } from "./rgbe";

// Radiance images: a text header, then rows of RGBE pixels from the top. Rows are packed where their width
// allows it: a mark with the width, then channel by channel runs of one value and stretches of different ones.

const FORMAT = "32-bit_rle_rgbe";

const canBePacked = (width: number) => width >= 8 && width < 0x8000;
const packedRowMark = (width: number) => [2, 2, width >> 8, width & 255];

/** Up to this number a count is followed by as many single values; above it, a run of one value. */
const MAX_SINGLES = 128;
const MAX_RUN = 127;

/** The raw pixels of a Radiance file. An image beyond the limit is reduced as it is read. */
export async function readHDR(file: Uint8Array): Promise<HDRData> {
  let position = 0;
  const readLine = () => {
    const end = file.indexOf(0x0a, position);
    if (end < 0) throw new Error("The HDR image has no size");
    const line = new TextDecoder().decode(file.subarray(position, end));
    position = end + 1;
    return line;
  };
  if (!readLine().startsWith("#?")) throw new Error("The file is not an HDR image");
  let size: RegExpExecArray | null = null;
  while (size === null) {
    const line = readLine();
    if (line.startsWith("FORMAT=") && line.trimEnd() !== `FORMAT=${FORMAT}`) {
      throw new Error(`HDR images with ${line} can't be read`);
    }
    size = /^-Y\s+(\d+)\s+\+X\s+(\d+)/.exec(line);
  }

  const [height, width] = size.slice(1).map(Number);
  const mark = packedRowMark(width);
  const readRows = (count: number): HDRData => {
    new FileBudget("The HDR image").check("HDR pixels", width * count);
    const data = new Uint8Array(width * count * 4);
    const rowLength = 4 * width;
    for (let start = 0; start < data.length; start += rowLength) {
      if (canBePacked(width) && mark.every((byte, i) => file[position + i] === byte)) {
        position = unpackRow(file, position + mark.length, data.subarray(start, start + rowLength));
      } else {
        data.set(file.subarray(position, position + rowLength), start);
        position += rowLength;
      }
      if (position > file.length) throw new Error("The HDR image ends too early");
    }
    return new HDRData(data, width, count);
  };
  const reduction = getReduction(width, height);
  if (reduction === 1) return readRows(height);

  const rows: Uint8Array[] = [];
  for (let y = 0; y < height; y += reduction) {
    const { image } = decodeRGBEImage(readRows(Math.min(reduction, height - y)));
    rows.push(encodeRGBEImage(downScaleImage(image, 1 / reduction)).data);
    await yieldWhenBusy();
  }
  return new HDRData(concatUint8Arrays(rows), rows[0].length / 4, rows.length);
}

/** Returns the position after the row. */
function unpackRow(file: Uint8Array, position: number, row: Uint8Array): number {
  for (let channel = 0; channel < 4; channel++) {
    for (let i = channel; i < row.length; ) {
      const count = file[position++];
      const isRun = count > MAX_SINGLES;
      const end = i + 4 * (isRun ? count - MAX_SINGLES : count);
      if (!(end > i && end <= row.length + channel)) throw new Error("The HDR image is damaged");
      for (; i < end; i += 4) row[i] = file[isRun ? position : position++];
      if (isRun) position++;
    }
  }
  return position;
}

/** A Radiance file of the image. */
export function saveHDR({ data, width, height }: HDRData): Uint8Array<ArrayBuffer> {
  const header = new TextEncoder().encode(`#?RADIANCE\nFORMAT=${FORMAT}\n\n-Y ${height} +X ${width}\n`);
  if (!canBePacked(width)) return concatUint8Arrays([header, data]);
  const mark = packedRowMark(width);
  const longestRow = mark.length + 4 * (width + Math.ceil(width / MAX_SINGLES));
  const file = new Uint8Array(header.length + height * longestRow);
  file.set(header);
  let position = header.length;
  for (let start = 0; start < data.length; start += 4 * width) {
    file.set(mark, position);
    position = packRow(data.subarray(start, start + 4 * width), file, position + mark.length);
  }
  return file.slice(0, position);
}

/** Returns the position after the row. */
function packRow(row: Uint8Array, file: Uint8Array, position: number): number {
  // Runs of less than four values cost as much as the values themselves.
  const startsRun = (i: number) => row[i] === row[i + 4] && row[i] === row[i + 8] && row[i] === row[i + 12];
  for (let channel = 0; channel < 4; channel++) {
    for (let i = channel; i < row.length; ) {
      const start = i;
      const count = position++;
      if (startsRun(i)) {
        while (row[i] === row[start] && i < start + 4 * MAX_RUN) i += 4;
        file[count] = MAX_SINGLES + (i - start) / 4;
        file[position++] = row[start];
      } else {
        for (; i < row.length && i < start + 4 * MAX_SINGLES && !startsRun(i); i += 4)
          file[position++] = row[i];
        file[count] = (i - start) / 4;
      }
    }
  }
  return position;
}
