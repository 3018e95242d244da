/*
 * Checks the conversions between the settings of a texture slot and the values that panels show:
 * filters as CSS, filters with gaps, formulas with a fallback texture, and the names of modes and
 * channels. Most cases convert a value there and back, so that a change to one direction alone
 * makes them fail.
 */
import { expect, it } from "vitest";
import { AlphaMode } from "../../materials/materialEnums";
import { TextureConfig } from "../../textures/settings/textureConfig";
import { ImageTexture } from "../../textures/still/imageTexture";
import {
  getUiFilterString,
  TextureConfigUiMapping,
  textureConfigToUi,
  type UiFilters,
} from "./textureConfigUi";

// The last two cases have a contrast of 200 that must not appear: with a flip filter, `invert`
// alone decides whether there is any output.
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
  // 25 percent is stored as 0.25 and comes back as 25; the hue, brightness and contrast come from
  // a new settings object.
  const filters = TextureConfigUiMapping.fromUIFilters({ saturation: 25, invert: true });
  expect(TextureConfigUiMapping.toUIFilters(filters)).toEqual({
    hue: 0,
    saturation: 25,
    brightness: 100,
    contrast: 100,
    invert: true,
  });
});

it("shows a slot with its formulas, and with the fallback's size when it has no texture", () => {
  const slot = new TextureConfig();
  // 4 by 2 pixels of 4 bytes make the 32 bytes.
  const fallback = new ImageTexture({ data: new Uint8ClampedArray(32), width: 4, height: 2 });
  const inputs = { repeatX: "2*3", repeatY: "1", offsetX: "0", offsetY: "0", rotation: "0" };
  slot.mapping = TextureConfigUiMapping.fromUIMapping({ ...inputs, fit: slot.mapping.objectFit });
  // Neither the slot nor the call supplies a texture, so there is nothing to show.
  expect(textureConfigToUi(slot)).toBeUndefined();
  // The formula is kept next to its value, 6, and the ratio is 2 / 4 = 0.5.
  expect(textureConfigToUi(slot, fallback)?.mapping).toMatchObject({
    repeatX: { input: "2*3", value: 6 },
    resolution: { landscapeMode: true, ratio: 0.5 },
  });
});

it("converts opacity channels and alpha modes there and back, except the additive mode", () => {
  const { toUIAlphaMode, fromUIAlphaMode, toUIOpacityChannel, fromUIOpacityChannel } = TextureConfigUiMapping;
  const modes = [AlphaMode.MASK, AlphaMode.BLEND, AlphaMode.ADDITIVE];
  // The additive mode has no name, so it arrives here as an empty string, which matches no mode.
  expect(modes.map((mode) => fromUIAlphaMode(toUIAlphaMode(mode) ?? ""))).toEqual([
    AlphaMode.MASK,
    AlphaMode.BLEND,
    undefined,
  ]);
  expect([true, false].map(toUIOpacityChannel).map(fromUIOpacityChannel)).toEqual([true, false]);
});
