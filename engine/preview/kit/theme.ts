/**
 * Holds the design tokens of the kit, the shape of a theme and the default theme built from them.
 * The keys of the colors, font sizes and font weights also serve as names of CSS variables in
 * `QeltThemeProvider`, so renaming one here affects the stylesheet too.
 */
export const colors = {
  c_warning: "#fa6c80",
  c_off_white: "#f7f7f7",
  c_success: "#31d0aa",
  c_almost_black: "#252525",
  c_black: "#000000",
  c_dark_mode_primary: "#9d50ff",
  c_white: "#ffffff",
  c_light_mode_primary: "#6100ff",
  c_almost_white: "#fcfcfc",
  c_primary_red: "#fb3363",
  c_grey: "#595959",
  c_primary_blue: "#18a0fb",
  c_blue: "#545fd9",
  c_primary_green: "#1ed760",
  c_peach: "#ffae93",
  c_secondary_green: "#3ff07e",
  c_mid_grey: "#949494",
  c_secondary_red: "#ff7798",
  c_dark_grey: "#313131",
  c_secondary_blue: "#58bcff",
  c_strong_grey: "#494949",
  c_rounded_buttons_hover_background: "rgba(17, 24, 39, 0.04)",
  c_soft_grey: "#d0d0d0",
  c_light_grey: "#efefef",
} as const;

export const fontSizes = {
  font_size_xsmall: "9px",
  font_size_small: "11px",
  font_size_medium: "13px",
  font_size_large: "14px",
  font_size_xlarge: "18px",
  font_size_xxlarge: "26px",
} as const;
export const fontWeight = {
  font_weight_medium: 700,
  font_weight_small: 600,
  font_weight_xsmall: 400,
} as const;
export const BorderRadius = { xs: "xs", lg: "lg", xlg: "xlg" } as const;
export const BorderRadiusValues = { xs: 4, lg: 20, xlg: 100 } as const;
export const ModalPaddingValues = { xxs: 10, xs: 20, sm: 24, md: 40, lg: 60 } as const;
export const FontFamily = {
  DEFAULT: "Inter, Helvetica, Arial, sans-serif",
  DISPLAY: "Fira Sans, Inter, Helvetica, Arial, sans-serif",
} as const;

/**
 * A theme must have the same keys as the tokens above but may choose other values, since the
 * literal types are widened to strings and numbers.
 */
export interface QeltTheme {
  readonly colors: Readonly<Record<keyof typeof colors, string>>;
  readonly fontSize: Readonly<Record<keyof typeof fontSizes, string>>;
  readonly fontWeights: Readonly<Record<keyof typeof fontWeight, number>>;
  readonly borderRadius: readonly number[];
  /** Icons are on level 1; lists and overlays on level 3. */
  readonly zIndex: readonly number[];
}

/**
 * The radii keep the order of their table, [4, 20, 100], so index 0 is `xs`.
 */
export const defaultTheme: QeltTheme = {
  colors: { ...colors },
  fontSize: { ...fontSizes },
  fontWeights: { ...fontWeight },
  borderRadius: Object.values(BorderRadiusValues),
  zIndex: [0, 1, 100, 1000],
};

/** An alpha of 0 counts as none. */
export function hexToRGB(hex: string, alpha?: number): string {
  // Reads the digit pairs after the "#": "#252525" gives 37, 37, 37. It needs six digits; a short
  // form or an `rgba()` string yields NaN.
  const rgb = [1, 3, 5].map((i) => Number.parseInt(hex.slice(i, i + 2), 16)).join(", ");
  return alpha ? `rgba(${rgb}, ${alpha})` : `rgb(${rgb})`;
}
