/*
 * Supplies the straight axis, the default colours and the cloning for a gradient whose stops,
 * drawing and change events are handled by the base class.
 */
import { Vector2, Vector3 } from "../../core/math";
import { TextureType } from "../qeltTexture";
import { type ColorItem, GradientTexture } from "./gradientTexture";

/**
 * Runs from the top centre to the bottom centre.
 */
const DEFAULT_ITEMS: readonly ColorItem[] = [
  { color: new Vector3(190, 149, 255).divideScalar(255), position: new Vector2(0.5, 0) },
  { color: new Vector3(84, 95, 218).divideScalar(255), position: new Vector2(0.5, 1) },
];

/** A gradient from one point to another. */
export class LinearGradientTexture extends GradientTexture {
  readonly type = TextureType.LINEAR_GRADIENT;

  constructor(
    items = DEFAULT_ITEMS,
    name = "Linear Gradient Texture",
    id?: string | null,
    resolution?: number,
    instanceId?: string | null,
  ) {
    super(items, name, id, resolution, instanceId);
  }

  clone(): LinearGradientTexture {
    // Passes no name, so the clone gets the default one.
    return new LinearGradientTexture(this.getColorItems(), undefined, undefined, this.resolution);
  }

  protected getGradient(context: CanvasRenderingContext2D, size: number): CanvasGradient {
    // With the default stops and a size of 512, the axis runs from (256, 0) to (256, 512).
    const [begin, end] = this.getEnds(size);
    return context.createLinearGradient(begin.x, begin.y, end.x, end.y);
  }
}
