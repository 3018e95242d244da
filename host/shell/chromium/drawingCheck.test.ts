/*
 * Checks which SVG contents `isQuickDrawing` accepts, and that huge malformed input still gets an
 * answer in time.
 */
import { expect, it } from "vitest";
import { isQuickDrawing } from "./drawingCheck";

const draw = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;
/**
 * Each group uses the previous one twice, so `a20` alone expands to 2^20, about a million,
 * references to `a0`.
 */
const copies = Array.from(
  { length: 20 },
  (_, i) => `<g id="a${i + 1}"><use href="#a${i}"/><use\nhref="#a${i}"/></g>`,
).join("");

// In the last case, `&#x74;` is a "t" and URL parsing drops the line break `&#10;`, leaving
// `data:`.
it.each([
  ["a plain one", '<path fill="url(#a)" d="M0 0h9v9z"/>&#160;', true],
  ["a few copies", '<g id="a"/><use href="#a"/><use href="#a"/>', true],
  ["a photo", '<image href="data:image/png;base64,AA"/>', true],
  ["copies of copies", copies, false],
  ["copies with a prefix", copies.replaceAll("<use", "<s:use"), false],
  ["a drawing inside", '<image href="da&#x74;&#10;a:image/svg+xml,%3Csvg/>"/>', false],
])("shows %s: %s", (_, content, isQuick) => expect(isQuickDrawing(draw(content))).toBe(isQuick));

it("judges a file of megabytes in time", { timeout: 10_000 }, () => {
  // Repeated 4e6 times, these make 4 to 20 million characters.
  const parts = ["<", "<use ", "&#x", "data:"];
  expect(parts.map((part) => isQuickDrawing(part.repeat(4e6)))).toEqual([false, false, true, false]);
});
