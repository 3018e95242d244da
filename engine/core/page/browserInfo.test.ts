/*
 * Runs five `BrowserInfo` probes against a stubbed `navigator` and compares the names of those
 * that return true, joined in the order of `probes`.
 */
import { afterEach, expect, it, vi } from "vitest";
import { BrowserInfo } from "./browserInfo";

afterEach(() => vi.unstubAllGlobals());

const SAFARI = "Version/17.0 Safari/605.1.15";

// The Mac and the tablet share one user agent, and only the touch points separate them. An iPhone
// also counts as macOS, because "like Mac OS X" matches `/mac/i`.
it.each([
  ["a Mac", `(Macintosh; Intel Mac OS X) ${SAFARI}`, 0, "isSafari isMacOS"],
  [
    "a tablet that calls itself a Mac",
    `(Macintosh; Intel Mac OS X) ${SAFARI}`,
    5,
    "isSafari isTouchAvailable isIOS isMacOS",
  ],
  ["an iPhone", `(iPhone; like Mac OS X) ${SAFARI}`, 5, "isSafari isMobile isTouchAvailable isIOS isMacOS"],
  [
    "another browser on it",
    "(iPhone; like Mac OS X) CriOS/120 Safari/604",
    5,
    "isMobile isTouchAvailable isIOS isMacOS",
  ],
  ["a PC", "(Windows NT 10.0) Chrome/128.0 Safari/537.36", 0, ""],
])("knows %s", (_device, userAgent, maxTouchPoints, expected) => {
  vi.stubGlobal("navigator", { userAgent, maxTouchPoints });
  const probes = ["isSafari", "isMobile", "isTouchAvailable", "isIOS", "isMacOS"] as const;
  expect(probes.filter((probe) => BrowserInfo[probe]()).join(" ")).toBe(expected);
});
