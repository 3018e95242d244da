import { OBJECT_FIT } from "../core/enums";
import { Signal } from "../core/signal";
import type { Expression } from "../expressions/expression";
import type { ExpressionContext } from "../expressions/expressionNode";
import type { QeltTexture } from "../textures/qeltTexture";
import { TextureFilterSettings } from "../textures/textureFilterSettings";
import { TextureMapSettings } from "../textures/textureMapSettings";

export interface ImageBGOptionsChange {
  readonly s: ImageBGOptions;
  /** Whether it shows in the picture. */
  readonly appearance: boolean;
  /** Whether something that projects store has changed. */
  readonly settings: boolean;
  /** Whether there is another image now; only said when one was set or copied. */
  readonly image?: boolean;
}

/** The value if it is a texture, or at least can load like one. */
export function asLoadableImage(value: unknown): QeltTexture | null {
  return typeof (value as QeltTexture | null | undefined)?.load === "function"
    ? (value as QeltTexture)
    : null;
}

/** A picture behind the scene. It fills the view by `fit`, whatever the mapping says. */
export class ImageBGOptions {
  readonly sigChange = new Signal<ImageBGOptionsChange>();
  readonly mapping = new TextureMapSettings();
  readonly filters = new TextureFilterSettings();
  private pImage: QeltTexture | null = null;
  private pFit: OBJECT_FIT = OBJECT_FIT.COVER;

  constructor() {
    this.mapping.sigChange.connect(this.announceAll, this);
    this.filters.sigChange.connect(this.announceAll, this);
  }

  get image(): QeltTexture | null {
    return this.pImage;
  }

  /** Anything but a texture leaves none. A new image shows, and is announced to do so, when it has loaded. */
  set image(value: unknown) {
    const image = asLoadableImage(value);
    if (image === this.pImage) return;
    this.replaceImage(image);
    this.announce(image === null, true, true);
    this.loadAssignedImage();
  }

  get fit(): OBJECT_FIT {
    return this.pFit;
  }

  set fit(fit: OBJECT_FIT) {
    if (fit === this.pFit) return;
    this.pFit = fit;
    this.announceAll();
  }

  getExpressions(): Expression[] {
    return this.mapping.getExpressions();
  }

  setContext(context: ExpressionContext): this {
    this.mapping.setContext(context);
    return this;
  }

  clone(): ImageBGOptions {
    const clone = new ImageBGOptions();
    clone.copy(this);
    return clone;
  }

  copy(other: ImageBGOptions): void {
    if (this.equals(other)) return;
    const isNewImage = other.pImage !== this.pImage;
    this.replaceImage(other.pImage);
    this.pFit = other.pFit;
    this.mapping.copy(other.mapping);
    this.filters.copy(other.filters);
    this.announce(this.pImage === null, true, isNewImage);
    this.loadAssignedImage();
  }

  equals(other: ImageBGOptions): boolean {
    return (
      this.pImage === other.pImage &&
      this.pFit === other.pFit &&
      this.mapping.equals(other.mapping) &&
      this.filters.equals(other.filters)
    );
  }

  loadAssignedImage(): void {
    this.pImage?.load().then(
      () => this.announceAppearance(),
      () => {}, // the texture tells those who wait for it
    );
  }

  private replaceImage(image: QeltTexture | null): void {
    this.pImage?.sigChange.disconnect(this.announceAppearance, this);
    this.pImage = image;
    image?.sigChange.connect(this.announceAppearance, this);
  }

  private announceAppearance(): void {
    this.announce(true, false);
  }

  private announceAll(): void {
    this.announce(true, true);
  }

  private announce(appearance: boolean, settings: boolean, image?: boolean): void {
    const change = { s: this, appearance, settings };
    this.sigChange.emit(image === undefined ? change : { ...change, image });
  }
}
