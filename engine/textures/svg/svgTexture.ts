import { createSVGBlobFromSVGElement, readSvgFileAsSVGElement } from "../../core/files/svgFile";
import type { Size } from "../../core/files/svgSize";
import { getReadableContext, MAX_DRAWN_SIDE } from "../image/pixelBuffers";
import { createOwnedObjectUrl } from "../ownedObjectUrl";
import { QeltTexture, TextureType } from "../qeltTexture";
import { StillTexture } from "../still/stillTexture";
import { sanitizeSvg } from "./sanitizeSvg";
import { checkDrawingTime, loadSvgImage } from "./svgImage";

const DEFAULT_RESOLUTION = 1024;
/** The size of an SVG that declares none. */
const DEFAULT_SIZE: Size = { width: 300, height: 150 };

/** Whether the SVG declares its size, or at least its aspect ratio. */
function hasSize({ width, height, viewBox }: SVGSVGElement): boolean {
  const isAbsolute = ({ baseVal }: SVGAnimatedLength) =>
    baseVal.unitType !== SVGLength.SVG_LENGTHTYPE_PERCENTAGE;
  return isAbsolute(width) || isAbsolute(height) || viewBox.baseVal.width * viewBox.baseVal.height > 0;
}

/** A vector drawing, rasterised at the texture's resolution. */
export class SVGTexture extends StillTexture {
  readonly type = TextureType.SVG;
  private image: HTMLImageElement | null = null;
  /** None for drawings without a size of their own. */
  private size: Size = { width: 0, height: 0 };
  private svg: SVGSVGElement | null = null;
  private safeSvg: SVGSVGElement | null = null;
  private objectUrl: string | null = null;

  constructor(
    private readonly blob: Blob,
    name?: string,
    id?: string | null,
    resolution = DEFAULT_RESOLUTION,
    instanceId?: string | null,
  ) {
    super(id, name, resolution, false, instanceId);
    this.startLoad(this.decode());
  }

  getBlob(): Blob {
    return this.blob;
  }

  /** The URL of the loaded drawing, for image elements alone: opened as a page, it would run the scripts in it. */
  getObjectUrl(): string {
    if (!this.isLoaded || !this.svg) throw new Error(`The drawing "${this.name}" hasn't loaded`);
    this.objectUrl ??= createOwnedObjectUrl(this, createSVGBlobFromSVGElement(this.svg));
    return this.objectUrl;
  }

  /** The drawing as an element that is safe in the page; null until it is loaded. */
  getSvgElement(): SVGSVGElement | null {
    if (this.isLoaded && this.svg) this.safeSvg ??= sanitizeSvg(this.svg);
    return this.safeSvg;
  }

  override getMaxResolution(): number {
    return 4096;
  }

  getOriginalSize(): Size {
    return this.size;
  }

  override updateResolution(): void {
    if (this.isLoaded) this.startLoad(this.redraw());
  }

  protected draw(canvas: HTMLCanvasElement): void {
    if (this.image === null) return;
    const { width, height } = this.getDrawnSize();
    canvas.width = width;
    canvas.height = height;
    getReadableContext(canvas).drawImage(this.image, 0, 0, width, height);
  }

  private getDrawnSize(): Size {
    const { width, height } = this.size;
    const wanted = this.resolution > 0 ? this.resolution : Math.max(width, height);
    if (wanted === 0) return DEFAULT_SIZE;
    const resolution = Math.min(wanted, MAX_DRAWN_SIDE);
    const side = (length: number, longer: number) =>
      length < longer ? Math.ceil((resolution * length) / longer) : resolution;
    return { width: side(width, height), height: side(height, width) };
  }

  private async decode(): Promise<void> {
    const svg = await readSvgFileAsSVGElement(this.blob);
    if (svg === null) throw new Error(`The file of "${this.name}" holds no SVG drawing`);
    const image = await loadSvgImage(svg, this.name);
    if (hasSize(svg)) this.size = { width: image.naturalWidth, height: image.naturalHeight };
    this.svg = svg;
    this.image = image;
    await this.redraw();
    this.setAlphaType(QeltTexture.detectAlphaTypeFromImageData(this.getImageData()));
  }

  /** Replaces the pixels, once it is known that this won't keep the page busy. */
  private async redraw(): Promise<void> {
    const { resolution, svg, image } = this;
    const size = this.getDrawnSize();
    if (svg && image) await checkDrawingTime(svg, image, size, this.name);
    if (resolution !== this.resolution) return this.redraw();
    this.requirePixels(size.width * size.height);
    this.isLoaded = true;
    super.updateResolution();
    this.getElement();
  }
}
