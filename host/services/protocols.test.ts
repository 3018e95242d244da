/*
 * Checks the path rules behind the custom schemes with tables of input and expected result, where
 * null means refused; each input is also the message of its assertion, so a failure names its row.
 */
import { expect, test } from "vitest";
import { getZintaraRelativePathFromFileUrl, resolveWithin } from "./protocols";

test("a path is resolved only inside its folder", () => {
  // An absolute path is accepted if it lies in the folder, while "/assets2/c" shares only the
  // first letters with it.
  const cases: [path: string, resolved: string | null][] = [
    ["a/b.png", "/assets/a/b.png"],
    ["a/../b.png", "/assets/b.png"],
    [".", "/assets"],
    ["/assets/c", "/assets/c"],
    ["", null],
    ["../secret", null],
    ["/assets2/c", null],
    ["a\\b", null],
    ["a\0b", null],
  ];
  for (const [path, resolved] of cases) expect(resolveWithin("/assets/", path), path).toBe(resolved);
});

test("engine assets are recognized by their root-absolute path", () => {
  // "%E0%A4%A" ends in an incomplete escape, which can't be decoded.
  const cases: [url: string, path: string | null][] = [
    ["file:///zintara/assets/font/Inter-600.woff", "assets/font/Inter-600.woff"],
    ["file:///C:/zintara/assets/a%20b.png", "assets/a b.png"],
    ["file:///zintara/", null],
    ["file:///app/zintara/assets/a.png", null],
    ["file:///zintara/%E0%A4%A", null],
    ["https://www.orbiden.example/zintara/assets/a.png", null],
    ["not a URL", null],
  ];
  for (const [url, path] of cases) expect(getZintaraRelativePathFromFileUrl(url), url).toBe(path);
});
