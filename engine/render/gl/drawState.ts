/** The GL constants of the depth comparisons. */
export const DEPTH_FUNCTIONS = { less: 0x201, equal: 0x202, lequal: 0x203, always: 0x207 } as const;
export type DepthTest = keyof typeof DEPTH_FUNCTIONS;

/** The GL constants of the blend factors. */
export const BLEND_FACTORS = {
  zero: 0,
  one: 1,
  srcColor: 0x300,
  oneMinusSrcColor: 0x301,
  srcAlpha: 0x302,
  oneMinusSrcAlpha: 0x303,
  dstAlpha: 0x304,
  oneMinusDstAlpha: 0x305,
  dstColor: 0x306,
} as const;
type Factor = keyof typeof BLEND_FACTORS;

export type Blend = readonly [srcRGB: Factor, dstRGB: Factor, srcAlpha: Factor, dstAlpha: Factor];

export const BLEND = {
  /** Into the HDR image, whose alpha is the share of the background that still shows. */
  over: ["srcAlpha", "oneMinusSrcAlpha", "zero", "oneMinusSrcAlpha"],
  /** Into the canvas, whose alpha is coverage. */
  overlay: ["srcAlpha", "oneMinusSrcAlpha", "one", "oneMinusSrcAlpha"],
  additive: ["one", "one", "one", "one"],
  premultiplied: ["one", "oneMinusSrcAlpha", "one", "oneMinusSrcAlpha"],
} as const satisfies Record<string, Blend>;

export type Cull = "back" | "front";

/**
 * Caps of clipping planes take two steps: "count" sums back faces minus front faces of the cut solids, and "inside"
 * draws only where that sum is 1. "mark" does the same, and "marked" then draws only where that passed the depth test.
 */
export type Stencil = "count" | "inside" | "mark" | "marked";

/** The fixed-function state of a draw. What is missing is off, except for depth writes. */
export interface DrawState {
  readonly depthTest?: DepthTest | null;
  readonly depthWrite?: boolean;
  readonly blend?: Blend | null;
  readonly cull?: Cull | null;
  readonly stencil?: Stencil | null;
  /** Factor and units in one: -1 lets triangles win over what lies at the same depth, 1 lets them lose. */
  readonly polygonOffset?: number;
}

export const NO_TESTS: DrawState = {};
