/*
 * Tests how tables are read from CSV, stored, accessed and loaded from links. Expected tables are
 * lists of columns, so they look transposed next to their text. Papa Parse serves as an
 * independent writer whose output `parseCSV` has to understand. No test reaches the network:
 * responses come from `respond` or from a spy on the global fetch.
 */
import Papa from "papaparse";
import { expect, it, vi } from "vitest";
import { type Cell, DataSet, fetchDatasetFromLink, parseCSV, parseStoredTable } from "./dataSet";

// Whether a field is numeric is decided by Number, but its value comes from parseFloat: 0x1A
// counts as numeric and reads as 0, and a lone blank gives NaN. A line feed followed by a carriage
// return is two breaks, with an empty row between them.
it.each<[string, Cell[][]]>([
  ["", []],
  [
    'name,price\nchair,12\ntable,"1,5"\n',
    [
      ["name", "chair", "table"],
      ["price", 12, "1,5"],
    ],
  ],
  [
    "a,b\nc",
    [
      ["a", "c"],
      ["b", ""],
    ],
  ],
  [
    ",x\n,y",
    [
      ["", ""],
      ["x", "y"],
    ],
  ],
  ["a,", [["a"], [""]]],
  ["a\r\nb\nc\rd", [["a", "b", "c", "d"]]],
  ["a\n\rb", [["a", "", "b"]]],
  ["12, 12 ,1e3,-0.5,.5,0x1A,12abc", [[12], [12], [1000], [-0.5], [0.5], [0], ["12abc"]]],
  ['true,false,TRUE,"12", ', [[true], [false], ["TRUE"], [12], [Number.NaN]]],
  ['"a""b","c\nd"', [['a"b'], ["c\nd"]]],
  ['ab"cd,ef', [["ab"], ["ef"]]],
  ['"open,ef', [[""], ["ef"]]],
  ['"a"x,b', [["a"], ["b"]]],
])("reads %j", (text, columns) => {
  // All columns have the same length, so the first one gives the row count, and no columns mean 0.
  // `toEqual` treats NaN as equal to itself.
  expect(parseCSV(text)).toEqual({ columns, rowCount: columns[0]?.length ?? 0 });
});

it("reads well-formed text as others do", () => {
  const pieces = ["a", '"', ",", ";", "\n", "\r\n", "é", " b", "😀"];
  // Builds fields repeatably from up to four pieces: seed 2 takes pieces 6 and 8 and gives "éx😀",
  // and a multiple of 5 gives an empty field.
  const field = (seed: number) =>
    Array.from({ length: seed % 5 }, (_, i) => pieces[(seed * (i + 3)) % 9]).join("x");
  // The "r" keeps the first cell text; a bare row number would be read back as a number.
  const rows = Array.from({ length: 200 }, (_, row) => [
    `r${row}`,
    field(row * 7 + 1),
    `${field(row * 5 + 2)}z`,
  ]);
  for (const delimiter of [",", ";", "\t"]) {
    const { columns } = parseCSV(Papa.unparse(rows, { delimiter }), delimiter);
    // Turns the columns back into rows to compare them with the input.
    expect(columns[0].map((_, row) => columns.map((column) => column[row]))).toEqual(rows);
  }
});

it("writes text that reads back to the same table", () => {
  // Holds what is easily lost: quotes, line breaks, a backslash before an n, which must not become
  // a line break, and numbers JSON can't express. NaN is stored as null, and infinity as 1e999,
  // which overflows when read.
  const table: Cell[][] = [
    ["a", 1, '3" pipe', "back\\slash", "\\n"],
    [true, "", "two\r\nlines\t\u0001", "a,b", '"'],
    [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, 1e21, 1e-7],
  ];
  const text = new DataSet(table, 5).toCsvString();
  expect(parseStoredTable(text)).toEqual({ columns: table, rowCount: 5 });
  expect(
    new DataSet(
      [
        ["a", 1],
        [true, ""],
      ],
      2,
    ).toCsvString(),
  ).toBe('"a",true\n1,""\n');
  // Without columns there is nothing to write, whatever the row count says.
  expect(new DataSet([], 3).toCsvString()).toBe("");
});

it("returns null outside of the table", () => {
  const data = new DataSet(
    [
      ["A1", "A2"],
      ["B1", "B2"],
    ],
    2,
  );
  expect(data.getRange(0, 0, 2, 2)).toEqual(["A1", "A2", "B1", "B2"]);
  // Ends are exclusive, so an equal start and end is a valid, empty range and not null.
  expect(data.getRange(1, 1, 1, 2)).toEqual([]);
  expect(data.getRow(1)).toEqual(["A2", "B2"]);
  // `toBe` checks that this is the same array both times, so no copy is made.
  expect(data.getColumn(1)).toBe(data.getColumn(1));
  expect(data.getItem(1, 0)).toBe("B1");
  const outside = [
    data.getRange(0, 0, 3, 2),
    data.getRange(2, 0, 2, 2),
    data.getRange(-1, 0, 1, 1),
    data.getRange(0, 0.5, 1, 1),
    data.getRow(2),
    data.getRow(-1),
    data.getRow(0.5),
    data.getColumn(-1),
    data.getItem(0, 5),
    data.getItem(5, 0),
  ];
  expect(outside).toEqual(outside.map(() => null));
});

it("emits changes of name and table, and returns copies", () => {
  const data = new DataSet([[1]], 1);
  const listener = vi.fn();
  data.sigChange.connect(listener);
  data.setName("Data");
  data.setData([[2]], 1);
  // Changes just a copy, so the stored cell stays 2 and no third signal is expected below.
  data.value[0][0] = 3;
  expect(data.getItem(0, 0)).toBe(2);
  // Setting the name it already has still emits a change.
  expect(listener.mock.calls).toEqual([
    [{ self: data, type: "NAME", data: { oldName: "Data", newName: "Data" } }],
    [{ self: data, type: "VALUE_CHANGE", data: undefined }],
  ]);
});

/**
 * Makes a new Response for each call, because a body can be read only once.
 */
function respond(body: string, disposition?: string): typeof fetch {
  return async () =>
    new Response(body, { headers: disposition ? { "Content-Disposition": disposition } : {} });
}

// The name is cut at the first hyphen, so "Prices - Sheet1.csv" leaves "Prices " with its blank. A
// header without a second part gives undefined.
it.each([
  [undefined, undefined],
  ["inline", undefined],
  ['attachment; filename="prices.csv"', "prices"],
  ["attachment; filename=prices.csv", "prices"],
  ["attachment; filename=Prices - Sheet1.csv", "Prices "],
])("takes the file name from %j", async (disposition, filename) => {
  const file = await fetchDatasetFromLink("https://example.org/a b", respond("1,2", disposition));
  expect(file).toEqual({
    url: "https://example.org/a%20b",
    tableInfo: { columns: [[1], [2]], rowCount: 1 },
    filename,
  });
});

it("reports links that can't be fetched and leaves the data set as it was", async () => {
  expect(await fetchDatasetFromLink("")).toBeUndefined();
  // A relative link has no base to resolve against, so the URL constructor throws before any
  // request.
  await expect(fetchDatasetFromLink("prices.csv")).rejects.toThrow("URL");
  // The spy takes effect because the default for `request` is looked up at each call.
  const failure = vi
    .spyOn(globalThis, "fetch")
    .mockResolvedValue(new Response("", { status: 404, statusText: "Not Found" }));
  const data = new DataSet([[1]], 1, "Prices", "https://example.org");
  await expect(data.syncLinkData()).rejects.toThrow("Failed to fetch dataset: 404 Not Found");
  // The failed request threw before `setData`, so the old table remains.
  expect(data.value).toEqual([[1]]);
  failure.mockImplementation(respond("2,3\n4,5", "attachment; filename=new.csv"));
  expect(await data.syncLinkData()).toBe("new");
  // After a successful load the link is stored in its normal form, here with a slash at the end.
  expect([data.value, data.getLink()]).toEqual([
    [
      [2, 4],
      [3, 5],
    ],
    "https://example.org/",
  ]);
  data.setLink(undefined);
  await expect(data.syncLinkData()).rejects.toThrow("no link");
  failure.mockRestore();
});

it("fills short rows up, but not to billions of cells", () => {
  const { columns, rowCount } = parseCSV("a,b,c\nd");
  const table = new DataSet(columns, rowCount);
  expect([table.getColumnCount(), table.getRowCount(), table.getRow(1)]).toEqual([3, 2, ["d", "", ""]]);
  // The commas are not JSON, so the text is read as plain CSV: 100,001 columns by 100,000 rows.
  // The size check throws before the columns are built.
  expect(() => parseStoredTable(",".repeat(100_000) + "\n".repeat(100_000))).toThrow("too large");
});
