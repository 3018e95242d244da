import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright";

/** Makes the browser pick a free debugging port and write it to a file in its profile. */
export const ANY_PORT = "0";

const noteIn = (userData: string): string => join(userData, "chromium/DevToolsActivePort");

/** Removes the port file of the previous run. */
export function forgetPort(userData: string): void {
  rmSync(noteIn(userData), { force: true });
}

/** Attaches Playwright to the page of a running shell. */
export async function connectToPage(userData: string): Promise<{ browser: Browser; page: Page }> {
  const [port] = readFileSync(noteIn(userData), "utf8").split("\n");
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const pages = browser.contexts()[0].pages(); // the developer tools may be among them
  return { browser, page: pages.find((page) => page.url().startsWith("http://localhost"))! };
}
