/*
 * Exercises the DOM helpers on real elements: building and filling markup, then converting lengths
 * between numbers and CSS strings.
 */
import { expect, it } from "vitest";
import { getStyleValue, leftOf, parseHTML, style } from "./dom";

const element = (name: string) => document.createElement(name);

it("builds the first element of an HTML string and fills it with components", () => {
  // Null items and selectors without a match are skipped. Prepended items go in one by one, each
  // before the last, so `em`, `q` ends up as `q`, `em`.
  const root = parseHTML("  <p><b class='name'></b></p><i></i> ", {
    append: {
      "": [element("u"), null, element("s")],
      ".name": { element: () => element("a") },
      ".none": element("q"),
    },
    prepend: { "": [element("em"), element("q")] },
  });
  expect((root as Element).outerHTML).toBe(
    '<p><q></q><em></em><b class="name"><a></a></b><u></u><s></s></p>',
  );
  // The root moves alone into a fragment, which is a parent node but not a parent element.
  expect([root?.parentNode?.childNodes.length, root?.parentElement]).toEqual([1, null]);
});

it("reads and writes lengths", () => {
  const box = element("div");
  box.style.left = style(12);
  expect([leftOf(box), leftOf(null), getStyleValue("1.5rem", "rem"), getStyleValue("auto")]).toEqual([
    12, 0, 15, 0,
  ]);
});
