import { execFile } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

/**
 * Makes the system open links of a scheme by running a command with the link behind it. What the system lacks
 * for that is done without: the app works, and only misses links that come from outside.
 */
export function registerLinkScheme(scheme: string, command: readonly string[], icon?: string): void {
  if (process.platform === "linux") registerDesktopEntry(scheme, desktopEntry(scheme, command, icon));
  else if (process.platform === "win32") registerClass(scheme, command);
}

function registerDesktopEntry(scheme: string, entry: string): void {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), ".local", "share"), "applications");
  const name = `${scheme}.desktop`;
  const path = join(folder, name);
  try {
    if (readFileSync(path, "utf8") === entry) return;
  } catch {
    // There is none yet.
  }
  try {
    mkdirSync(folder, { recursive: true });
    writeFileSync(path, entry);
  } catch {
    return;
  }
  run("xdg-mime", "default", name, `x-scheme-handler/${scheme}`);
  run("update-desktop-database", folder);
}

/** The desktop also takes the picture of the app's windows from here: their class is the entry's name. */
export function desktopEntry(scheme: string, command: readonly string[], icon?: string): string {
  return [
    "[Desktop Entry]",
    "Type=Application",
    "Name=Orbiden Manager",
    `Exec=${command.map(quoteArgument).join(" ")} %u`,
    ...(icon ? [`Icon=${icon.replaceAll("\\", "\\\\")}`] : []),
    "Terminal=false",
    "NoDisplay=true",
    `MimeType=x-scheme-handler/${scheme};`,
    "",
  ].join("\n");
}

/**
 * Quoted first for the command line of an entry, then for the text that holds it. Plain arguments stay bare: some
 * readers of such files take quotes for a part of the program's name.
 */
function quoteArgument(argument: string): string {
  if (/^[\w@:,./+=-]+$/.test(argument)) return argument;
  const quoted = `"${argument.replace(/["`$\\]/g, "\\$&").replaceAll("%", "%%")}"`;
  return quoted.replaceAll("\\", "\\\\");
}

function registerClass(scheme: string, command: readonly string[]): void {
  const key = `HKCU\\Software\\Classes\\${scheme}`;
  const line = [...command, "%1"].map((argument) => `"${argument}"`).join(" ");
  run("reg", "add", key, "/f", "/ve", "/d", `URL:${scheme}`);
  run("reg", "add", key, "/f", "/v", "URL Protocol", "/d", "");
  run("reg", "add", `${key}\\shell\\open\\command`, "/f", "/ve", "/d", line);
}

function run(program: string, ...args: string[]): void {
  execFile(program, args, () => {}).unref();
}
