/*
 * Checks that a texture slot emits one kind of change per real difference, and that its tint,
 * overlay colour and copying follow the same state. Mapping, filters and tint come into being on
 * first access, so the cases cover slots with and without them.
 */
import { expect, test } from "vitest";
import { Vector3 } from "../../core/math";
import { TextureType } from "../qeltTexture";
import { TestTexture } from "../testing/testTexture";
import { TextureConfig, TextureConfigChangeType, WrapMode } from "./textureConfig";
import { TextureFilterSettings } from "./textureFilterSettings";

const { TEXTURE, WRAPPING, MAPPING, FILTERS, COLOR } = TextureConfigChangeType;

/** A slot and the kinds of changes that it emits from now on. */
function createSlot(slot = new TextureConfig()) {
  const changes: TextureConfigChangeType[] = [];
  slot.sigChange.connect(({ type }) => changes.push(type));
  // Splicing empties the list, so each call returns only the changes since the previous one.
  return { slot, takeChanges: () => changes.splice(0) };
}

test("emits what really changes", () => {
  const { slot, takeChanges } = createSlot();
  const texture = new TestTexture();
  slot.texture = texture;
  slot.texture = texture;
  slot.wrapping = WrapMode.REPEAT;
  slot.wrapping = WrapMode.CLAMP;
  slot.mapping.repeatXExp.input = "2";
  slot.filters.hue = 1;
  // The setter copies values into the slot's own settings, and equal values emit nothing, hence a
  // single FILTERS below.
  slot.filters = slot.filters.clone();
  expect(takeChanges()).toEqual([TEXTURE, WRAPPING, MAPPING, FILTERS]);
});

test("keeps the tint and its input in step", () => {
  const { slot, takeChanges } = createSlot();
  expect([slot.colorInput, slot.colorValue]).toEqual(["#ffffff", new Vector3(1, 1, 1)]);

  slot.colorValue = new Vector3(0.2, 0.4, 0.6);
  // 0.2, 0.4 and 0.6 times 255 are 51, 102 and 153, or 33, 66 and 99 in hexadecimal.
  expect([slot.colorInput, takeChanges()]).toEqual(["#336699", [COLOR]]);
  slot.colorInput = "#ff0000";
  expect(takeChanges()).toEqual([COLOR]);
  slot.colorValue = new Vector3(1, 0, 0);
  expect(takeChanges()).toEqual([]);
  slot.colorInput = "no colour";
  // Input that yields no three finite numbers leaves the last colour in place, but the expression
  // has still changed and emits.
  expect([slot.colorValue, takeChanges()]).toEqual([new Vector3(1, 0, 0), [COLOR]]);
});

test("tints images, but no gradients", () => {
  const slot = new TextureConfig();
  const red = new Vector3(1, 0, 0);
  const materialColor = new Vector3(0, 1, 0);
  slot.colorValue = red;
  // An empty slot hands back the very object it was given, so identity is tested here.
  expect(slot.getOverlayColor(materialColor)).toBe(materialColor);
  slot.texture = new TestTexture();
  expect(slot.getOverlayColor(materialColor)).toEqual(red);
  slot.texture = new TestTexture({ type: TextureType.RADIAL_GRADIENT });
  expect(slot.getOverlayColor(materialColor)).toEqual(new Vector3(1, 1, 1));
});

test("copies all of another slot and emits for a part of it", () => {
  const source = new TextureConfig();
  source.wrapping = WrapMode.MIRRORED_REPEAT;
  source.colorInput = "#00ff00";
  const { slot, takeChanges } = createSlot();
  slot.copy(source);
  // Wrapping and tint are copied without a signal, and neither slot has mapping or filters yet to
  // copy.
  expect([slot.equals(source), slot.colorValue, takeChanges()]).toEqual([true, new Vector3(0, 1, 0), []]);

  source.texture = new TestTexture();
  source.mapping.rotationExp.input = "45";
  source.filters.invert = true;
  expect(slot.equals(source)).toBe(false);
  slot.copy(source);
  expect([slot.equals(source), slot.equals(source.clone())]).toEqual([true, true]);
  // The set drops repeats, so this fixes the kinds and the order in which they first appear, not
  // how often each is emitted.
  expect([...new Set(takeChanges())]).toEqual([TEXTURE, MAPPING, FILTERS]);

  // Settings that the slot already has are overwritten with defaults, not skipped, although the
  // new slot has none of its own.
  slot.copy(new TextureConfig());
  expect(slot.equals(new TextureConfig())).toBe(true);
  const filters = new TextureFilterSettings();
  filters.contrast = 2;
  expect(new TextureConfig(undefined, filters).filters.contrast).toBe(2);
});
