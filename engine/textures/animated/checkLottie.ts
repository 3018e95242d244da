import { isAffordableUrl } from "../../core/files/drawingCost";
import { FileBudget } from "../../core/limits/fileBudget";

/** What the player makes of a part of an animation, with everything that the part refers to. */
interface Cost {
  /** Layers and shapes. */
  readonly elements: number;
  readonly points: number;
  /** Layers that are masked by another one. */
  readonly mattes: number;
}

type Json = Readonly<Record<string, unknown>>;

/** Shapes that multiply those before them, and the properties that say how often: repeaters and zigzags. */
const MULTIPLIERS: Readonly<Record<string, readonly string[]>> = { rp: ["c", "o"], zz: ["r"] };

/** The largest value of a number that may be animated. */
function getLargest(property: unknown): number {
  const { k } = (property ?? {}) as Json;
  const values = Array.isArray(k) ? k.map((frame) => [frame?.s].flat()[0]) : [k];
  return values.reduce((largest, value) => Math.max(largest, Math.abs(Number(value)) || 0), 0);
}

/**
 * Throws when an animation would keep the player busy: compositions that show others, and repeaters, can multiply a
 * small file without bound. Returns the number of masked layers, each of which needs two canvases of the full size.
 */
export function checkLottie(json: object): number {
  const budget = new FileBudget("The vector animation");
  const { assets } = json as { readonly assets?: readonly (Json | null)[] };
  for (const { u = "", p = "" } of Array.isArray(assets) ? assets.filter(Boolean) : []) {
    if (![`${p}`, `${u}${p}`].every(isAffordableUrl))
      throw new Error("The vector animation has an image that takes too long to draw.");
  }
  const compositions = new Map(
    (Array.isArray(assets) ? assets : []).map((asset) => [asset?.id, asset?.layers] as const).reverse(),
  );
  const known = new Map<unknown, Cost>();

  const measure = (value: object, level: number): Cost => {
    budget.check("levels", level);
    const { ty, tt, refId, pt, p } = value as Json;
    let elements = ty === undefined ? 0 : 1;
    let mattes = tt ? 1 : 0;
    // The corners of a star and the colours of a gradient are counts as well.
    let points = 1 + getLargest(pt) + (typeof p === "number" ? Math.abs(p) : 0);
    const include = (part: Cost) => {
      elements += part.elements;
      points += part.points;
      mattes += part.mattes;
    };
    for (const part of Object.values(value)) {
      if (typeof part !== "object" || part === null) continue;
      include(measure(part, level + 1));
      const factor = (MULTIPLIERS[part.ty] ?? []).reduce((sum, key) => sum + getLargest(part[key]), 1);
      elements *= factor;
      points *= factor;
    }
    if (refId !== undefined) include(measureComposition(refId, level + 1));
    return { elements, points, mattes };
  };
  const measureComposition = (id: unknown, level: number): Cost => {
    const cost = known.get(id) ?? measure(compositions.get(id) ?? {}, level);
    known.set(id, cost);
    return cost;
  };

  const { elements, points, mattes } = measure({ ...json, assets: null }, 0);
  budget.spend("elements", elements);
  budget.spend("points", points);
  return mattes;
}
