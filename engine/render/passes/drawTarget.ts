import { BLEND, type Blend } from "../gl/drawState";
import type { Uniform } from "../gl/uniform";
import { gammaToLinear } from "../gl/uniformHelpers";

/** Unlit items are drawn into the scene's linear image or, as gizmos, over the finished one. */
export type DrawTarget = "frame" | "overlay";

/** Which of a scene's two lists of a kind is drawn. */
export type Opacity = "opaque" | "transparent";

interface Convention {
  /** Converts a component of a display colour. */
  encode(value: number): number;
  /** What a fragment writes where it covers its pixel without blending. */
  readonly opaqueAlpha: number;
  readonly blend: Blend;
}

/** The alpha of the frame is how much of the background shows; that of the canvas is coverage. */
export const DRAW_TARGETS: Readonly<Record<DrawTarget, Convention>> = {
  frame: { encode: gammaToLinear, opaqueAlpha: 0, blend: BLEND.over },
  overlay: { encode: (value) => value, opaqueAlpha: 1, blend: BLEND.overlay },
};

export type DisplayColor =
  | { readonly r: number; readonly g: number; readonly b: number }
  | { readonly x: number; readonly y: number; readonly z: number };

export function setColor(
  uniform: Uniform,
  color: DisplayColor,
  alpha: number,
  target: DrawTarget = "frame",
): void {
  const { encode } = DRAW_TARGETS[target];
  if ("r" in color) uniform.set(encode(color.r), encode(color.g), encode(color.b), alpha);
  else uniform.set(encode(color.x), encode(color.y), encode(color.z), alpha);
}
