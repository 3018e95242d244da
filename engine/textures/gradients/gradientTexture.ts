import type { Size } from "../../core/files/svgSize";
import { type Color, Vector2, Vector3 } from "../../core/math";
import { toColor } from "../../core/math/colorMath";
import { EasingUtils } from "../../core/math/easing";
import { clamp01 } from "../../core/math/scalars";
import { DrawnSurface } from "../drawnSurface";
import {
  createBlobFromImageData,
  getImageDataFromCanvasElement,
  getReadableContext,
  MAX_DRAWN_SIDE,
} from "../image/pixelBuffers";
import { QeltTexture, TextureChangeType } from "../qeltTexture";

const ORIGINAL_RESOLUTION = 512;
/** What the source's own size means for gradients. */
const FULL_RESOLUTION = 1024;

/** The transition between two stops is drawn in straight pieces of about this length, in sizes of the texture. */
const EASING_STEP = 0.1;
/** Positions further out than this, in sizes of the texture, only occur in damaged files. */
const MAX_COORDINATE = 100;

/** A colour, with channels from 0 to 1, and its position on the texture, from 0 to 1 and from the top left. */
export interface ColorItem {
  readonly color: Readonly<Vector3>;
  readonly position: Readonly<Vector2>;
}

/** As projects store it: a multiple of 1/255. */
function toStoredChannel(channel: number): number {
  return Math.round(clamp01(Number.isFinite(channel) ? channel : 0.5) * 255) / 255;
}

function limitCoordinate(value: number): number {
  return Math.min(Math.max(Number(value) || 0, -MAX_COORDINATE), MAX_COORDINATE);
}

/** A square colour gradient. Its first and last colour stop also define where it begins and ends. */
export abstract class GradientTexture extends QeltTexture {
  private readonly surface = new DrawnSurface((canvas) => this.draw(canvas));
  private items: readonly ColorItem[] = [];

  constructor(
    items: readonly ColorItem[],
    name?: string,
    id?: string | null,
    resolution = ORIGINAL_RESOLUTION,
    instanceId?: string | null,
  ) {
    super(id, name, resolution, false, instanceId);
    this.isLoaded = true;
    this.addItems(items);
  }

  abstract clone(): GradientTexture;

  /** The shape of the gradient on a square canvas. */
  protected abstract getGradient(context: CanvasRenderingContext2D, size: number): CanvasGradient;

  getColorItems(): ColorItem[] {
    return [...this.items];
  }

  isColorItemsSameAsThis(items: readonly ColorItem[]): boolean {
    return (
      items.length === this.items.length &&
      this.items.every(
        ({ color, position }, i) => color.equals(items[i].color) && position.equals(items[i].position),
      )
    );
  }

  /** Takes two stops or more. */
  setColorItems(items?: readonly ColorItem[] | null): void {
    if (!items || items.length < 2 || this.isColorItemsSameAsThis(items)) return;
    this.resetDataURI();
    this.addItems(items);
    this.emitChange(TextureChangeType.SETTINGS);
  }

  /** Takes the colours of another gradient and their spacing, but stays where it begins and ends. */
  setColorItemsFromGradientTexture(other?: GradientTexture | null): void {
    if (!other) return;
    const items = other.items;
    const last = items.length - 1;
    const [begin, end] = [this.items[0].position, this.items[this.items.length - 1].position];
    const origin = items[0].position;
    const length = origin.distanceTo(items[last].position);
    this.setColorItems(
      items.map(({ color, position }, i) => {
        if (i === 0) return { color, position: begin };
        if (i === last) return { color, position: end };
        const part = length > 0 ? origin.distanceTo(position) / length : i / last;
        return { color, position: begin.clone().lerp(end, part) };
      }),
    );
  }

  getUsedResolution(): number {
    return this.resolution > 0 ? Math.min(this.resolution, MAX_DRAWN_SIDE) : FULL_RESOLUTION;
  }

  override canHaveFilters(): boolean {
    return false;
  }

  /** Gradients are stored as their stops. */
  getBlob(): null {
    return null;
  }

  getProcessedBlob(): Promise<Blob> {
    return createBlobFromImageData(getImageDataFromCanvasElement(this.getElement()));
  }

  override getMaxResolution(): number {
    return 4096;
  }

  getOriginalSize(): Size {
    return { width: ORIGINAL_RESOLUTION, height: ORIGINAL_RESOLUTION };
  }

  getElement(): HTMLCanvasElement {
    return this.surface.element;
  }

  getTextureData(): HTMLCanvasElement {
    return this.getElement();
  }

  override updateResolution(): void {
    this.surface.invalidate();
    this.textureChanged();
  }

  /** The positions of the first and the last stop on the canvas, in pixels. */
  protected getEnds(size: number): [begin: Vector2, end: Vector2] {
    const place = ({ position }: ColorItem) => position.clone().multiplyScalar(size);
    return [place(this.items[0]), place(this.items[this.items.length - 1])];
  }

  private addItems(items: readonly ColorItem[]): void {
    this.items = items.map(({ color: { x, y, z }, position }) => ({
      color: new Vector3(toStoredChannel(x), toStoredChannel(y), toStoredChannel(z)),
      position: new Vector2(limitCoordinate(position.x), limitCoordinate(position.y)),
    }));
    this.updateResolution();
  }

  private draw(canvas: HTMLCanvasElement): void {
    const wanted = this.getUsedResolution();
    const size = this.claimPixels(wanted ** 2) ? wanted : Math.min(wanted, ORIGINAL_RESOLUTION);
    canvas.width = size;
    canvas.height = size;
    if (this.items.length === 0) return;
    const context = getReadableContext(canvas);
    context.fillStyle = this.getGradient(context, size);
    this.addColorStops(context.fillStyle);
    context.fillRect(0, 0, size, size);
  }

  /** Offsets are the path length through all stops, divided by the distance from the first to the last. */
  private addColorStops(gradient: CanvasGradient): void {
    const { items } = this;
    const length = items[0].position.distanceTo(items[items.length - 1].position);
    gradient.addColorStop(0, toColor(items[0].color).getStyle());
    let way = 0;
    for (let i = 1; i < items.length; i++) {
      const step = items[i - 1].position.distanceTo(items[i].position);
      const pieces = Math.ceil(step / EASING_STEP);
      for (let piece = 1; piece <= pieces; piece++) {
        const part = piece / pieces;
        const color = mixLight(items[i - 1].color, items[i].color, EasingUtils.easeInOutSine(part));
        gradient.addColorStop(clamp01((way + step * part) / length), color.getStyle());
      }
      way += step;
    }
  }
}

/** Mixes in linear light, which gives brighter colours than interpolating the display values. */
function mixLight(a: Readonly<Vector3>, b: Readonly<Vector3>, weight: number): Color {
  const light = toColor(a).convertSRGBToLinear();
  return light.lerp(toColor(b).convertSRGBToLinear(), weight).convertLinearToSRGB();
}
