/*
 * Builds the text form of FBX as a tree of lines, blocks and number arrays, and writes that tree
 * to a text file. The builders return plain nodes without indentation; `stringifyFbxTree` adds it
 * at the end from the depth of each node.
 */
import type { TextFile } from "../model/textFile";
import type { FbxFields } from "./fbxScene";

/** A finished line, a block, or an array of numbers. */
export type FbxAsciiNode =
  | string
  | { readonly head: string; readonly children: readonly FbxAsciiNode[] }
  | { readonly numbers: ArrayLike<number> };

export const Properties70Type = {
  INT: 0,
  FLOAT: 1,
  ENUM: 2,
  STRING: 3,
  BOOLEAN: 4,
  VECTOR_3D: 5,
  VECTOR_A: 6,
  LCL_TRANSLATION_A: 7,
  LCL_ROTATION_A: 8,
  LCL_SCALE_A: 9,
  COLOR_A: 10,
  NUMBER_A: 11,
  URL: 12,
} as const;
export type Properties70Type = (typeof Properties70Type)[keyof typeof Properties70Type];

const T = Properties70Type;
/**
 * The three strings that follow the name in a `P` line. Being a Record over the type, it fails to
 * compile when a kind has no row.
 */
const property70Data: Readonly<
  Record<Properties70Type, readonly [type: string, label: string, flags: string]>
> = {
  [T.INT]: ["int", "Integer", ""],
  [T.FLOAT]: ["double", "Number", ""],
  [T.ENUM]: ["enum", "", ""],
  [T.STRING]: ["KString", "", ""],
  [T.BOOLEAN]: ["bool", "", ""],
  [T.VECTOR_3D]: ["Vector3D", "Vector", ""],
  [T.VECTOR_A]: ["Vector", "", "A"],
  [T.LCL_TRANSLATION_A]: ["Lcl Translation", "", "A"],
  [T.LCL_ROTATION_A]: ["Lcl Rotation", "", "A"],
  [T.LCL_SCALE_A]: ["Lcl Scaling", "", "A"],
  [T.COLOR_A]: ["Color", "", "A"],
  [T.NUMBER_A]: ["Number", "", "A"],
  [T.URL]: ["KString", "XRefUrl", ""],
};

/**
 * Only double quotes are replaced; line breaks and backslashes pass through unchanged.
 */
export function quote(text: string): string {
  return `"${text.replaceAll('"', "&quot;")}"`;
}

export function createCommentLine(text: string): string {
  return `; ${text}`;
}

export const DIVIDER = [createCommentLine("-".repeat(52)), ""];

/**
 * The prefix is compared with undefined so that an index of 0 is still written, as in `Layer: 0
 * {`.
 */
export function block(
  name: string,
  children: readonly FbxAsciiNode[],
  prefix?: string | number,
): FbxAsciiNode {
  return { head: prefix === undefined ? `${name}: {` : `${name}: ${prefix} {`, children };
}

/**
 * The head announces the number of values: nine numbers under `Vertices` give `Vertices: *9 {`.
 */
export function valueArray(name: string, numbers: ArrayLike<number>): FbxAsciiNode {
  return block(name, [{ numbers }], `*${numbers.length}`);
}

export function fields(values: FbxFields): FbxAsciiNode[] {
  return Object.entries(values).map(([name, value]) =>
    typeof value === "object"
      ? block(name, fields(value))
      : `${name}: ${typeof value === "string" ? quote(value) : value}`,
  );
}

export type Property70 = readonly [
  name: string,
  type: Properties70Type,
  value: number | readonly number[] | string,
];

/**
 * An array value turns into text joined by commas, so a scale of [1, 1, 1] ends its line with
 * `1,1,1`.
 */
export function properties70(entries: readonly Property70[]): FbxAsciiNode {
  const toLine = ([name, type, value]: Property70) =>
    `P: ${[name, ...property70Data[type]].map(quote).join(", ")}, ${typeof value === "string" ? quote(value) : value}`;
  return block("Properties70", entries.map(toLine));
}

export function stringifyFbxTree(file: TextFile, nodes: readonly FbxAsciiNode[], indent = ""): void {
  for (const node of nodes) {
    // An empty string becomes an empty line without indentation.
    if (typeof node === "string") file.writeLine(node && indent + node);
    else if ("numbers" in node) file.write(`${indent}a: `).writeNumbers(node.numbers, ",").writeLine();
    else {
      file.writeLine(indent + node.head);
      stringifyFbxTree(file, node.children, `${indent}\t`);
      file.writeLine(`${indent}}`);
    }
  }
}
