/*
 * Checks that neither reading nor printing a colour converts its channels.
 */
import { expect, it } from "vitest";
import { Color } from ".";

it("keeps colours as the display values they are", () => {
  expect(new Color("#808080").r).toBeCloseTo(128 / 255);
  expect(new Color(0.2, 0.4, 0.6).getHexString()).toBe("336699");
});
