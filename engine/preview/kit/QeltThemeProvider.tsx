/*
 * Hands a theme to the kit in two ways: as React context for code that calls `useQeltTheme`, and
 * as CSS variables for the inlined stylesheet.
 */
import { createContext, type ReactNode, useContext } from "react";
import styles from "./kit.css?inline";
import { defaultTheme, hexToRGB, type QeltTheme } from "./theme";

/**
 * Components outside a provider get the default theme.
 */
const ThemeContext = createContext(defaultTheme);

export const useQeltTheme = (): QeltTheme => useContext(ThemeContext);

/** Styles the kit's components inside it. The theme's tokens become CSS variables. */
export function QeltThemeProvider({
  theme = defaultTheme,
  children,
}: {
  readonly theme?: QeltTheme;
  readonly children: ReactNode;
}) {
  const shade = (alpha: number) => hexToRGB(theme.colors.c_almost_black, alpha);
  // React adds no unit to custom properties, so `radius` brings its own: 4 becomes `--radius:
  // 4px`.
  const tokens = {
    ...theme.colors,
    ...theme.fontSize,
    ...theme.fontWeights,
    radius: `${theme.borderRadius[0]}px`,
    z_list: theme.zIndex[3],
    input_shadow: shade(0.3),
    list_shadow: shade(0.25),
    overlay: shade(0.5),
  };
  const variables = Object.fromEntries(Object.entries(tokens).map(([name, value]) => [`--${name}`, value]));
  // `display: contents` gives the wrapper no box, yet its variables are inherited.
  return (
    <ThemeContext value={theme}>
      <div style={{ display: "contents", ...variables }}>
        <style>{styles}</style>
        {children}
      </div>
    </ThemeContext>
  );
}
