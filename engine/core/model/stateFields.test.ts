/*
 * Checks which keys count as transformation state, which vector component they name and how morph
 * weight keys are parsed.
 */
import { expect, it } from "vitest";
import {
  isMorphWeightField,
  isTransformationState,
  morphWeightField,
  morphWeightIndex,
  transformTypeToComponentIdx,
} from "./stateFields";

it.each([
  ["position_x", true, 0],
  ["scale_y", true, 1],
  ["euler_z", true, 2],
  ["quaternion", true, undefined],
  [morphWeightField(3), true, undefined],
  ["morph_weight_x", false, undefined],
  ["visibility", false, undefined],
  ["active_material_id", false, undefined],
])("classifies %s", (key, isTransformation, component) => {
  expect(isTransformationState(key)).toBe(isTransformation ? key : null);
  expect(transformTypeToComponentIdx(key)).toBe(component);
});

it("reads the index of a morph weight", () => {
  expect(morphWeightIndex("morph_weight_12")).toBe(12);
  // The bare prefix passes because `Number("")` is 0, though `parseInt` finds no index in it.
  expect(isMorphWeightField("morph_weight_")).toBe(true);
  expect(morphWeightIndex("morph_weight_")).toBeNaN();
  // `parseInt` stops at the `e` and reads 4000000000, above the limit, although `Number` would
  // give 4.
  expect(["4000000000", "4000000000e-9"].map((index) => isMorphWeightField(`morph_weight_${index}`))).toEqual(
    [false, false],
  );
});
