/*
 * Shows an image, an SVG or a QR code in one box and switches a loading indicator as the content
 * becomes ready. A QR code is first turned into a data URL and then takes the path of an ordinary
 * image through setImage. Image and SVG share the element, and showSvg hides one of them. The
 * indicator is a spinner or, where none was made, a class on the component.
 */
import type { QRCodeToDataURLOptions } from "qrcode";
import { reportError } from "../../core/errorReporter";
import { Component, type ComponentProps } from "../framework/component";
import { CLASS_HIDDEN, CLASS_HIDDEN_VISIBILITY } from "../framework/constants";
import { createElement } from "../framework/markup";
import { generateDefaultSpinner } from "../framework/spinner";

export const PREVIEW_LOADING_STYLE = { SPINNER: "SPINNER", GRADIENT: "GRADIENT" } as const;
export type PREVIEW_LOADING_STYLE = keyof typeof PREVIEW_LOADING_STYLE;

export const PREVIEW_CORNER_STYLE = { ROUND: "round", ROUNDED_RECT: "rounded-rect", RECT: "rect" } as const;
export type PREVIEW_CORNER_STYLE = (typeof PREVIEW_CORNER_STYLE)[keyof typeof PREVIEW_CORNER_STYLE];

export interface ImagePreviewProps extends ComponentProps {
  src?: string;
  alt?: string;
  /** An image to show instead of a new one. */
  img?: HTMLImageElement;
  crossorigin?: "anonymous" | "use-credentials";
  objectFit?: string;
  fullWidth?: boolean;
  rounding?: PREVIEW_CORNER_STYLE;
  loadingStyle?: PREVIEW_LOADING_STYLE;
}

/**
 * An empty data URL: it causes no request to a server, and since it doesn't decode as an image,
 * onload doesn't fire for it.
 */
const NO_IMAGE = "data:,";

/** Resolves to a PNG data URL. The generator is loaded on first use. */
export async function createQrDataUrl(text: string, options: QRCodeToDataURLOptions = {}): Promise<string> {
  const { default: generator } = await import("qrcode");
  return generator.toDataURL(text, options);
}

/** An image, SVG or QR code with a loading indicator. */
export class ImagePreview extends Component {
  private readonly image: HTMLImageElement;
  /** Missing with the gradient style. */
  private readonly spinner: SVGElement | undefined;
  private svg: SVGElement | undefined;
  private src: string;

  constructor(props: ImagePreviewProps = {}) {
    super(props);
    const { src = "", alt = "", img, crossorigin, objectFit, rounding } = props;
    this.src = src || (img?.src ?? "");
    this.image = img ?? createElement("img");
    // Set before the source of a new image, so that its load already uses this mode.
    if (crossorigin) this.image.crossOrigin = crossorigin;
    // A given image keeps its own source, alternative text and draggable setting.
    if (!img) Object.assign(this.image, { src: src || NO_IMAGE, alt, draggable: false });
    if (objectFit) this.setObjectFit(objectFit);
    if (props.loadingStyle !== PREVIEW_LOADING_STYLE.GRADIENT) this.spinner = generateDefaultSpinner();
    // ROUND has no class of its own; the values of the other styles serve as class names, such as
    // "rect".
    if (rounding !== PREVIEW_CORNER_STYLE.ROUND) this.addClass(rounding);
    this.toggleClass("fullWidth", !!props.fullWidth).setAttribute("data-alt", alt);
    this.image.onload = () => this.setImageLoaded(true);
    this.setImageLoaded(!!img?.naturalWidth); // a given image may have loaded long ago
  }

  getSrc(): string {
    return this.src;
  }

  async getBlob(): Promise<Blob> {
    // Fetches what the image element holds, even while an SVG is shown. Without an image that is
    // the empty data URL, which gives an empty blob.
    return (await fetch(this.image.src)).blob();
  }

  setImage(src: string, alt?: string): this {
    this.src = src;
    this.image.src = src || NO_IMAGE;
    if (alt) this.image.alt = alt;
    // An image that the browser already holds can be complete at once; otherwise onload follows.
    this.setImageLoaded(this.image.complete);
    // The SVG is hidden but kept, so showSvg(true) can bring it back.
    this.showSvg(false);
    return this;
  }

  setSvg(svg: SVGElement): this {
    this.svg?.remove();
    this.svg = svg;
    // Before the element exists nothing is appended, and content() places the SVG later.
    this._element?.append(svg);
    // Needs the field set above: with neither a source nor an SVG, setImageLoaded would return
    // before it hides the indicator.
    this.setImageLoaded(true);
    this.showSvg(true);
    return this;
  }

  showSvg(show: boolean): void {
    this.image.classList.toggle(CLASS_HIDDEN, show);
    this.svg?.classList.toggle(CLASS_HIDDEN, !show);
  }

  /** Returns at once; the code shows when it is ready. */
  setQR(text: string, options?: QRCodeToDataURLOptions): this {
    // The component may be disposed while the code is generated, and the result is then dropped. A
    // failed import or encoding goes to reportError.
    createQrDataUrl(text, options).then((url) => this.isDisposed() || this.setImage(url), reportError);
    return this;
  }

  /** With nothing to show, the loading indicator stays as it is. */
  setImageLoaded(loaded: boolean): void {
    this.image.classList.toggle(CLASS_HIDDEN_VISIBILITY, !loaded);
    if (loaded && !this.src && !this.svg) return;
    if (this.spinner) this.spinner.classList.toggle(CLASS_HIDDEN, loaded);
    else this.toggleClass("gradientLoading", !loaded);
  }

  setObjectFit(fit: string): this {
    this.image.style.objectFit = fit;
    return this;
  }

  observeImage(observer: IntersectionObserver): void {
    observer.observe(this.image);
  }

  unobserveImage(observer: IntersectionObserver): void {
    observer.unobserve(this.image);
  }

  /**
   * Only takes the element out of the page; nothing is disposed.
   */
  destroy(): void {
    this._element?.remove();
  }

  override content(): HTMLElement {
    return createElement("div", "preview", this.image, this.spinner, this.svg);
  }

  override disconnectSignals(): void {
    super.disconnectSignals();
    if (this.image) this.image.onload = null; // disposal clears the field
  }

  override derefElement(): void {
    super.derefElement();
    // Spinner and image are fields that outlive the element, and content() places the same nodes
    // in the next one.
    this.spinner?.remove();
    this.image.remove();
  }
}
