/*
 * Judges each drawing bare and inside three spellings of a data URL; the four verdicts must agree,
 * as the wrapping may not change what is counted.
 */
import { expect, it } from "vitest";
import { isQuickDrawing, isQuickImageUrl } from "./quickDrawing";

const draw = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;
/**
 * Each group doubles the one before it, about a million copies by the last. The estimate is 83 *
 * 3^(40/3), some 190 million, far over the limit.
 */
const copies = Array.from(
  { length: 20 },
  (_, i) => `<g id="a${i + 1}"><use href="#a${i}"/><use\nhref="#a${i}"/></g>`,
).join("");

it.each([
  ["a plain one", '<path fill="url(#a)" d="M0 0h9v9z"/>&#160;', true],
  ["a few copies", '<g id="a"/><use href="#a"/><use href="#a"/>', true],
  ["a photo", '<image href="data:image/png;base64,AA"/>', true],
  ["copies of copies", copies, false],
  ["copies with a prefix", copies.replaceAll("<use", "<s:use"), false],
  ["a drawing inside", '<image href="da&#x74;&#10;a:image/svg+xml,%3Csvg/>"/>', false],
])("shows %s: %s", (_, content, isQuick) => {
  const svg = draw(content);
  // The second URL must escape # and line breaks: a bare # would start the fragment, and the URL
  // parser drops raw line breaks, leaving an uncounted `<usehref`.
  const urls = [
    ` da\nta:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`,
    `data:image/svg+xml,<?xml version="1.0"?>${svg.replace(/[#\n]/g, encodeURIComponent)}`,
    `data:image/svg+xml;base64,${btoa(svg)}`,
  ];
  expect([isQuickDrawing(svg), ...urls.map(isQuickImageUrl)]).toEqual([isQuick, isQuick, isQuick, isQuick]);
});

it("judges a file of megabytes in time", () => {
  const parts = ["<", "<use ", "&#x", "data:"];
  // Only the unfinished escapes pass, as they hold no element and no place to hide one.
  expect(parts.map((part) => isQuickDrawing(part.repeat(4e6)))).toEqual([false, false, true, false]);
});
