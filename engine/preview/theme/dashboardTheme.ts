/** In pixels. */
export const DashboardVuzThemeVariables = {
  spacing: 8,
  gridGap: 16,
  memberImageSize: 32,
  iconFontSize: 24,
} as const;

/**
 * The one choice that `createTheme` starts from. The theme keeps it as `palette.mode`, and
 * `isDark` reads it back from there.
 */
export type ThemeMode = "light" | "dark";

// biome-ignore format: a scale
const grey = {
  100: "#f3f4f6", 200: "#e5e7eb", 300: "#d1d5db", 400: "#9ca3af", 500: "#6b7280",
  600: "#4b5563", 700: "#374151", 800: "#1f2937", 900: "#111827",
} as const;

/**
 * Builds a new theme on each call, with every choice between light and dark made here. In dark
 * mode the text takes the light end of the grey scale, 100 and 400 instead of 900 and 600, because
 * the paper turns to grey 900. The success and warning colours are the same in both modes.
 */
export function createTheme(mode: ThemeMode) {
  const dark = mode === "dark";
  return {
    palette: {
      mode,
      primary: { main: dark ? "#7575f5" : "#5b5bf0", 600: "#4747d8" },
      secondary: { main: grey[dark ? 100 : 900] },
      error: { main: dark ? "#f0566f" : "#d92d4b", 600: "#b91c3a" },
      success: { main: "#15803d", 700: "#166534" },
      warning: { main: "#c2570c", 500: "#a84a0a" },
      grey,
      text: { primary: grey[dark ? 100 : 900], secondary: grey[dark ? 400 : 600] },
      common: { white: "#fff", black: "#000" },
      paper: dark ? grey[900] : "#fff",
      contained_dark_hover: grey[700],
    },
    /** By level. */
    shadows: [
      "none",
      "0 1px 3px rgb(0 0 0 / 0.16)",
      `0 0 0 0.5px ${dark ? grey[600] : "rgb(0 0 0 / 0.08)"}, 0 8px 28px rgb(0 0 0 / 0.14)`,
    ],
    // Turns layout units of 8 pixels into a CSS length, so `spacing(2)` gives "16px" and
    // `spacing(0.5)` gives "4px".
    spacing: (units: number) => `${units * DashboardVuzThemeVariables.spacing}px`,
    typography: { fontFamily: '"Inter Variable", Inter, system-ui, sans-serif' },
  };
}

/**
 * Derived from the return value, so a key added to `createTheme` is typed here without a second
 * declaration.
 */
export type DashboardTheme = ReturnType<typeof createTheme>;

export const isDark = (theme: DashboardTheme): boolean => theme.palette.mode === "dark";

/** The variables that the style sheets read. */
export function toCssVariables(theme: DashboardTheme): Record<`--${string}`, string> {
  const { palette } = theme;
  // The pixel counts get their unit here, because CSS inserts a custom property as it stands and a
  // bare number is no valid length.
  return {
    "--primary": palette.primary.main,
    "--error": palette.error.main,
    "--text": palette.text.primary,
    "--text-secondary": palette.text.secondary,
    "--paper": palette.paper,
    "--neutral": grey[isDark(theme) ? 700 : 100],
    "--line": grey[isDark(theme) ? 700 : 200],
    "--switch-off": grey[400],
    "--shadow": theme.shadows[2],
    "--font-family": theme.typography.fontFamily,
    "--grid-gap": `${DashboardVuzThemeVariables.gridGap}px`,
    "--avatar-size": `${DashboardVuzThemeVariables.memberImageSize}px`,
    "--icon-size": `${DashboardVuzThemeVariables.iconFontSize}px`,
  };
}
