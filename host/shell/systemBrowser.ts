import { spawn } from "node:child_process";
import { appendFileSync } from "node:fs";
import { BrowserStartError } from "./hostShell";

/** The command that opens a URL in the system browser. */
const OPENERS: Partial<Record<NodeJS.Platform, readonly [string, ...string[]]>> = {
  darwin: ["open"],
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
};

/** An opener fails at once, if it does; one that became the browser runs for as long as that. */
const FAILURE_MS = 3000;

/** Resolves once the URL is handed over; with a log file, appends the URL to it instead. */
export async function openInSystemBrowser(url: string, log: string | undefined): Promise<void> {
  if (log) {
    appendFileSync(log, `${url}\n`);
    return;
  }
  const [program, ...args] = OPENERS[process.platform] ?? ["xdg-open"];
  const opener = spawn(program, [...args, url], { detached: true, stdio: "ignore" });
  opener.unref();
  await new Promise<void>((resolve, reject) => {
    const fail = () => reject(new BrowserStartError(url));
    opener.once("error", fail).once("exit", (code) => (code === 0 ? resolve() : fail()));
    setTimeout(resolve, FAILURE_MS).unref();
  });
}
