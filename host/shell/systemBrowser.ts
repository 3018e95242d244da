import { spawn } from "node:child_process";
import { appendFileSync } from "node:fs";

/** The command that opens a URL in the system browser. */
const OPENERS: Partial<Record<NodeJS.Platform, readonly [string, ...string[]]>> = {
  darwin: ["open"],
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
};

/** Resolves once the opener has started; with a log file, appends the URL to it instead. */
export async function openInSystemBrowser(url: string, log: string | undefined): Promise<void> {
  if (log) {
    appendFileSync(log, `${url}\n`);
    return;
  }
  const [program, ...args] = OPENERS[process.platform] ?? ["xdg-open"];
  const opener = spawn(program, [...args, url], { detached: true, stdio: "ignore" });
  await new Promise((resolve, reject) => opener.once("spawn", resolve).once("error", reject));
  opener.unref();
}
