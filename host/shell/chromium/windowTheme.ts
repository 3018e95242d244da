import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const NAME = "orbiden-manager";
/** The dark theme of each version of GTK. */
const DARK_THEMES = {
  "gtk-3.0": "resource:///org/gtk/libgtk/theme/Adwaita/gtk-dark.css",
  "gtk-4.0": "resource:///org/gtk/libgtk/theme/Default/gtk-dark.css",
};

/**
 * On Linux, a new window shows the background of the user's GTK theme until the browser has drawn, which takes it a
 * second. Writes a theme with the given colour, and returns the variables that make the browser use it.
 */
export function windowTheme(folder: string, color: string): NodeJS.ProcessEnv {
  for (const [version, darkTheme] of Object.entries(DARK_THEMES)) {
    const target = join(folder, "themes", NAME, version);
    mkdirSync(target, { recursive: true });
    const css = `@import url("${darkTheme}");\n.background, .view, entry, textview text { background-color: ${color}; }\n`;
    writeFileSync(join(target, "gtk.css"), css);
  }
  const dataFolders = process.env.XDG_DATA_DIRS || "/usr/local/share:/usr/share";
  return { GTK_THEME: NAME, XDG_DATA_DIRS: `${dataFolders}:${folder}` };
}
