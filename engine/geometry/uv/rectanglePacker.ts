/** A box to be packed, which receives the position of its lower corner. */
export interface PackingBox {
  readonly w: number;
  readonly h: number;
  x: number;
  y: number;
}

/** How far packed boxes reach. */
export interface PackedExtent {
  readonly w: number;
  readonly h: number;
}

/** Up to the next step, boxes fill a strip to the height y. */
interface Step {
  readonly x: number;
  readonly y: number;
}

type Measure = (box: PackingBox) => number;

/** The first boxes are the largest, by one of these. Which one leaves the fewest gaps is different each time. */
const MEASURES: readonly Measure[] = [({ h }) => h, ({ w }) => w];
const MORE_MEASURES: readonly Measure[] = [...MEASURES, ({ w, h }) => Math.max(w, h), ({ w, h }) => w * h];

/** The strips that are tried go from the width of a square without gaps to this much more. */
const MAX_WIDENING = 0.32;
const STRIP_COUNT = 17;

/** Packs boxes into about a square. A thorough search takes longer and may leave fewer gaps. */
export function packRectangles(boxes: readonly PackingBox[], isThorough: boolean): PackedExtent {
  const widest = boxes.reduce((width, { w }) => Math.max(width, w), 0);
  const gaplessWidth = Math.sqrt(boxes.reduce((area, { w, h }) => area + w * h, 0));
  let best = { size: Number.POSITIVE_INFINITY, sorted: boxes, width: widest };
  for (const measure of isThorough ? MORE_MEASURES : MEASURES) {
    const sorted = boxes.toSorted((a, b) => measure(b) - measure(a));
    for (let i = 0; i < STRIP_COUNT; i++) {
      const width = Math.max(widest, gaplessWidth * (1 + (MAX_WIDENING * i) / (STRIP_COUNT - 1)));
      const { w, h } = packIntoStrip(sorted, width);
      const size = Math.max(w, h);
      if (size < best.size) best = { size, sorted, width };
      if (w >= h) break; // a wider strip would only make the square larger
    }
  }
  return packIntoStrip(best.sorted, best.width);
}

/** Places each box at the lowest possible position. */
function packIntoStrip(boxes: readonly PackingBox[], stripWidth: number): PackedExtent {
  const steps: Step[] = [{ x: 0, y: 0 }];
  const extent = { w: 0, h: 0 };
  for (const box of boxes) {
    const [place, y] = findLowestPlace(steps, box.w, stripWidth);
    box.x = steps[place].x;
    box.y = y;
    const right = box.x + box.w;
    const top = y + box.h;
    const end = findStepFrom(steps, right, place + 1);
    const isGapLeft = right < (steps[end]?.x ?? stripWidth);
    steps.splice(
      place,
      end - place,
      { x: box.x, y: top },
      ...(isGapLeft ? [{ x: right, y: steps[end - 1].y }] : []),
    );
    extent.w = Math.max(extent.w, right);
    extent.h = Math.max(extent.h, top);
  }
  return extent;
}

/** The step at whose start a box lies lowest, and the height there. */
function findLowestPlace(
  steps: readonly Step[],
  width: number,
  stripWidth: number,
): [place: number, y: number] {
  let place = 0;
  let lowest = Number.POSITIVE_INFINITY;
  for (let i = 0; i < steps.length && steps[i].x + width <= stripWidth; i++) {
    if (steps[i].y >= lowest) continue;
    const end = findStepFrom(steps, steps[i].x + width, i + 1);
    let { y } = steps[i];
    for (let j = i + 1; j < end; j++) y = Math.max(y, steps[j].y);
    if (y >= lowest) continue;
    lowest = y;
    place = i;
  }
  return [place, lowest];
}

/** The first step, from one on, that begins at x or later. */
function findStepFrom(steps: readonly Step[], x: number, from: number): number {
  let step = from;
  while (step < steps.length && steps[step].x < x) step++;
  return step;
}
