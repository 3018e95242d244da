import type { Matrix4 } from "../../core/math";
import { SamplerWrap } from "../../formats/gltf/constants";

const DECIMALS = 10;

const WRAP_MODES: Readonly<Record<number, string>> = {
  [SamplerWrap.REPEAT]: "repeat",
  [SamplerWrap.CLAMP]: "clamp",
  [SamplerWrap.MIRRORED_REPEAT]: "mirror",
};

/** Rounded, and without an exponent. */
export function formatUsdNumber(value: number): string {
  const fixed = value.toFixed(DECIMALS);
  const shortest = String(Number(fixed));
  return shortest.includes("e") ? fixed : shortest;
}

/** Vectors and quaternions give their components in the order x, y, z, w. */
export function vectorToString(vector: Iterable<number>): string {
  return `(${Array.from(vector, formatUsdNumber).join()})`;
}

/** USD multiplies row vectors, so its rows are our columns. */
export function matrixToString({ elements }: Matrix4): string {
  return `(${[0, 4, 8, 12].map((start) => vectorToString(elements.slice(start, start + 4))).join()})`;
}

export function tokensToString(tokens: readonly string[], separator = ","): string {
  return `[${tokens.map((token) => `"${token}"`).join(separator)}]`;
}

export function getWrapMode(glCode: number): string {
  return WRAP_MODES[glCode];
}

/** An identifier of USD, or the empty string. */
export function makeNameSafe(name: string): string {
  if (!name) console.warn("Warning: no name.");
  return name.replace(/\W/g, "").replace(/^\d/, "a$&");
}
