import { Vector3 } from "../../core/math";

type ValueOf<Enumeration> = Enumeration[keyof Enumeration];

export const ViewType = { BOTTOM: 0, FRONT: 1, RIGHT: 2, BACK: 3, LEFT: 4, TOP: 5, PERSPECTIVE: 6 } as const;
export type ViewType = ValueOf<typeof ViewType>;

/** The world direction that is up on screen. */
export const SnappedUpVector = { FRONT: 0, RIGHT: 1, BACK: 2, LEFT: 3, UP: 4, DOWN: 5 } as const;
export type SnappedUpVector = ValueOf<typeof SnappedUpVector>;

export const SnappedAxis = { NONE: 0, X: 1, Y: 2, Z: 3 } as const;
export type SnappedAxis = ValueOf<typeof SnappedAxis>;

export const SnappedDirection = { POSITIVE: 1, NEGATIVE: -1 } as const;
export type SnappedDirection = ValueOf<typeof SnappedDirection>;

/** The camera lies on one side of the orbit point, along a world axis. */
export interface SnappedView {
  readonly axis: SnappedAxis;
  readonly direction: SnappedDirection;
  readonly orientation: SnappedUpVector;
}

const { X, Y, Z } = SnappedAxis;
const { POSITIVE, NEGATIVE } = SnappedDirection;
const { FRONT, RIGHT, BACK, LEFT, UP, DOWN } = SnappedUpVector;

/** In the order of cycling. */
export const SNAPPED_VIEWS = [
  { type: ViewType.FRONT, name: "Front", axis: Y, direction: NEGATIVE, orientation: UP },
  { type: ViewType.RIGHT, name: "Right", axis: X, direction: POSITIVE, orientation: UP },
  { type: ViewType.BACK, name: "Back", axis: Y, direction: POSITIVE, orientation: UP },
  { type: ViewType.LEFT, name: "Left", axis: X, direction: NEGATIVE, orientation: UP },
  { type: ViewType.TOP, name: "Top", axis: Z, direction: POSITIVE, orientation: BACK },
  { type: ViewType.BOTTOM, name: "Bottom", axis: Z, direction: NEGATIVE, orientation: FRONT },
] as const;
export type NamedView = (typeof SNAPPED_VIEWS)[number];

const UP_VECTORS = {
  [FRONT]: [0, -1, 0],
  [RIGHT]: [1, 0, 0],
  [BACK]: [0, 1, 0],
  [LEFT]: [-1, 0, 0],
  [UP]: [0, 0, 1],
  [DOWN]: [0, 0, -1],
} as const;
/** By quarter turns about Z. */
const HEADINGS = [RIGHT, BACK, LEFT, FRONT];
const QUARTER_TURN = Math.PI / 2;

export function getUpVector(orientation: SnappedUpVector): Vector3 {
  return new Vector3().fromArray(UP_VECTORS[orientation]);
}

/** From the orbit point to the camera. */
export function getAxisVector({ axis, direction }: SnappedView): Vector3 {
  return new Vector3().setComponent(axis - X, direction);
}

export function getViewAfter(view: NamedView, step: number): NamedView {
  return SNAPPED_VIEWS.at((SNAPPED_VIEWS.indexOf(view) + step) % SNAPPED_VIEWS.length) ?? view;
}

/** The first wins a tie. */
function findNearest<T>(candidates: readonly T[], toVector: (candidate: T) => Vector3, wanted: Vector3): T {
  return candidates.reduce((best, each) =>
    toVector(each).dot(wanted) > toVector(best).dot(wanted) ? each : best,
  );
}

export function getNearestView(direction: Vector3): NamedView {
  return findNearest(SNAPPED_VIEWS, getAxisVector, direction);
}

/** For the top and bottom views. */
export function getNearestHeading(up: Vector3): SnappedUpVector {
  return findNearest([FRONT, RIGHT, BACK, LEFT], getUpVector, up);
}

/** The view within an angle of a direction. From above and below, the up vector has to be near an axis too. */
export function matchSnappedView(direction: Vector3, up: Vector3, tolerance: number): SnappedView | null {
  const view = getNearestView(direction);
  if (getAxisVector(view).dot(direction) < Math.cos(tolerance)) return null;
  if (view.axis !== Z) return { ...view, orientation: up.z > 0 ? UP : DOWN };
  const heading = Math.atan2(up.y, up.x);
  const quarters = Math.round(heading / QUARTER_TURN);
  if (Math.abs(quarters * QUARTER_TURN - heading) > tolerance) return null;
  return { ...view, orientation: HEADINGS[(quarters + 4) % 4] };
}
