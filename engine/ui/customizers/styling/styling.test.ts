/*
 * Checks the pure string functions behind the styling: colours, font weights, alignments, quoted
 * names and the rewriting of custom CSS. They need no widget or document, so each case is just an
 * input and its exact output, down to the blanks.
 */
import { expect, it } from "vitest";
import { colorWithOpacity, getFlexAlignment, parseFontWeight, toCssString } from "./cssValues";
import { rewriteCustomCss } from "./customCss";

// 0.062 × 255 is 15.81 and rounds to 16, hex 10, the smallest value with two digits. Below that,
// 00 is expected.
it.each([
  [0.05, "00"],
  [0.062, "10"],
  [0.5, "80"],
  [1, "ff"],
])("writes the opacity %d as %s", (opacity, alpha) => {
  expect(colorWithOpacity("#ff0000", opacity)).toBe(`#ff0000${alpha}`);
});

it.each([
  ["Bold Italic", "italic", "700"],
  ["700italic", "italic", "700"],
  ["Light", "normal", "100"],
  ["Thin", "normal", "400"],
  ["300", "normal", "300"],
])("reads the weight %s", (name, style, weight) => {
  expect(parseFontWeight(name)).toEqual({ style, weight });
});

it("swaps the axes of an alignment in a column", () => {
  expect(getFlexAlignment("RIGHT_TOP", "row")).toEqual({
    justifyContent: "flex-end",
    alignItems: "flex-start",
  });
  expect(getFlexAlignment("LEFT_CENTER", "column")).toEqual({
    justifyContent: "center",
    alignItems: "flex-start",
  });
});

// A quote, a line break or a backslash would end or alter the string, so each is expected as a hex
// escape closed by a blank.
it("keeps a font name inside its quotes", () => {
  expect(toCssString('a"; } body {\n\\')).toBe('"a\\22 ; } body {\\a \\5c "');
});

it.each([
  [".card .title { color: red; }", ":host(.card).title{ color: red !important; }"],
  [
    ".a { opacity: 0.5; top: 0; } .b:hover { top: .5em; }",
    ":host(.a){ opacity: 0.5 !important; top: 0; }:host(.b:hover){ top: .5em; }",
  ],
  [".a{top:0 !important;}.b{top:0;}", ":host(.a){top:0 !important;}:host(.b){top:0;}"],
  [":host(.a) span { top: 0 }", ":host(.a) span { top: 0 }"],
  ["@media (min-width: 1.5em) { .a { top: 0 } }", "@media (min-width: 1.5em) {:host(.a){ top: 0 } }"],
  [
    '/* v1.2; { */.a { background: url(data:a;b); content: ".x {"; }',
    ':host(.a){ background: url(data:a;b) !important; content: ".x {"; }',
  ],
])("rewrites the selectors of %s", (css, expected) => {
  expect(rewriteCustomCss(css)).toBe(expected);
});

// Openings that never close tempt a regular expression to scan to the end from every start, which
// takes quadratic time. The limit catches that.
it.each([
  ["url(", 50_000],
  [".", 200_000],
  ["/*", 100_000],
  ["\"a'", 70_000],
])("rewrites %j, repeated %i times, at once", (part, count) => {
  const start = performance.now();
  rewriteCustomCss(`${part.repeat(count)}\n{`);
  expect(performance.now() - start).toBeLessThan(2000);
});
