/*
 * Feeds user agents and touch point counts to the device functions through a stubbed `navigator`,
 * which they read at each call.
 */
import { afterEach, expect, it, vi } from "vitest";
import { getARPlatform, getChromeMajorVersion, isAppleVisionPro, isMacOSPlatform } from "./device";

const SAFARI = "AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.0 Safari/605.1.15";
const MAC = `Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) ${SAFARI}`;
const iPhone = (version: string) => `Mozilla/5.0 (iPhone; CPU iPhone OS ${version} like Mac OS X) ${SAFARI}`;
const CHROME = "AppleWebKit/537.36 (KHTML, like Gecko) Chrome/128.0.0.0 Safari/537.36";

afterEach(() => vi.unstubAllGlobals());

// iOS 11_4 parses to 11, below the minimum of 12, so that phone gets "none". The PC's 10 touch
// points change nothing, since the count matters only once the system is "mac os".
it.each([
  ["a phone with Android", `Mozilla/5.0 (Linux; Android 14; Pixel 8) ${CHROME}`, 5, "android"],
  ["a new iPhone", iPhone("17_0"), 5, "ios"],
  ["an old iPhone", iPhone("11_4"), 5, "none"],
  ["a tablet that calls itself a Mac", MAC, 5, "ios"],
  ["a Mac", MAC, 0, "none"],
  ["a PC", `Mozilla/5.0 (Windows NT 10.0; Win64; x64) ${CHROME}`, 10, "none"],
])("knows the AR platform of %s", (_device, userAgent, maxTouchPoints, platform) => {
  vi.stubGlobal("navigator", { userAgent, maxTouchPoints });
  expect(getARPlatform()).toBe(platform);
  expect(isMacOSPlatform()).toBe(userAgent === MAC);
  // Two rows share the `MAC` string, so the touch points decide here, and they must be exactly 5.
  expect(isAppleVisionPro()).toBe(userAgent === MAC && maxTouchPoints === 5);
  expect(getChromeMajorVersion()).toBe(userAgent.includes("Chrome") ? 128 : null);
});
