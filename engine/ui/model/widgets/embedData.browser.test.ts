import { expect, it } from "vitest";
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
  Object.assign(window, { ran: (what: unknown) => runs.push(what) });
  const show = async (markup: string) => {
    const host = document.createElement("div");
    document.body.append(host);
    host.innerHTML = markup;
    await new Promise((resolve) => setTimeout(resolve, 300));
    host.remove();
    return runs.splice(0);
  };
  expect((await show(HOSTILE.join(""))).length).toBeGreaterThan(3);
  const { settings } = new EmbedData();
  settings.code = HOSTILE.join("");
  expect(await show(settings.code)).toEqual([]);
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
  expect(toFrameUrl(text)).toBe(url);
});
