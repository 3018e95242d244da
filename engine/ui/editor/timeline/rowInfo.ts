import { STATE_COMMON_PLUGIN_FIELDS as FIELDS } from "../../../core/model/stateFields";

/** The keys of a row's id, such as "lo:<object id>&transform:p". */
export const AnimationGroupping = {
  LO: "lo",
  PROPERTY_TYPE: "propType",
  TRANSFORM_TYPE: "transform",
  SCALE_DIRECTION: "s",
  EULER_DIRECTION: "e",
  POSITION_DIRECTION: "p",
  CHANNEL: "ch",
} as const;

const POSITION = [FIELDS.POSITION_X, FIELDS.POSITION_Y, FIELDS.POSITION_Z] as const;
const SCALE = [FIELDS.SCALE_X, FIELDS.SCALE_Y, FIELDS.SCALE_Z] as const;
const EULER = [FIELDS.EULER_X, FIELDS.EULER_Y, FIELDS.EULER_Z] as const;

/** The state fields that each group of rows covers. */
export const ANIMATION_GROUP_FIELDS = {
  [AnimationGroupping.TRANSFORM_TYPE]: [...POSITION, ...SCALE, ...EULER, FIELDS.QUATERNION],
  [AnimationGroupping.POSITION_DIRECTION]: POSITION,
  [AnimationGroupping.SCALE_DIRECTION]: SCALE,
  [AnimationGroupping.EULER_DIRECTION]: EULER,
} as const;

/** As they are displayed. */
export const TRANSFORM_FIELD_ORDER = [...POSITION, FIELDS.QUATERNION, ...EULER, ...SCALE] as const;

/** Of two pairs with one key, the later counts. */
export function getRowInfo(rowId: string): Partial<Record<string, string>> {
  return Object.fromEntries(rowId.split("&").map((pair) => pair.split(":")));
}
