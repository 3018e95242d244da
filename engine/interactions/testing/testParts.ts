/*
 * Small builders for the interaction tests: references, placed objects, action timings, and
 * vectors in a form that compares exactly.
 */
import { Vector3, type Vector3Like } from "../../core/math";
import type { LibraryObject } from "../../core/model/libraryObject";
import { TypedExpression } from "../../expressions/typedExpression";
import type { Plugin } from "../../scene/plugin/plugin";
import { TestObject } from "../../scene/testing/testObjects";
import type { ActionData } from "../model/additionalData";
import type { InteractionObjectType } from "../model/interactionTypes";
import type { ObjectReference } from "../model/objectReference";

export function ref(
  type: InteractionObjectType,
  data: LibraryObject | string | null = null,
): ObjectReference {
  return { type, data };
}

/**
 * The coordinates are local to the parent: under a parent turned 90 degrees about y, (0, 0, 10)
 * lies at (10, 0, 0) in the world.
 */
export function objectAt(x = 0, y = 0, z = 0, parent?: Plugin): TestObject {
  const object = new TestObject();
  object.setPosition(new Vector3(x, y, z));
  parent?.setChild(object);
  return object;
}

/** A linear transition of this many seconds. */
export function timing(seconds: number): ActionData {
  return {
    duration: new TypedExpression<number>({ type: "number", input: String(seconds), fallbackValue: 0 }),
    interpolationType: "LINEAR",
  };
}

/** The components to four decimals, without negative zeros. */
export function rounded({ x, y, z }: Vector3Like): number[] {
  // Adding 0 turns -0 into 0, since `toEqual` tells them apart: -0.00001 rounds to -0 and comes
  // out as 0.
  return [x, y, z].map((value) => Math.round(value * 1e4) / 1e4 + 0);
}
