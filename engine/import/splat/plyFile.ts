/**
 * Reads the header of a PLY file and gives access to the rows of its elements, whether they are
 * text or binary. The header is parsed first, and its data offset and element order then locate
 * each table, since a table starts where all earlier ones end. Row readers keep their place
 * between calls, so rows come strictly in order, and the caller supplies an array with one slot
 * for each property. Damaged counts are caught before a table is read.
 */
export interface PlyProperty {
  readonly name: string;
  /** Of the items, for a list. */
  readonly type: string;
  readonly isList?: boolean;
  readonly countType?: string;
}

export interface PlyElement {
  readonly name: string;
  readonly count: number;
  readonly properties: PlyProperty[];
}

export interface PlyHeader {
  readonly header: string;
  /** Of the first byte after the header. */
  readonly dataOffset: number;
  readonly format: string;
  readonly elements: readonly PlyElement[];
}

/** Fills `row` with the values of an element's next row, in the order of its properties. */
export type RowReader = (row: Float32Array) => void;

/**
 * A header whose end lies beyond this many bytes is reported as having none.
 */
const MAX_HEADER_SIZE = 65_536;
const END_HEADER = "end_header";
const [LINE_FEED, CARRIAGE_RETURN] = [10, 13];
/** Text is decoded in pieces, since a string can't be as long as a file. */
const TEXT_PIECE_SIZE = 1 << 20;

type ValueType = readonly [
  size: number,
  read: (view: DataView, offset: number, littleEndian: boolean) => number,
];

/**
 * Both names of a type share one read function, and createRowReader relies on that when it
 * compares functions to spot floats.
 */
const VALUE_TYPES = new Map<string, ValueType>(
  (
    [
      ["char", "int8", 1, (view, at) => view.getInt8(at)],
      ["uchar", "uint8", 1, (view, at) => view.getUint8(at)],
      ["short", "int16", 2, (view, at, little) => view.getInt16(at, little)],
      ["ushort", "uint16", 2, (view, at, little) => view.getUint16(at, little)],
      ["int", "int32", 4, (view, at, little) => view.getInt32(at, little)],
      ["uint", "uint32", 4, (view, at, little) => view.getUint32(at, little)],
      ["float", "float32", 4, (view, at, little) => view.getFloat32(at, little)],
      ["double", "float64", 8, (view, at, little) => view.getFloat64(at, little)],
    ] satisfies [string, string, ...ValueType][]
  ).flatMap(([name, alias, ...type]) => [name, alias].map((key) => [key, type] as const)),
);

function getValueType(type: string): ValueType {
  const known = VALUE_TYPES.get(type);
  if (!known) throw new Error(`Unknown PLY property type: ${type}`);
  return known;
}

export function parsePlyHeader(bytes: Uint8Array): PlyHeader {
  // One character a byte, so that comments in other scripts don't shift the offset.
  const start = new TextDecoder("latin1").decode(bytes.subarray(0, MAX_HEADER_SIZE));
  const end = start.indexOf(END_HEADER) + END_HEADER.length;
  // When nothing is found, indexOf gives -1 and the end comes to 9, one less than the length of
  // the keyword.
  if (end < END_HEADER.length) throw new Error("Invalid PLY file: missing end_header");
  // Decoded again as UTF-8, for the text itself; only the offset needed one character a byte.
  const header = new TextDecoder().decode(bytes.subarray(0, end));
  const lines = header.split("\n").map((line) => line.trim().split(/\s+/));
  if (!lines[0][0].toLowerCase().startsWith("ply"))
    throw new Error("Invalid PLY file: missing PLY magic number");

  const elements: PlyElement[] = [];
  for (const [keyword, ...words] of lines) {
    if (keyword === "element") {
      const count = Number.parseInt(words[1], 10);
      // Written as a negation so that NaN, from a count that isn't a number, is refused along with
      // negative ones.
      if (!(count >= 0)) throw new Error(`Invalid PLY file: element ${words[0]} has no count`);
      elements.push({ name: words[0], count, properties: [] });
    } else if (keyword === "property") {
      // A property that comes before any element is ignored.
      elements
        .at(-1)
        ?.properties.push(
          words[0] === "list"
            ? { name: words[3], type: words[2], isList: true, countType: words[1] }
            : { name: words[1], type: words[0] },
        );
    }
  }
  // Binary data starts right after the line break, so skipping one byte too few or too many would
  // shift every value.
  const isCrLf = bytes[end] === CARRIAGE_RETURN && bytes[end + 1] === LINE_FEED;
  const format = lines.find(([keyword]) => keyword === "format")?.[1] ?? "ascii";
  return { header, dataOffset: end + (isCrLf ? 2 : 1), format, elements };
}

function getRowSize({ name, count, properties }: PlyElement): number {
  // Rows with lists differ in length, so neither their size nor the start of later elements could
  // be computed. An element without rows does no harm.
  if (count > 0 && properties.some(({ isList }) => isList))
    throw new Error(`Unsupported PLY file: element ${name} has a list property`);
  return properties.reduce((size, { type }) => size + getValueType(type)[0], 0);
}

/**
 * The element is found by identity, so it must be the header's own object and not a copy.
 */
const getElementsBefore = ({ elements }: PlyHeader, element: PlyElement) =>
  elements.slice(0, elements.indexOf(element));

/** Returns the rows of an element in a binary file. Throws when the file ends before them. */
export function getElementBytes(
  bytes: Uint8Array,
  header: PlyHeader,
  element: PlyElement,
  rowSize = getRowSize(element),
): DataView {
  // After one camera row with a single float, the vertices start 4 bytes past the data offset.
  const offset = getElementsBefore(header, element).reduce(
    (sum, other) => sum + other.count * getRowSize(other),
    header.dataOffset,
  );
  const size = element.count * rowSize;
  // Returned early because a view that starts beyond the end of the buffer would throw, even with
  // no length.
  if (size === 0) return new DataView(new ArrayBuffer(0));
  if (offset + size > bytes.length) throw createShortFileError(element);
  // The view shares the file's memory. The bytes may themselves begin inside a larger buffer,
  // hence the added byteOffset.
  return new DataView(bytes.buffer, bytes.byteOffset + offset, size);
}

const createShortFileError = ({ name, count }: PlyElement) =>
  new Error(`Invalid PLY file: it is too short for ${count} ${name} rows`);

export function createRowReader(bytes: Uint8Array, header: PlyHeader, element: PlyElement): RowReader {
  const { format } = header;
  if (format === "ascii") return createAsciiReader(bytes, header, element);
  if (format !== "binary_little_endian" && format !== "binary_big_endian")
    throw new Error(`Unsupported PLY format: ${format}`);
  const view = getElementBytes(bytes, header, element);
  const littleEndian = format === "binary_little_endian";
  const types = element.properties.map(({ type }) => getValueType(type));
  const float = getValueType("float")[1];
  // Shared by all calls of the returned reader; reading more rows than the element has throws a
  // RangeError.
  let offset = 0;
  // Where all properties are floats, the size and function of each value needn't be looked up.
  if (types.every(([, read]) => read === float)) {
    return (row) => {
      for (let k = 0; k < row.length; k++, offset += 4) row[k] = view.getFloat32(offset, littleEndian);
    };
  }
  return (row) => {
    for (let k = 0; k < row.length; offset += types[k++][0]) row[k] = types[k][1](view, offset, littleEndian);
  };
}

/** Rows beyond the last line are zeros, and a missing word is NaN. */
function createAsciiReader(bytes: Uint8Array, header: PlyHeader, element: PlyElement): RowReader {
  // A few missing rows are put up with, but a damaged count must not decide how much is allocated.
  if (element.count > bytes.length) throw createShortFileError(element);
  const lines = readLines(bytes.subarray(header.dataOffset));
  // In text, each row of an earlier element is taken to be one line that isn't blank.
  let skipped = getElementsBefore(header, element).reduce((sum, { count }) => sum + count, 0);
  while (skipped > 0 && !lines.next().done) skipped--;
  return (row) => {
    const words = lines.next().value?.split(/\s+/);
    for (let k = 0; k < row.length; k++) row[k] = words ? Number.parseFloat(words[k]) : 0;
  };
}

/** Yields the lines that aren't blank, trimmed. */
function* readLines(bytes: Uint8Array): Generator<string, undefined> {
  const decoder = new TextDecoder();
  for (let start = 0, end = 0; start < bytes.length; start = end) {
    // Each piece runs on to the next line feed, so neither a line nor a character of several bytes
    // is cut in two. Without a further line feed, indexOf gives -1, the sum is 0 and the rest of
    // the file is taken.
    end = bytes.indexOf(LINE_FEED, start + TEXT_PIECE_SIZE) + 1 || bytes.length;
    const lines = decoder.decode(bytes.subarray(start, end)).split("\n");
    yield* lines.map((line) => line.trim()).filter(Boolean);
  }
}
