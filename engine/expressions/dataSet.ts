import type { ChangeRecord } from "../core/model/changeRecord";
import { LibraryObject } from "../core/model/libraryObject";
import { EXPRESSION_ENTITY_TYPE } from "./expressionEntity";

export const DataSetChangeType = {
  NAME: "NAME",
  ADD: "ADD",
  REMOVE: "REMOVE",
  VALUE_CHANGE: "VALUE_CHANGE",
} as const;
export type DataSetChangeType = (typeof DataSetChangeType)[keyof typeof DataSetChangeType];

export type Cell = number | string | boolean;

/** A table by columns. */
export interface TableInfo {
  readonly columns: Cell[][];
  readonly rowCount: number;
}

/** A named table that expressions read, perhaps linked to a CSV file on the web. Reading outside of it gives null. */
export class DataSet extends LibraryObject<ChangeRecord<DataSet, DataSetChangeType>> {
  static readonly entityType = EXPRESSION_ENTITY_TYPE.DATASET;

  readonly derivationKeys: readonly string[] = [];

  constructor(
    private columns: Cell[][] = [],
    private rowCount = 0,
    private name = "Data",
    private link?: string,
    databaseId?: string,
  ) {
    super(databaseId);
  }

  get value(): Cell[][] {
    return this.getData();
  }

  getName(): string {
    return this.name;
  }

  setName(newName: string): void {
    const oldName = this.name;
    this.name = newName;
    this.sigChange.emit({ self: this, type: DataSetChangeType.NAME, data: { oldName, newName } });
  }

  getColumnCount(): number {
    return this.columns.length;
  }

  getRowCount(): number {
    return this.rowCount;
  }

  getLink(): string | undefined {
    return this.link;
  }

  setLink(link: string | undefined): string | undefined {
    this.link = link;
    return link;
  }

  setData(columns: Cell[][], rowCount: number): void {
    this.columns = columns;
    this.rowCount = rowCount;
    this.sigChange.emit({ self: this, type: DataSetChangeType.VALUE_CHANGE, data: undefined });
  }

  /** The columns, copied. */
  getData(): Cell[][] {
    return this.columns.map((column) => [...column]);
  }

  getItem(column: number, row: number): Cell | null {
    return this.columns[column]?.[row] ?? null;
  }

  /** The stored column itself. */
  getColumn(column: number): Cell[] | null {
    return this.columns[column] ?? null;
  }

  getRow(row: number): Cell[] | null {
    return isIndex(row, this.rowCount - 1) ? this.columns.map((column) => column[row]) : null;
  }

  /** The cells of a rectangle, column after column; the ends are exclusive. */
  getRange(firstColumn: number, firstRow: number, endColumn: number, endRow: number): Cell[] | null {
    const isInside =
      isIndex(firstColumn, this.columns.length - 1) &&
      isIndex(firstRow, this.rowCount - 1) &&
      isIndex(endColumn, this.columns.length) &&
      isIndex(endRow, this.rowCount);
    if (!isInside) return null;
    return this.columns.slice(firstColumn, endColumn).flatMap((column) => column.slice(firstRow, endRow));
  }

  /** The stored form: one line of JSON values per row. `parseStoredTable` reads it back. */
  toCsvString(): string {
    if (this.columns.length === 0) return "";
    let text = "";
    for (let row = 0; row < this.rowCount; row++) {
      text += `${this.columns.map((column) => toCsvField(column[row])).join(",")}\n`;
    }
    return text;
  }

  /** Loads the linked file's table and returns the file's name, if it has one. */
  async syncLinkData(): Promise<string | undefined> {
    const file = await fetchDatasetFromLink(this.link);
    if (file === undefined) throw new Error(`The data set "${this.name}" has no link`);
    this.link = file.url;
    this.setData(file.tableInfo.columns, file.tableInfo.rowCount);
    return file.filename;
  }

  deriveValueForExpression(_key: string): never {
    throw new Error("Method not implemented.");
  }
}

function isIndex(value: number, max: number): boolean {
  return Number.isInteger(value) && value >= 0 && value <= max;
}

function toCsvField(cell: Cell = ""): string {
  // JSON has no literal for infinity, but reads a number that overflows as one.
  if (cell === Number.POSITIVE_INFINITY || cell === Number.NEGATIVE_INFINITY) return `${Math.sign(cell)}e999`;
  return JSON.stringify(cell);
}

/** Reads what `toCsvString` wrote. A file whose lines aren't JSON values is read as plain CSV. */
export function parseStoredTable(text: string): TableInfo {
  const rows = parseJsonRows(text);
  if (rows === null) return parseCSV(text, ",");
  const columns = rows[0].map((_, column) => rows.map((row) => row[column] ?? Number.NaN));
  return { columns, rowCount: rows.length };
}

function parseJsonRows(text: string): (Cell | null)[][] | null {
  try {
    const rows: unknown[][] = text
      .replace(/\n$/, "")
      .split("\n")
      .map((line) => JSON.parse(`[${line}]`));
    const isRow = (row: unknown[]) =>
      row.length === rows[0].length && row.every((cell) => cell === null || typeof cell !== "object");
    return rows[0].length > 0 && rows.every(isRow) ? (rows as (Cell | null)[][]) : null;
  } catch {
    return null;
  }
}

/** Short rows are filled up, so one long row and many empty ones would turn 200 KB into ten billion cells. */
const MAX_PADDING_CELLS = 4_000_000;

/**
 * Parses CSV. Malformed quoting loses characters but doesn't throw: anything between the end of a field and
 * the next delimiter or line break is skipped.
 */
export function parseCSV(text: string, delimiter = ","): TableInfo {
  if (text === "") return { columns: [], rowCount: 0 };
  const separator = `\\u${delimiter.charCodeAt(0).toString(16).padStart(4, "0")}`;
  const fieldEnd = new RegExp(`(${separator})|\\r\\n|[\\r\\n]|$`, "g");
  const rows: string[][] = [[]];
  let isRowOpen = true;
  while (isRowOpen || fieldEnd.lastIndex < text.length) {
    if (!isRowOpen) rows.push([]);
    const start = fieldEnd.lastIndex;
    const closingQuote = findClosingQuote(text, start);
    if (closingQuote !== null) fieldEnd.lastIndex = closingQuote + 1;
    const end = fieldEnd.exec(text) as RegExpExecArray; // at the latest the end of the text
    const field =
      closingQuote === null
        ? text.slice(start, end.index).replace(/".*/s, "")
        : text.slice(start + 1, closingQuote).replaceAll('""', '"');
    rows[rows.length - 1].push(field);
    isRowOpen = end[1] !== undefined;
  }
  const columnCount = rows.reduce((count, row) => Math.max(count, row.length), 0);
  if (columnCount * rows.length > text.length + MAX_PADDING_CELLS) {
    throw new RangeError(`The table is too large: ${columnCount} columns by ${rows.length} rows`);
  }
  const columns = Array.from({ length: columnCount }, (_, column) =>
    rows.map((row) => toCell(row[column] ?? "")),
  );
  return { columns, rowCount: rows.length };
}

/** The end of the longest quoted field that begins at a position, in which quotes are doubled; null when none does. */
function findClosingQuote(text: string, start: number): number | null {
  if (text[start] !== '"') return null;
  let closing: number | null = null;
  let quote = text.indexOf('"', start + 1);
  while (quote >= 0) {
    closing = quote;
    if (text[quote + 1] !== '"') break;
    quote = text.indexOf('"', quote + 2);
  }
  return closing;
}

function toCell(text: string): Cell {
  if (text !== "" && !Number.isNaN(Number(text))) return Number.parseFloat(text);
  return text === "true" || (text === "false" ? false : text);
}

export interface LinkedDataset {
  /** The link in its normal form. */
  readonly url: string;
  readonly tableInfo: TableInfo;
  readonly filename: string | undefined;
}

/**
 * Fetches and reads a CSV file; nothing without a link. The project's author chose that, so it gets no cookies, nor what
 * the browser has kept of a page that had them.
 */
export async function fetchDatasetFromLink(
  link: string | undefined,
  request: typeof fetch = fetch,
): Promise<LinkedDataset | undefined> {
  if (!link) return undefined;
  const url = new URL(link).href;
  const response = await request(url, { credentials: "omit", cache: "no-store" });
  if (!response.ok) throw new Error(`Failed to fetch dataset: ${response.status} ${response.statusText}`);
  const filename = response.headers
    .get("Content-Disposition")
    ?.split(";")[1]
    ?.split("=")[1]
    ?.split("-")[0]
    .replace(".csv", "")
    .replaceAll('"', "");
  return { url, tableInfo: parseCSV(await response.text()), filename };
}
