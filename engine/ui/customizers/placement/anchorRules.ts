import type { Vector2Like } from "../../../core/math";
import { DIMENSION_TYPE, FLEX_DIRECTION } from "../../model/vocabulary";
import type { CustomizerSettings } from "../../model/widgets/customizerSettings";
import type { WebComp } from "../../panels/webComp";
import { getFlexAlignment, isDocked, splitPosition } from "../styling/cssValues";

const { FILL } = DIMENSION_TYPE;
const MIN_EDGE_DISTANCE = 16;
const PANEL_DISTANCE = 8;
export const PAINT_SCALE_EPSILON = 0.001;

/** By how much the page scales the canvas with CSS transforms. */
export function getPaintScale(canvas: HTMLElement): number {
  const { offsetWidth } = canvas;
  return (offsetWidth && canvas.getBoundingClientRect().width / offsetWidth) || 1;
}

export function hasPaintScaleChanged(last: number | null, current: number): boolean {
  return Number.isFinite(current) && (last === null || Math.abs(current - last) > PAINT_SCALE_EPSILON);
}

/** A centred panel is shifted by the margin too. */
function getOffset(word: string, room: number, margin: number): number {
  if (word === "CENTER") return room / 2 + margin;
  return word === "LEFT" || word === "TOP" ? margin : room - margin;
}

/** The top left corner of a panel: inside the canvas or, with an anchor, around that point. */
export function getPositionVectorByAnchor(
  canvasSize: Vector2Like,
  settings: CustomizerSettings,
  size: Vector2Like,
  anchor: Vector2Like | null,
): { x: number; y: number } {
  if (isDocked(settings)) return { x: 0, y: 0 };
  const { position, margin, widthType, heightType } = settings;
  const [horizontal, vertical] = splitPosition(position);
  const place = (axis: "x" | "y", word: string, type: DIMENSION_TYPE) => {
    const room = (anchor ? 0 : canvasSize[axis]) - size[axis];
    return (anchor?.[axis] ?? 0) + (type === FILL ? 0 : getOffset(word, room, margin[axis]));
  };
  return { x: place("x", horizontal, widthType), y: place("y", vertical, heightType) };
}

export interface Box {
  readonly min: Vector2Like;
  readonly max: Vector2Like;
}

/** The nearest place inside the canvas where a panel covers none of the others, as far as there is room. */
export function getClearPosition(
  canvasSize: Vector2Like,
  position: Vector2Like,
  size: Vector2Like,
  others: readonly Box[],
): Vector2Like {
  let [x, y] = (["x", "y"] as const).map((axis) =>
    Math.max(0, Math.min(position[axis], canvasSize[axis] - size[axis])),
  );
  for (const { min, max } of others) {
    if (x >= max.x || y >= max.y || x + size.x <= min.x || y + size.y <= min.y) continue;
    const shifts = (["x", "y"] as const).flatMap((axis) =>
      [min[axis] - size[axis] - PANEL_DISTANCE, max[axis] + PANEL_DISTANCE]
        .filter((start) => start >= 0 && start + size[axis] <= canvasSize[axis])
        .map((start) => ({ axis, shift: start - (axis === "x" ? x : y) })),
    );
    const [nearest] = shifts.sort((a, b) => Math.abs(a.shift) - Math.abs(b.shift));
    if (nearest?.axis === "x") x += nearest.shift;
    else y += nearest?.shift ?? 0;
  }
  return { x, y };
}

/** A panel that fills an axis keeps its distance from the edges through CSS margins. */
export function applyMargin({ style }: WebComp, settings: CustomizerSettings): void {
  const { x, y } = isDocked(settings) ? { x: 0, y: 0 } : settings.margin;
  const [fillsWidth, fillsHeight] = [settings.widthType === FILL, settings.heightType === FILL];
  style.marginLeft = style.marginRight = `${fillsWidth ? x : 0}px`;
  style.marginTop = style.marginBottom = `${fillsHeight ? y : 0}px`;
  if (fillsWidth) style.width = `calc(100% - ${2 * x}px)`;
  if (fillsHeight) style.height = `calc(100% - ${2 * y}px)`;
}

/** The height that a panel's widgets take, whatever the panel's own. */
export function getContentHeight(panel: HTMLElement): number {
  const widgets = [...panel.children] as HTMLElement[];
  const top = Math.min(...widgets.map(({ offsetTop }) => offsetTop));
  return Math.max(top, ...widgets.map(({ offsetTop, offsetHeight }) => offsetTop + offsetHeight)) - top || 0;
}

/**
 * Lets a panel scroll when its widgets would lie outside the viewer, as on a phone. Others don't, since that would cut
 * off their open lists. The regions at the sides scroll by themselves.
 */
export function applyScrolling(
  { style }: WebComp,
  settings: CustomizerSettings,
  contentHeight: number,
  canvasHeight: number,
): void {
  const docked = isDocked(settings);
  const room = docked ? settings.height : canvasHeight - 2 * MIN_EDGE_DISTANCE;
  const isBounded = !docked || settings.heightType === DIMENSION_TYPE.FIXED;
  const scrolls = contentHeight > room && isBounded && settings.flexDirection === FLEX_DIRECTION.COLUMN;
  style.overflow = scrolls ? "hidden auto" : "";
  style.scrollbarWidth = scrolls ? "thin" : "";
  style.maxHeight = scrolls ? `${room}px` : "";
  // Centred widgets would overflow at the top too, where no scrolling reaches.
  const { justifyContent } = getFlexAlignment(settings.alignElements, settings.flexDirection);
  style.justifyContent = scrolls ? `safe ${justifyContent}` : justifyContent;
}

/** Keeps a floating panel at its designed size on a canvas that the page scales. */
export function applyCounterScale({ style }: WebComp, settings: CustomizerSettings, scale: number): void {
  const isFree = !isDocked(settings) && settings.widthType !== FILL && settings.heightType !== FILL;
  // `offsetWidth` is rounded, so the scale of a canvas with a fractional width is only nearly 1.
  const isScaled = isFree && Math.abs(scale - 1) > PAINT_SCALE_EPSILON;
  style.transformOrigin = isScaled ? "0 0" : "";
  style.transform = isScaled ? `scale(${1 / scale})` : "";
}
