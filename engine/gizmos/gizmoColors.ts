/*
 * Builds the palettes of the handles from the shared colour constants, once, when the module
 * loads. A palette maps colour keys to vectors with alpha.
 */
import { constants } from "../core/constants";
import { type Color, Vector4 } from "../core/math";

export type ColorKey = "base" | "light" | "white" | "transparent";
/** Red, green, blue and alpha. A key that ends in "_line" colours lines instead of faces. */
export type ColorSet = { readonly [Key in ColorKey | `${ColorKey}_line`]?: Vector4 };

const { COLOR } = constants;
const rgba = ({ r, g, b }: Color, alpha = 1) => new Vector4(r, g, b, alpha);

function createSet(base: Color, light: Color, more?: ColorSet): ColorSet {
  // The order decides what wins: `more` can replace base and light, but not transparent, which
  // comes after it and stays black with alpha 0.
  return { base: rgba(base), light: rgba(light), ...more, transparent: rgba(COLOR.BLACK, 0) };
}

export const gizmoColors = {
  RED: createSet(COLOR.GIZMO_RED, COLOR.GIZMO_LIGHT_RED),
  GREEN: createSet(COLOR.GIZMO_GREEN, COLOR.GIZMO_LIGHT_GREEN),
  BLUE: createSet(COLOR.GIZMO_BLUE, COLOR.GIZMO_LIGHT_BLUE),
  GREY: createSet(COLOR.GIZMO_GREY, COLOR.GIZMO_LIGHT_GREY),
  PURPLE: createSet(COLOR.QELT_PURPLE, COLOR.GIZMO_GREY, {
    base_line: rgba(COLOR.QELT_PURPLE),
    white: rgba(COLOR.WHITE),
  }),
  PIVOT: createSet(COLOR.GIZMO_GREY, COLOR.GIZMO_LIGHT_GREY, { white: rgba(COLOR.WHITE, 0.2) }),
} as const;
