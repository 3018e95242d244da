import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright";

/** Gives the page a VR headset. It keeps its user agent, by which the app knows that it runs on a desktop. */
export async function emulateHeadset(page: Page): Promise<void> {
  await page.evaluate(
    readFileSync(join(import.meta.dirname, "../../node_modules/iwer/build/iwer.min.js"), "utf8"),
  );
  await page.evaluate(`new IWER.XRDevice({
    ...IWER.metaQuest3,
    userAgent: navigator.userAgent,
    supportedSessionModes: ["inline", "immersive-vr"],
  }).installRuntime({ forceInstall: true })`);
}

/** Runs in a page, whose viewers then fall back to WebGL 1. */
export function refuseWebGL2(): void {
  HTMLCanvasElement.prototype.getContext = new Proxy(HTMLCanvasElement.prototype.getContext, {
    apply: (getContext, canvas, values) =>
      values[0] === "webgl2" ? null : Reflect.apply(getContext, canvas, values),
  });
}
