/*
 * Checks how `toAbsoluteUrl` resolves paths against a stubbed page location, and which URLs it
 * returns untouched.
 */
import { afterEach, expect, it, vi } from "vitest";
import { toAbsoluteUrl } from "./scriptLoading";

afterEach(() => vi.unstubAllGlobals());

it.each([
  ["https://a.example", "/assets/vendor/x.js", "https://a.example/assets/vendor/x.js"],
  ["https://a.example", "assets/x.js", "https://a.example/assets/x.js"],
  ["https://a.example", "HTTPS://b.example/x.js", "HTTPS://b.example/x.js"],
  ["https://a.example", "blob:https://a.example/1", "blob:https://a.example/1"],
  ["null", "/assets/x.js", "/assets/x.js"],
  [undefined, "/assets/x.js", "/assets/x.js"],
])("on a page of %s resolves %s", (origin, url, expected) => {
  vi.stubGlobal("location", origin && { origin, href: `${origin}/page/index.html` });
  expect(toAbsoluteUrl(url)).toBe(expected);
});
