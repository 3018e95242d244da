/*
 * Estimates the bytes that a texture takes from its format, size and mip levels. A format is
 * recognised by comparing it with the constants of the live context, so the tables hold only
 * names. The texels of the levels are summed before the bytes per texel are applied, so an unknown
 * format makes the whole estimate 0.
 */
import type { WebGLContext } from "./webglContext";

/** Format names by their bytes per texel. GPUs store three components as four. */
type FormatSizes = Readonly<Record<number, string>>;

const WEBGL2_SIZES: FormatSizes = {
  1: "R8 R8_SNORM R8I R8UI LUMINANCE ALPHA",
  2: "RG8 RG8_SNORM RGB565 RGBA4 RGB5_A1 R16F R16I R16UI RG8I RG8UI LUMINANCE_ALPHA DEPTH_COMPONENT16",
  4: `RGB8 RGB8_SNORM RGBA8 RGBA8_SNORM RGB10_A2 RGB10_A2UI SRGB8 SRGB8_ALPHA8 RG16F R32F R11F_G11F_B10F RGB9_E5
      R32I R32UI RG16I RG16UI RGB8I RGB8UI RGBA8I RGBA8UI DEPTH_COMPONENT24 DEPTH_COMPONENT32F DEPTH24_STENCIL8
      DEPTH_STENCIL`,
  8: "RGB16F RGBA16F RG32F RG32I RG32UI RGB16I RGB16UI RGBA16I RGBA16UI DEPTH32F_STENCIL8",
  16: "RGB32F RGBA32F RGB32I RGB32UI RGBA32I RGBA32UI",
};

const WEBGL1_SIZES: FormatSizes = {
  1: "LUMINANCE ALPHA",
  2: "RGB565 RGBA4 RGB5_A1 LUMINANCE_ALPHA DEPTH_COMPONENT16",
  4: "RGBA DEPTH_STENCIL",
};

/** 0 for an unknown format. */
export function bytesPerTexel({ gl, gl2 }: WebGLContext, format: number): number {
  for (const [bytes, names] of Object.entries(gl2 ? WEBGL2_SIZES : WEBGL1_SIZES)) {
    // A name that the context lacks reads as undefined, which equals no format.
    if (names.split(/\s+/).some((name) => Reflect.get(gl, name) === format)) return Number(bytes);
  }
  return 0;
}

export function mipLevelCount(width: number, height: number): number {
  // The bit length of the longer side: 300 needs 9 bits, for sides of 300, 150, 75, 37, 18, 9, 4,
  // 2 and 1.
  return 32 - Math.clz32(Math.max(width, height, 1));
}

/** The length of a side at a mip level. */
export function mipSize(size: number, level: number): number {
  return Math.max(size >> level, 1);
}

export function textureMemorySize(
  webGL: WebGLContext,
  format: number,
  width: number,
  height: number,
  levels: number,
): number {
  let texels = 0;
  // A 4 by 2 texture with 3 levels has 8 + 2 + 1 = 11 texels.
  for (let level = 0; level < levels; level++) texels += mipSize(width, level) * mipSize(height, level);
  return texels * bytesPerTexel(webGL, format);
}

/** Counts the levels until the shorter side is 1. */
export function mipChainMemorySize(
  webGL: WebGLContext,
  format: number,
  width: number,
  height: number,
): number {
  return textureMemorySize(webGL, format, width, height, mipLevelCount(Math.min(width, height), 1));
}
