/*
 * Checks that the image component shows its fallback for pictures that are small to send but
 * ruinous to draw. Each test puts harmless and costly sources side by side, waits until the
 * harmless one is marked as loaded and then counts the fallbacks.
 */
import { encode } from "fast-png";
import { createRoot } from "react-dom/client";
import { expect, it } from "vitest";
import { page } from "vitest/browser";
import { toBase64 } from "../../shared/base64";
import { FadeInImage } from "./FadeInImage";

function makePng(side: number): string {
  // One bit for each pixel, so the side must be a multiple of 8. A side of 20,000 gives 50,000,000
  // bytes, which are all zero and therefore compress to a short URL.
  const data = new Uint8Array((side * side) / 8);
  const png = encode({ width: side, height: side, depth: 1, channels: 1, data }, { zlib: { level: 9 } });
  return `data:image/png;base64,${toBase64(png)}`;
}

it("shows no picture that would take gigabytes to decode", { timeout: 30_000 }, async () => {
  const huge = makePng(20_000);
  expect(huge.length).toBeLessThan(100_000);
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  root.render(
    <>
      <FadeInImage src={makePng(64)} fallback="small" />
      {Array.from("abcdef", (key) => (
        <FadeInImage key={key} src={huge} fallback="huge" />
      ))}
    </>,
  );
  await expect.poll(() => document.querySelectorAll("img[data-loaded]").length).toBe(1);
  await expect.poll(() => page.getByText("huge").all().length).toBe(6);
  expect(page.getByText("small").all()).toEqual([]);
  root.unmount();
});

it("shows no drawing whose copies of copies would stop the page", async () => {
  // Each group uses the one before it twice, so the number of paths doubles at every step: 40
  // short groups stand for 2^40 copies, about a million million.
  const parts = Array.from(
    { length: 40 },
    (_, i) => `<g id="a${i + 1}">${`<use href="#a${i}"/>`.repeat(2)}</g>`,
  );
  // URL parsing strips the leading space, so the browser still takes these as data URLs. The quick
  // drawing is empty and has to load.
  const [quick, endless] = ["", `<g id="a0"><path/></g>${parts.join("")}`].map(
    (content) =>
      ` data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">${content}</svg>`)}`,
  );
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  root.render([quick, endless].map((src) => <FadeInImage key={src} src={src} fallback="left out" />));
  await expect.poll(() => document.querySelectorAll("img[data-loaded]").length).toBe(1);
  expect(page.getByText("left out").all()).toHaveLength(1);
  root.unmount();
});
