/*
 * Checks the numbers, equality and emitted changes of the mapping and filter settings. Emissions
 * are measured by `count`, which listens only while its action runs, so whatever was set up before
 * isn't counted. Each test builds its own settings, and none depends on another.
 */
import { expect, test } from "vitest";
import type { OBJECT_FIT } from "../../core/enums";
import { getFilterString, TextureFilterSettings } from "./textureFilterSettings";
import { TextureMapSettings } from "./textureMapSettings";

/** Counts the changes that an action emits. */
function count(settings: TextureMapSettings | TextureFilterSettings, action: () => void): number {
  let changes = 0;
  const listener = () => changes++;
  (settings as TextureMapSettings).sigChange.connect(listener);
  action();
  (settings as TextureMapSettings).sigChange.disconnect(listener);
  return changes;
}

test("reads repeats, offsets and the rotation from formulas", () => {
  const mapping = new TextureMapSettings();
  expect(mapping.isDefault()).toBe(true);
  // A repeat of 0 is replaced by 0.01, so the value read below differs from the input.
  mapping.repeatXExp.input = "0";
  mapping.repeatYExp.input = "1 + 1";
  mapping.offsetXExp.input = "0";
  expect(
    count(mapping, () => {
      mapping.rotationExp.input = "90";
    }),
  ).toBe(1);
  expect([mapping.repeatX, mapping.repeatY, mapping.offsetX, mapping.rotation]).toEqual([
    0.01,
    2,
    0,
    Math.PI / 2,
  ]);
  expect(mapping.isDefault()).toBe(false);

  const clone = mapping.clone();
  expect(clone.equals(mapping)).toBe(true);
  expect([clone.repeatX, clone.repeatY, clone.rotation]).toEqual([0.01, 2, Math.PI / 2]);
  // The clone already equals its source, so copying again must stay silent.
  expect(count(clone, () => clone.copy(mapping))).toBe(0);
  clone.reset();
  expect(clone.isDefault() && clone.equals(new TextureMapSettings())).toBe(true);

  // Goes the other way: a value set in radians is converted to degrees for the input, so π reads
  // as 180.
  mapping.rotationExp.cachedValue = Math.PI;
  expect(mapping.rotationExp.input).toBe("180");
});

test("detects another fit, and emits for missing ones", () => {
  const mapping = new TextureMapSettings();
  const setFit = (fit: string) =>
    count(mapping, () => {
      mapping.objectFit = fit as OBJECT_FIT;
    });
  // Cover is the default and emits nothing; contain emits once and not when repeated.
  expect(["cover", "contain", "contain", "", ""].map(setFit)).toEqual([0, 1, 0, 1, 1]);
  // The fit is ignored by `isDefault` but compared by `equals`, so the two disagree here.
  expect(mapping.isDefault()).toBe(true);
  expect(mapping.equals(new TextureMapSettings())).toBe(false);
});

test("emits each change of a filter once", () => {
  const filters = new TextureFilterSettings();
  const other = new TextureFilterSettings();
  Object.assign(other, { saturation: 0.5, hue: 2.5, brightness: 1.2, contrast: 0.8, invert: true });
  expect(count(filters, () => filters.reset())).toBe(0);
  // Five properties differ, yet the copy emits them as one change.
  expect(count(filters, () => filters.copy(other))).toBe(1);
  expect(count(filters, () => filters.copy(other))).toBe(0);
  expect(
    count(filters, () => {
      filters.hue = 2.5;
    }),
  ).toBe(0);
  expect(filters.equals(other) && !filters.isDefault()).toBe(true);
  expect(filters.getFilterString()).toBe(
    " saturate(0.5) hue-rotate(2.5rad) brightness(1.2) contrast(0.8) invert(1)",
  );
  expect(count(filters, () => filters.reset())).toBe(1);
  expect(filters.getFilterString()).toBe(" saturate(1) hue-rotate(0rad) brightness(1) contrast(1) invert(0)");
  // Only the given properties are written, each with a leading space.
  expect(getFilterString({ hue: 1 })).toBe(" hue-rotate(1rad)");
});
