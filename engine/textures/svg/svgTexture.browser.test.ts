/*
 * Loads small handmade SVG files through SVGTexture and createValidSVGElement in a real browser,
 * and checks drawn sizes, errors, view boxes and what sanitising leaves. Nothing is mocked, so the
 * browser itself parses, decodes and draws. The last test puts its drawing into the test page,
 * which is therefore emptied after each test.
 */
import { afterEach, expect, it } from "vitest";
import { SCENE_LIMITS, SceneBudget } from "../../core/limits/sceneBudget";
import { createValidSVGElement } from "./createValidSVGElement";
import { SVGTexture } from "./svgTexture";

const createSvg = (attributes: string, content = "") =>
  new Blob([`<svg xmlns="http://www.w3.org/2000/svg" ${attributes}>${content}</svg>`]);

// The longer side gets the resolution and the other is rounded up: 100 by 300 at 1000 gives
// ceil(1000 * 100 / 300) = 334. At -1 the file's own size counts, capped at 8192, so 40000 by 10
// becomes 8192 by ceil(2.048) = 3. With no size, -1 gives 300 by 150, and undefined selects the
// default 1024 as a square.
it.each([
  ['width="200" height="100"', 1024, 1024, 512],
  ['width="200" height="100"', -1, 200, 100],
  ['width="200" height="100"', 50, 50, 25],
  ['width="100" height="300"', 1000, 334, 1000],
  ['viewBox="0 0 20 10"', 512, 512, 256],
  ['width="40000" height="10"', -1, 8192, 3],
  ['width="4000" height="1"', 1e9, 8192, 3],
  ["", -1, 300, 150],
  ["", undefined, 1024, 1024],
])("draws a drawing with %s at resolution %s", async (attributes, resolution, width, height) => {
  const texture = new SVGTexture(createSvg(attributes), "a", null, resolution);
  await texture.load();
  expect(texture.getImageData()).toMatchObject({ width, height });
});

it("fails for files without a drawing", async () => {
  const texture = new SVGTexture(new Blob(["<p>text</p>"]), "a");
  await expect(texture.load()).rejects.toThrow('The file of "a" holds no SVG drawing');
  expect([texture.isReady(), texture.getSvgElement()]).toEqual([false, null]);
});

it("gives up on a drawing that takes too long, while the page goes on", async () => {
  const mask = '<mask id="m"><rect width="9" height="9" fill="#fff"/></mask>';
  // Each rectangle is masked separately, at 4096 by 4096 pixels, which has to outlast the limit in
  // checkDrawingTime.
  const masked = '<rect width="9" height="9" mask="url(#m)"/>'.repeat(2000);
  const texture = new SVGTexture(createSvg('viewBox="0 0 9 9"', mask + masked), "a", null, 4096);
  const pixels = new SceneBudget("pixels");
  texture.joinBudget(pixels);
  let [longest, last] = [0, performance.now()];
  // A blocked main thread delays the ticks, so the longest gap between two shows how long the page
  // was stuck.
  const timer = setInterval(() => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  }, 10);
  await expect(texture.load()).rejects.toThrow("takes too long to draw");
  clearInterval(timer);
  expect([texture.isReady(), longest < 3000]).toEqual([false, true]);
  // A new owner gets the whole limit only if the texture holds nothing: the time check throws
  // before requirePixels.
  expect(pixels.claim({}, SCENE_LIMITS.pixels)).toBe(SCENE_LIMITS.pixels); // none is taken
});

it("puts a view box around drawings that have none", async () => {
  const drawing = '<rect x="10" y="20" width="200" height="100"/>';
  const measured = await createValidSVGElement(createSvg("", drawing));
  expect(measured.getAttribute("viewBox")).toBe("10 20 200 100");
  const kept = await createValidSVGElement(createSvg('viewBox="0 0 5 5"', drawing));
  expect(kept.getAttribute("viewBox")).toBe("0 0 5 5");
  await expect(createValidSVGElement(createSvg(""))).rejects.toThrow(
    "Unable to load SVG because it doesn't contain proper size. Try another app to regenerate your file.",
  );
  await expect(createValidSVGElement(new Blob())).rejects.toThrow(
    "SVG element failed to load. It may be corrupted or not present at all.",
  );
});

/**
 * The semicolon in the quoted URL must not end the import early, the escaped r must not spell url,
 * and cutting out the second import must not join u and rl.
 */
const STYLE = `@import "https://outside.example/a;b.css"; .a { fill: red } .b { mask: u\\72l(x) }
  .c { fill: image-set("data:,a" 1x, "https://outside.example/f" 2x) } .d { fill: u@import;rl(split) }`;

/**
 * What runs would leave its mark in window.ran. The data URL of the first use element would pass
 * removeOutsideLinks, so DOMPurify has to drop it.
 */
const HOSTILE = `
  <style>${STYLE}</style>
  <script>window.ran = "script"</script>
  <foreignObject><iframe src="javascript:parent.ran = 'frame'"></iframe><img src="x" onerror="window.ran = 'image'"/></foreignObject>
  <set attributeName="onmouseover" to="window.ran = 'set'"/>
  <a href="javascript:window.ran = 'link'"><rect class="a" width="10" height="10" onload="window.ran = 'rect'"/></a>
  <image href="https://outside.example/d.png" onerror="window.ran = 'svg image'"/>
  <image href="data:image/png;base64,iVBORw0KGgo=" width="1" height="1"/>
  <use href="data:image/svg+xml,%3Csvg id='x' onload='window.ran=1' xmlns='http://www.w3.org/2000/svg'/%3E#x"/>
  <g id="part"><path fill="url(#gradient)" stroke="url(https://outside.example/e)" d="M0 0h9"/></g>
  <use href="#part"/>`;

afterEach(() => {
  document.body.replaceChildren();
});

it("gives the page nothing of a drawing that runs or loads something", async () => {
  const file = createSvg(`onload="window.ran = 'svg'"`, HOSTILE);
  // Without a view box, a copy goes into the page to be measured, and that must not run anything
  // either.
  await createValidSVGElement(file);
  const texture = new SVGTexture(file, "a");
  await texture.load();
  const svg = texture.getSvgElement() as SVGSVGElement;
  // Appending the element itself would move the one that the texture keeps.
  document.body.append(svg.cloneNode(true));
  document.querySelector("a")?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  // Load and error events come after the append, so they need time to fire.
  await new Promise((resolve) => setTimeout(resolve, 100));

  expect((window as { ran?: unknown }).ran).toBeUndefined();
  expect(svg.outerHTML).not.toMatch(/script|outside|onload|onerror|foreignobject|iframe/i);
  expect(svg.querySelector("style")?.textContent).toBe(
    "  .a { fill: red } .b { mask: u72l(x) }\n  .c { fill: none} .d { fill: u rl(split) }",
  );
  // The link and the outside image are absent because they have lost their href.
  expect([...svg.querySelectorAll("[href], path")].map(({ outerHTML }) => outerHTML)).toEqual([
    '<image href="data:image/png;base64,iVBORw0KGgo=" width="1" height="1"></image>',
    '<path fill="url(#gradient)" stroke="none" d="M0 0h9"></path>',
    '<use href="#part"></use>',
  ]);
  expect(texture.getBlob()).toBe(file);
});
