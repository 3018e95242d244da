import type { QeltTexture } from "../qeltTexture";
import type { TextureFilterSettings } from "./textureFilterSettings";

/** Normal maps are filtered differently, and are flat rather than white while they load. */
export const TextureType = { Color: 0, NormalMap: 1 } as const;
export type TextureType = (typeof TextureType)[keyof typeof TextureType];

/** What a channel of a packed texture takes from its image. `channelCombine.glsl` knows the numbers. */
export const TextureSource = {
  Red: 0,
  Green: 1,
  Blue: 2,
  Alpha: 3,
  Luminance: 4,
  One: 5,
  Half: 6,
  Zero: 7,
} as const;
export type TextureSource = (typeof TextureSource)[keyof typeof TextureSource];

/** An asset as a slot shows it. */
export interface FilteredTexture {
  readonly texture?: QeltTexture | null;
  readonly filters?: TextureFilterSettings | null;
  /** `Color` by default. */
  readonly type?: TextureType;
}

/** One channel of a packed texture. Without an asset, its source is one of the constants. */
export interface Channel extends FilteredTexture {
  readonly source: TextureSource;
  readonly multiplier?: number;
}
export type Channels = readonly [r: Channel, g: Channel, b: Channel, a: Channel];
