/*
 * Gives `parseDrawing` and `isAffordableUrl` small drawings that would be costly to draw or can't
 * be measured, and expects a refusal from the markup alone. The helpers build chains and lists
 * whose cost comes from multiplication, not from file size. The last test covers the other
 * outcome, where `parseDrawing` repairs a drawing instead of refusing it.
 */
import { expect, it } from "vitest";
import { isAffordableUrl, parseDrawing } from "./drawingCost";

const svg = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">${content}</svg>`;
const toDataUrl = (markup: string) => `data:image/svg+xml;base64,${btoa(markup)}`;
/** Each of the parts contains two references to the previous one. */
const doubling = (tag: string, reference: string, count = 24) =>
  Array.from(
    { length: count },
    (_, i) => `<${tag} id="n${i + 1}">${`<rect ${reference.replace("#", `#n${i}`)}/>`.repeat(2)}</${tag}>`,
  ).join("");
/**
 * Each group copies the previous one twice, so the 24th stands for 2 ** 24, or about 16.8 million,
 * copies of `n0`.
 */
const uses = doubling("g", 'href="#"').replaceAll("<rect", "<use");
/**
 * Cheap alone, costly when multiplied: a path with 202 numbers may show a marker of 301 elements
 * at each, about 60,800 in all.
 */
const manyRects = "<rect/>".repeat(300);

it.each([
  ["copies of copies", `<rect id="n0"/>${uses}`],
  ["prefixed links", `<rect id="n0"/>${uses.replaceAll("href", "xlink:href")}`],
  ["masks in masks", doubling("mask", 'mask="url(#)"')],
  ["patterns in inline styles", doubling("pattern", `style="fill: URL( '#' )"`)],
  [
    "filters in an escaped function",
    doubling("filter", 'filter="u\\72l(\\23 #)"').replaceAll("\\23 #", "\\23 "),
  ],
  [
    "animated references",
    doubling("mask", "><set attributeName='mask' to='url(#)'/").replaceAll("'//>", "'/></rect>"),
  ],
  [
    "masks in a style sheet",
    `<style>${Array.from({ length: 24 }, (_, i) => `.c${i + 1} { mask: url(#n${i}) }`).join("")}</style>
    ${Array.from({ length: 24 }, (_, i) => `<mask id="n${i}">${`<rect class="c${i}"/>`.repeat(2)}</mask>`).join("")}`,
  ],
  ["many namespaces", `<g ${Array.from({ length: 200 }, (_, i) => `xmlns:p${i}="urn:${i}"`).join(" ")}/>`],
  [
    "markers at each corner",
    `<marker id="m">${manyRects}</marker><g marker-mid="url(#m)"><path d="M0 0${"h1".repeat(200)}"/></g>`,
  ],
  [
    "a pattern that a group hands on",
    `<pattern id="p">${manyRects}</pattern><g fill="url(#p)">${manyRects}</g>`,
  ],
  [
    "copies of an embedded drawing",
    `<image id="i" href="${toDataUrl(svg(manyRects))}"/>${'<use href="#i"/>'.repeat(200)}`,
  ],
  [
    "an embedded drawing that refers to itself",
    `<image href="${toDataUrl(svg('<g id="a"><use href="#a"/></g>'))}"/>`,
  ],
  ["an embedded style sheet", '<style>@import "data:text/css,*{mask:url(%23m)}"</style>'],
  [
    "a chain of references",
    Array.from({ length: 600 }, (_, i) => `<use id="u${i}" href="#u${i + 1}"/>`).join(""),
  ],
])("refuses %s before anything draws them", (_, content) => {
  const start = performance.now();
  // The wording matters: a syntax error from a slipped replacement in the markup shouldn't count
  // as a refusal.
  expect(() => parseDrawing(svg(content))).toThrow(/The drawing|A drawing/);
  // The same content as a percent-encoded data URL, where a loop is an error because the drawing
  // can't be changed.
  expect(isAffordableUrl(`data:image/svg+xml,${encodeURIComponent(svg(content))}`)).toBe(false);
  // The limit covers both calls. Following every path of a doubling chain would take millions of
  // visits, so costs have to be remembered per element.
  expect(performance.now() - start).toBeLessThan(5000);
});

it("refuses references that an XML entity hides", () => {
  const markup = svg(
    `<rect id="n0"/>${uses.replaceAll("<use", "&u;<use").replaceAll("&u;<use href", "&u; href")}`,
  );
  // The markup declares no entity `u`, so the parser itself rejects it, with a text that depends
  // on the browser.
  expect(() => parseDrawing(markup)).toThrow();
});

it("takes out references that lead back to themselves, and keeps all others", () => {
  // None of these leads back to itself: `#` names no element, `#a` stands outside `url()`, and the
  // gradient and `b` are referred to without a cycle.
  const kept =
    '<a href="#"/><linearGradient id="g"/><rect id="b" fill="url(#g)" style="fill: #a"/><use href="#b"/>';
  const loop = (link: string) =>
    `<g id="a"><use href="${link}"/></g><pattern id="p"><path fill="${link}"/></pattern>${kept}`;
  // The group then contains a copy of itself, and the pattern a path filled with that same
  // pattern.
  const { innerHTML } = parseDrawing(svg(loop("#a").replace('fill="#a"', 'fill="url(#p)"')));
  // Serialising the children adds namespace declarations that the source markup doesn't have.
  expect(innerHTML.replaceAll(/ xmlns="[^"]*"/g, "")).toBe(loop("none"));
});
