import type { ReactNode } from "react";
import screens from "../preview.css?inline";
import { componentsOverride } from "./componentsOverride";
import { createTheme, toCssVariables } from "./dashboardTheme";
import controls from "./theme.css?inline";

/** Gives its contents the dashboard's look, dark on a dark page. The styles lie inside it, so they also apply in a shadow root. */
export function DashboardVuzThemeProvider({ children }: { readonly children: ReactNode }) {
  const mode = getComputedStyle(document.documentElement).colorScheme === "dark" ? "dark" : "light";
  const theme = createTheme(mode);
  const { baseline, ...overrides } = componentsOverride(theme);
  return (
    <div className="dashboard-theme" style={{ colorScheme: mode, ...toCssVariables(theme) }}>
      <style>{`${baseline} ${controls} .dashboard-theme { ${Object.values(overrides).join("\n")} } ${screens}`}</style>
      {children}
    </div>
  );
}
