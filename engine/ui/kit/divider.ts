/*
 * Makes divider lines, either as a bare element or as a list item that looks up the class for its
 * type and has the same function build the element.
 */
import {
  CLASS_BOTTOM_DIVIDER,
  CLASS_DIVIDER,
  CLASS_DIVIDER_2,
  CLASS_ROW_DIVIDER,
} from "../framework/constants";
import { createElement } from "../framework/markup";
import { Item } from "./item";

export const DIVIDER_TYPE = { ROW: "ROW", BASIC_1: "BASIC_1", BAISC_2: "BASIC_2", BOTTOM: "BOTTOM" } as const;
export type DIVIDER_TYPE = (typeof DIVIDER_TYPE)[keyof typeof DIVIDER_TYPE];

/**
 * Keyed by the values of DIVIDER_TYPE, not by its keys: DIVIDER_TYPE.BAISC_2 holds "BASIC_2",
 * which finds CLASS_DIVIDER_2.
 */
const CLASSES: Record<DIVIDER_TYPE, string> = {
  ROW: CLASS_ROW_DIVIDER,
  BASIC_1: CLASS_DIVIDER,
  BASIC_2: CLASS_DIVIDER_2,
  BOTTOM: CLASS_BOTTOM_DIVIDER,
};

export function divider(className = CLASS_ROW_DIVIDER): HTMLElement {
  return createElement("div", className);
}

/** A line between the items of a list. */
export class Divider extends Item {
  constructor(
    private readonly type: DIVIDER_TYPE = DIVIDER_TYPE.ROW,
    css?: string,
  ) {
    super({ css });
  }

  override content(): HTMLElement {
    return divider(CLASSES[this.type]);
  }
}
