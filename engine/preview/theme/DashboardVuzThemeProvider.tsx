import type { ReactNode } from "react";
import screens from "../preview.css?inline";
import theme from "./theme.css?inline";

/** Gives its contents the dashboard's look, dark on a dark page. The styles lie inside it, so they also apply in a shadow root. */
export function DashboardVuzThemeProvider({ children }: { readonly children: ReactNode }) {
  const isDark = getComputedStyle(document.documentElement).colorScheme === "dark";
  return (
    <div className="dashboard-theme" data-mode={isDark ? "dark" : "light"}>
      <style>{theme + screens}</style>
      {children}
    </div>
  );
}
