import type { ReactNode } from "react";
import screens from "../preview.css?inline";
import { componentsOverride } from "./componentsOverride";
import { createTheme, type ThemeMode, toCssVariables } from "./dashboardTheme";
import controls from "./theme.css?inline";
import { useMediaQuery } from "./useMediaQuery";

/** The page's color scheme; the user's where the page supports both. */
function usePageMode(): ThemeMode {
  const prefersDark = useMediaQuery("(prefers-color-scheme: dark)");
  const schemes = getComputedStyle(document.documentElement).colorScheme;
  return schemes.includes("dark") && (prefersDark || !schemes.includes("light")) ? "dark" : "light";
}

/** Gives its contents the dashboard's look, dark on a dark page. The styles lie inside it, so they also apply in a shadow root. */
export function DashboardVuzThemeProvider({ children }: { readonly children: ReactNode }) {
  const mode = usePageMode();
  const theme = createTheme(mode);
  const { baseline, ...overrides } = componentsOverride(theme);
  return (
    <div className="dashboard-theme" style={{ colorScheme: mode, ...toCssVariables(theme) }}>
      <style>{`${baseline} ${controls} .dashboard-theme { ${Object.values(overrides).join("\n")} } ${screens}`}</style>
      {children}
    </div>
  );
}
