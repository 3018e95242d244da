/*
 * Guards two properties of the toolkit: its modules can be evaluated where no document exists, and
 * the sprite's cells keep the order of ICON.
 */
import { expect, it } from "vitest";
import { ICON } from "./framework/iconSet";

it("loads the toolkit without a DOM", async () => {
  const modules = import.meta.glob([
    "./{framework,elements,kit,panels,vocabulary}/**/*.ts",
    "./installStyles.ts",
    "!**/*.test.ts",
  ]);
  const loaded = await Promise.all(Object.values(modules).map((load) => load()));
  expect([typeof document, loaded.length > 50]).toEqual(["undefined", true]);
});

it("has a cell of the sprite for each icon, in order", async () => {
  const { default: sprite } = await import("../../assets/images/svg/sprite.svg?raw");
  // The comparison goes by position, so two swapped cells fail even when every id is present.
  expect([...sprite.matchAll(/id="(icon-[\w-]+)"/g)].map(([, id]) => id)).toEqual(Object.values(ICON));
  expect([Object.keys(ICON).length, ICON._1_REGULAR_CHARACTERS, ICON.VIEWTYPE_BBOX]).toEqual([
    372,
    "icon-1_Regular_Characters",
    "icon-viewType-bbox",
  ]);
});
