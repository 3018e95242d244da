export type Rect = Omit<DOMRectReadOnly, "toJSON">;

/** Whether a rectangle is the empty one of an element that isn't laid out. */
export function isDefaultDOMRect({ x, y, width, height, top, right, bottom, left }: Rect): boolean {
  return [x, y, width, height, top, right, bottom, left].every((value) => value === 0);
}

/** The rectangle as seen from a point. */
export function toRelativeRect(rect: Rect, point: { readonly x: number; readonly y: number }): Rect {
  return {
    x: rect.x - point.x,
    left: rect.left - point.x,
    right: rect.right - point.x,
    y: rect.y - point.y,
    top: rect.top - point.y,
    bottom: rect.bottom - point.y,
    width: rect.width,
    height: rect.height,
  };
}
