/*
 * Builds shapes, materials and textures for render tests without loading anything. The shapes
 * carry UVs, so a texture can be laid on them. Both material helpers end in pbr, where glowing
 * passes presets that a caller may still override, and pixelTexture computes its image in memory.
 */
import { Vector3 } from "../../core/math";
import { createBox } from "../../geometry/builders/box";
import { createPlane } from "../../geometry/builders/plane";
import { createSphere } from "../../geometry/builders/sphere";
import { MaterialPBR } from "../../materials/materialPbr";
import type { PixelBuffer } from "../../textures/image/pixelBuffers";
import { TestTexture } from "../../textures/testing/testTexture";

export type RGB = readonly [r: number, g: number, b: number];

export const sphere = (radius: number, segments = 32) =>
  createSphere({ radius, widthSegments: segments, heightSegments: segments / 2, createUVs: true });
export const box = (size: number) => createBox({ width: size, height: size, depth: size, createUVs: true });
/** Faces +z. */
export const square = (size: number) => createPlane({ width: size, depth: size, createUVs: true });

type Look = Partial<MaterialPBR> & {
  readonly color?: RGB;
  readonly roughness?: number;
  readonly metalness?: number;
};

export function pbr({
  color = [1, 1, 1],
  roughness = 0.5,
  metalness = 0,
  opacity = 1,
  ...fields
}: Look = {}): MaterialPBR {
  // These fields are assigned as they are. The four taken out above need a vector or go into the
  // cached value of an expression.
  const material = Object.assign(new MaterialPBR(), fields);
  material.baseColor = new Vector3(...color);
  material.opacityExp.cachedValue = opacity;
  material.roughnessValueExp.cachedValue = roughness;
  material.metalnessValueExp.cachedValue = metalness;
  return material;
}

/** Shows its colour whatever the light. */
export function glowing(color: RGB, fields: Look = {}): MaterialPBR {
  const emission = { emissionColor: new Vector3(...color), emissionMultiplier: 1, reflectivityValue: 0 };
  // The caller's fields come last, so they win over the black base colour and the emission.
  return pbr({ color: [0, 0, 0], ...emission, ...fields });
}

/** A texture from a function of the pixel, where y = 0 is the top row. */
export function pixelTexture(width: number, height: number, getRGBA: (x: number, y: number) => number[]) {
  const data = new Uint8ClampedArray(4 * width * height);
  // With a width of 4, i = 5 is pixel (1, 1) and fills bytes 20 to 23.
  for (let i = 0; i < width * height; i++) data.set(getRGBA(i % width, Math.floor(i / width)), 4 * i);
  const pixels: PixelBuffer = { width, height, data };
  return Object.assign(new TestTexture(), { getTextureData: () => pixels, getOriginalSize: () => pixels });
}
