import { execFile } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

/** Registers a command as the handler of a URL scheme. Failures are ignored: the app then only misses deep links. */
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

/** The desktop also takes the window icon from this entry, whose name matches the window class. */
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
 * Quotes an argument for the Exec key, then escapes it for the file. Plain arguments stay unquoted, since some
 * parsers treat quotes as part of the program's name.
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
