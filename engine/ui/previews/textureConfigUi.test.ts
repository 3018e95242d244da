import { expect, it } from "vitest";
import { getUiFilterString, TextureConfigUiMapping, type UiFilters } from "./textureConfigUi";

it.each<[UiFilters, string]>([
  [
    { hue: 0, saturation: 100, brightness: 50, contrast: 100, invert: false },
    " saturate(1) hue-rotate(0rad) brightness(0.5) contrast(1) invert(0)",
  ],
  [{}, ""],
  [{ contrast: 200, svgFilterId: "tint" }, " contrast(2) url(#tint)"],
  [{ contrast: 200, svgFilterId: "flipG1", invert: false }, ""],
  [{ contrast: 200, svgFilterId: "flipG1", invert: true }, " url(#flipG1)"],
])("writes the filter %o", (filters, css) => {
  expect(getUiFilterString(filters)).toBe(css);
});

it("keeps the defaults of filters that a panel leaves out", () => {
  const filters = TextureConfigUiMapping.fromUIFilters({ saturation: 25, invert: true });
  expect(TextureConfigUiMapping.toUIFilters(filters)).toEqual({
    hue: 0,
    saturation: 25,
    brightness: 100,
    contrast: 100,
    invert: true,
  });
});
