/*
 * Checks the placement arithmetic and the panel order with plain numbers, without a canvas or a
 * page.
 */
import { expect, it } from "vitest";
import { EmptyObject } from "../../../scene/groups/emptyObject";
import { Customizer } from "../../model/widgets/customizer";
import { CustomizerSettings } from "../../model/widgets/customizerSettings";
import { getClearPosition, getPositionVectorByAnchor } from "./anchorRules";
import { getCustomizerOrder } from "./getCustomizerOrder";

const POINT = { x: 400, y: 300 };

// The canvas is 800 by 600 and the panel 200 by 100, with a default margin of 16. CENTER leaves
// 600 of room, so x is 300 + 16 = 316. At the point, RIGHT_TOP gives x = 400 - 200 - 16 = 184.
it.each<[Partial<CustomizerSettings>, typeof POINT | null, number, number]>([
  [{ position: "CENTER" }, null, 316, 266],
  [{ position: "RIGHT_BOTTOM" }, null, 584, 484],
  [{ position: "LEFT_TOP" }, null, 16, 16],
  [{ position: "RIGHT_TOP" }, POINT, 184, 316],
  [{ position: "LEFT_BOTTOM" }, POINT, 416, 184],
  [{ position: "CENTER_BOTTOM", widthType: "FILL" }, null, 0, 484],
  [{ type: "DOCKED" }, POINT, 0, 0],
])("places a panel of %o at %o", (values, anchor, x, y) => {
  const settings = Object.assign(new CustomizerSettings(), values);
  expect(getPositionVectorByAnchor({ x: 800, y: 600 }, settings, { x: 200, y: 100 }, anchor)).toEqual({
    x,
    y,
  });
});

// At x = 500 the panel only touches the side box at 600, which is no overlap. At 550 the nearest
// shift leads to 600 - 100 - 8 = 492. 900 is first clamped to 700.
it.each([
  ["beside a panel", 500, 100, 500, 100],
  ["left of a panel that it would cover", 550, 100, 492, 100],
  ["left of one at the edge that keeps it in", 900, 100, 492, 100],
  ["above a bar", 100, 480, 100, 392],
  ["where it is when nothing has room", 420, 250, 420, 250],
])("places a panel at an object %s", (name, x, y, clearX, clearY) => {
  const side = { min: { x: 600, y: 50 }, max: { x: 790, y: 400 } };
  const bar = { min: { x: 0, y: 500 }, max: { x: 800, y: 590 } };
  const whole = { min: { x: 10, y: 10 }, max: { x: 790, y: 590 } };
  // The case's title selects the boxes, so rewording it can change the test.
  const others = name.includes("nothing") ? [whole] : [side, bar];
  expect(getClearPosition({ x: 800, y: 600 }, { x, y }, { x: 100, y: 100 }, others)).toEqual({
    x: clearX,
    y: clearY,
  });
});

it("orders the scene's own panels before those of its groups", () => {
  const groups = [new EmptyObject(), new EmptyObject()];
  const panels = [groups[1], null, groups[0], groups[1], null].map((group, index) =>
    new Customizer(undefined, "Panel", `${index}`).setObjectListParent(group),
  );
  // Equal ranks keep their input order, hence 1 before 4 and 0 before 3.
  expect(getCustomizerOrder(panels, groups).join("")).toBe("14203");
});
