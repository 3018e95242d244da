/*
 * Spans a canvas gradient in circles: the base class supplies the colour items and the two ends,
 * and getGradient turns those ends into a centre and a radius.
 */
import { Vector2, Vector3 } from "../../core/math";
import { TextureType } from "../qeltTexture";
import { type ColorItem, GradientTexture } from "./gradientTexture";

const DEFAULT_ITEMS: readonly ColorItem[] = [
  { color: new Vector3(190, 149, 255).divideScalar(255), position: new Vector2(0.5, 0.5) },
  { color: new Vector3(84, 95, 218).divideScalar(255), position: new Vector2(0.5, 1) },
];

/** A gradient from a centre outwards. */
export class RadialGradientTexture extends GradientTexture {
  readonly type = TextureType.RADIAL_GRADIENT;

  constructor(
    items = DEFAULT_ITEMS,
    name = "Radial Gradient Texture",
    id?: string | null,
    resolution?: number,
    instanceId?: string | null,
  ) {
    super(items, name, id, resolution, instanceId);
  }

  /**
   * Keeps the colour items and the resolution; the copy gets the default name, not this one's.
   */
  clone(): RadialGradientTexture {
    return new RadialGradientTexture(this.getColorItems(), undefined, undefined, this.resolution);
  }

  protected getGradient(context: CanvasRenderingContext2D, size: number): CanvasGradient {
    const [begin, end] = this.getEnds(size);
    // Ends at (50, 50) and (50, 100) give circles from radius 1 to 50.
    return context.createRadialGradient(begin.x, begin.y, 1, begin.x, begin.y, begin.distanceTo(end));
  }
}
