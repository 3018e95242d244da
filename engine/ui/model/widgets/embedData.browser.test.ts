/*
 * Checks in a real browser what an embed keeps of its markup and which addresses a frame may load.
 * The first test puts cleaned and raw markup into the page and compares which handlers fire. The
 * others look at the stored settings, the changes they report and the result of `toFrameUrl`.
 */
import { expect, it, onTestFinished } from "vitest";
import { toFrameUrl } from "../frameUrl";
import { recordElementChanges } from "../testing/testElements";
import { EmbedData } from "./embedData";

/** Each would call `ran` when the page takes it as it is. */
const HOSTILE = [
  '<script>ran("script")</script>',
  '<iframe src="javascript:parent.ran(1)"></iframe>',
  '<iframe src="java&#10;script:parent.ran(2)"></iframe>',
  '<iframe srcdoc="<script>parent.ran(3)</script>"></iframe>',
  '<iframe onload="ran(4)"></iframe>',
  '<embed src="javascript:ran(5)">',
  '<div><img src="x:" onerror="ran(6)"><svg onload="ran(7)"></svg></div>',
  '<object data="javascript:ran(8)"></object>',
];

it("runs nothing out of its markup", async () => {
  const runs: unknown[] = [];
  const controlRuns: unknown[] = [];
  // `ran` and `control` have to be globals, because the markup calls them by name, partly through
  // `parent` from inside a frame.
  Object.assign(window, { ran: (what: unknown) => runs.push(what) });
  Object.assign(window, { control: (what: unknown) => controlRuns.push(what) });
  const { settings } = new EmbedData();
  settings.code = HOSTILE.join("");
  const host = document.body.appendChild(document.createElement("div"));
  // Registered before the first expectation, so the host leaves the page even when the test fails.
  onTestFinished(() => host.remove());
  // The raw markup comes second, so the cleaned one has had its turn when that has run.
  for (const markup of [settings.code, HOSTILE.join("").replaceAll("ran(", "control(")])
    host.appendChild(document.createElement("div")).innerHTML = markup;
  // Proves that the raw markup does run here; otherwise an empty `runs` would say nothing.
  // "script" isn't awaited, as script elements set through `innerHTML` don't execute.
  await expect.poll(() => controlRuns).toEqual(expect.arrayContaining([1, 2, 3, 4, 6]));
  expect(runs).toEqual([]);
});

it("keeps frames, and both of its sources", () => {
  const widget = new EmbedData();
  const { settings } = widget;
  const takeChanges = recordElementChanges(widget);
  const frame = '<iframe src="https://shop.example/"></iframe>';
  settings.code = `<p>Hello <b>you</b></p><script>1</script>${frame}`;
  settings.code = `<p>Hello <b>you</b></p>${frame}`;
  settings.url = "javascript:alert(1)";
  settings.type = "code";
  // Four assignments give three changes: the second markup is the same as the first once cleaned,
  // so it isn't reported.
  expect(takeChanges()).toEqual(["SETTINGS", "SETTINGS", "SETTINGS"]);
  const clone = widget.clone().settings;
  expect([clone.code, clone.url, clone.type]).toEqual([`Hello you${frame}`, "javascript:alert(1)", "code"]);
});

it.each([
  ["https://shop.example/a?b#c", "https://shop.example/a?b#c"],
  [" HTTP://shop.example ", "HTTP://shop.example"],
  ["//shop.example/a", "https://shop.example/a"],
  ["javascript:alert(1)", ""],
  [" java\nscript:alert(1)", ""],
  ["data:text/html,<script>1</script>", ""],
  ["blob:https://shop.example/1", ""],
  ["shop.example", ""],
  ["", ""],
])("lets a frame load %o as %o", (text, url) => {
  // Only http and https addresses pass, trimmed but otherwise as typed; one that starts with two
  // slashes gets https, and the rest become empty.
  expect(toFrameUrl(text)).toBe(url);
});
