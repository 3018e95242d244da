/*
 * Reads drawings from markup, measures and places them, and downloads blobs, all in a real browser
 * because the code needs its parsers, SVG lengths and links. Markup goes through `read`, which
 * wraps it in a blob and returns the parsed root element for a test to inspect. The size and
 * placement functions then work on that element's own values. The download test replaces the click
 * of links for its duration and must restore it.
 */
import { expect, it, vi } from "vitest";
import { downloadBlob } from "./download";
import { createSVGBlobFromSVGElement, readSvgFileAsSVGElement } from "./svgFile";
import { getGeometrySizeAndOrigin, getViewPortSizeInUserUnits } from "./svgSize";

const read = async (markup: string) => {
  // Errors of the reader pass through unchanged, which the test of too many namespaces relies on;
  // only a null result becomes an error here.
  const svg = await readSvgFileAsSVGElement(new Blob([markup]));
  if (svg === null) throw new Error("no drawing");
  return svg;
};

it("reads drawings without running them", async () => {
  const svg = await read(
    `<?xml version="1.0"?><svg width="2in" viewBox="0 0 30 40"><script>window.ran = 1</script><image href="x:y" onerror="window.ran = 1"/></svg>`,
  );
  // Two inches are 2 * 96 = 192 user units. The missing height counts as 100%, which is taken of
  // the view box: 100 / 100 * 40 = 40.
  expect(getViewPortSizeInUserUnits(svg)).toEqual({ width: 192, height: 40 });
  expect("ran" in window).toBe(false);
  const blob = createSVGBlobFromSVGElement(svg);
  expect([blob.type, (await blob.text()).startsWith("<svg xmlns=")]).toEqual([
    "image/svg+xml;charset=utf-8",
    true,
  ]);
  expect(await readSvgFileAsSVGElement(new Blob(["no drawing"]))).toBeNull();
});

it("forgives what HTML allows and XML doesn't", async () => {
  // XML forbids "--" inside a comment and prefixes without a declaration. `layer` and the prefix
  // of the inner element have none and must be given one, while `ink` keeps its own.
  const svg = await read(
    '<svg xmlns:ink="urn:a"><!-- a -- b --><g layer:label="1" ink:label="2" xlink:title="3"><sodipodi:view/></g></svg>',
  );
  expect([svg.querySelector("g")?.getAttribute("layer:label"), svg.innerHTML.includes("<!--")]).toEqual([
    "1",
    false,
  ]);
});

it("reads elements that have the prefix of their namespace", async () => {
  // Unless the prefix is removed first, the HTML parser makes unknown elements of these tags and
  // finds no `svg`.
  const svg = await read(
    '<svg:svg xmlns:svg="http://www.w3.org/2000/svg" width="9"><svg:g><svg:path d="M0 0"/></svg:g></svg:svg>',
  );
  expect([svg.width.baseVal.value, svg.querySelector("g > path")?.getAttribute("d")]).toEqual([9, "M0 0"]);
});

it("reads any number of links whose prefix is declared through an entity, wrongly or not at all", async () => {
  const [space, entity] = ["http://www.w3.org/1999/xlink", "<!DOCTYPE svg [<!ENTITY ns_xlink"];
  const links = '<use xlink:href="#a"/>'.repeat(200);
  // The attributes go on the root and on the group, so a declaration has to be replaced at the
  // root and removed further down as well.
  for (const [head, attributes] of [
    [`${entity} "${space}">]>`, 'xmlns="&ns_svg;" xmlns:xlink="&ns_xlink;"'],
    ["", 'xmlns:xlink="urn:xlink"'],
    ["", 'xlink:own="1"'],
  ]) {
    const svg = await read(`${head}<svg ${attributes}><g ${attributes}>${links}</g></svg>`);
    expect(svg.querySelectorAll('[*|href="#a"]')).toHaveLength(200);
    // The selector above accepts an `href` in any namespace; this one also pins the prefix.
    expect(svg.querySelector("use")?.getAttribute("xlink:href")).toBe("#a");
  }
});

// A prefix is collected from `p5:a` as its first part and from `xmlns:p5` as its second, so both
// forms count towards the limit.
it.each([
  ["used", (i: number) => `p${i}:a=""`],
  ["declared", (i: number) => `xmlns:p${i}="urn:${i}"`],
])("refuses thousands of %s namespaces, which would take minutes to read", async (_, createAttribute) => {
  const parts = Array.from({ length: 8000 }, (_, i) => `<g ${createAttribute(i)}/>`);
  await expect(read(`<svg>${parts.join("")}</svg>`)).rejects.toThrow("too many namespaces");
});

// The viewport is 200 by 200. For "0 0 100 50" the ratios are 0.5 and 0.25: `meet` takes the
// larger, giving a height of 0.5 * 200 = 100, and `slice` the smaller, giving a width of 50. With
// YMin the centre moves from 25 by (100 - 50) / 2 to 50. In the last row the ratios are equal, so
// the alignment has no effect.
it.each([
  ["xMidYMid meet", "0 0 100 50", { size: [100, 100], origin: [50, 25] }],
  ["xMidYMin meet", "0 0 100 50", { size: [100, 100], origin: [50, 50] }],
  ["xMidYMax meet", "0 0 100 50", { size: [100, 100], origin: [50, 0] }],
  ["xMinYMid slice", "0 0 100 50", { size: [50, 50], origin: [25, 25] }],
  ["xMaxYMid slice", "0 0 100 50", { size: [50, 50], origin: [75, 25] }],
  ["xMaxYMid", "10 0 50 100", { size: [100, 100], origin: [10, 50] }],
  ["none", "0 0 100 50", { size: [100, 100], origin: [50, 25], scale: [1, 2] }],
  ["none", "0 0 50 100", { size: [100, 100], origin: [25, 50], scale: [2, 1] }],
  ["xMinYMin", "0 0 100 100", { size: [100, 100], origin: [50, 50] }],
])("places a drawing with %s and the view box %s", async (rule, viewBox, expected) => {
  const svg = await read(
    `<svg width="200" height="200" viewBox="${viewBox}" preserveAspectRatio="${rule}"></svg>`,
  );
  const { size, origin, scale } = getGeometrySizeAndOrigin(
    getViewPortSizeInUserUnits(svg),
    svg.viewBox.baseVal,
    svg.preserveAspectRatio.baseVal,
  );
  // Spreading an undefined scale adds no key, so rows without a scale also check that none is
  // returned.
  expect({
    size: [size.width, size.height],
    origin: [origin.x, origin.y],
    ...(scale && { scale: [scale.x, scale.y] }),
  }).toEqual(expected);
});

// The type's extension is added unless the name already ends with it, hence "a.jpeg.jpg". An
// unknown type adds nothing, and an empty name stays empty.
it.each([
  ["application/zip", "scene", "scene.zip"],
  ["application/zip", "scene.zip", "scene.zip"],
  ["image/jpeg", "a.jpeg", "a.jpeg.jpg"],
  ["image/x-own", "a.own", "a.own"],
  ["image/png", "", ""],
])("downloads a blob of type %s named %s", (type, name, expected) => {
  const names: string[] = [];
  // Keeps the browser from starting a download and records the name that the link has when it is
  // clicked.
  const click = vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    names.push(this.download);
  });
  downloadBlob(new Blob(["a"], { type }), name);
  click.mockRestore();
  expect(names).toEqual([expected]);
  expect(document.querySelector("a")).toBeNull();
});
