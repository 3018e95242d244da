import type { ReactNode } from "react";
import screens from "../preview.css?inline";
import theme from "./theme.css?inline";

/** Gives its contents the dashboard's look. The styles lie inside it, so they also apply in a shadow root. */
export function DashboardVuzThemeProvider({ children }: { readonly children: ReactNode }) {
  return (
    <div className="dashboard-theme">
      <style>{theme + screens}</style>
      {children}
    </div>
  );
}
