import { OBJECT_FIT } from "../../core/enums";
import { copyFields, equalFields, part, withFields } from "../../core/settings/fields";
import { Settings } from "../../core/settings/settings";
import type { Expression } from "../../expressions/expression";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import type { QeltTexture } from "../../textures/qeltTexture";
import { TextureFilterSettings } from "../../textures/settings/textureFilterSettings";
import { TextureMapSettings } from "../../textures/settings/textureMapSettings";

export interface ImageBGOptionsChange {
  readonly s: ImageBGOptions;
  /** Whether it is drawn. */
  readonly appearance: boolean;
  /** Whether something that projects store has changed. */
  readonly settings: boolean;
  /** Whether the image was replaced; only present when one was set or copied. */
  readonly image?: boolean;
}

/** The value if it is a texture, or at least can load like one. */
export function asLoadableImage(value: unknown): QeltTexture | null {
  return typeof (value as QeltTexture | null | undefined)?.load === "function"
    ? (value as QeltTexture)
    : null;
}

/** An image behind the scene. It fills the view according to `fit`, regardless of the mapping. */
export class ImageBGOptions extends withFields(Settings<ImageBGOptionsChange>, {
  fit: OBJECT_FIT.COVER as OBJECT_FIT,
  mapping: part(() => new TextureMapSettings()),
  filters: part(() => new TextureFilterSettings()),
}) {
  private pImage: QeltTexture | null = null;

  get image(): QeltTexture | null {
    return this.pImage;
  }

  /** Anything but a texture clears it. A new image becomes visible when it has loaded, which emits a change. */
  set image(value: unknown) {
    const image = asLoadableImage(value);
    if (image === this.pImage) return;
    this.replaceImage(image);
    this.emitChange(image === null, true, true);
    this.loadAssignedImage();
  }

  getExpressions(): Expression[] {
    return this.mapping.getExpressions();
  }

  setContext(context: ExpressionContext): this {
    this.mapping.setContext(context);
    return this;
  }

  override copy(other: ImageBGOptions): void {
    if (this.equals(other)) return;
    const isNewImage = other.pImage !== this.pImage;
    this.replaceImage(other.pImage);
    copyFields<ImageBGOptions>(this, other);
    this.emitChange(this.pImage === null, true, isNewImage);
    this.loadAssignedImage();
  }

  override equals(other: ImageBGOptions): boolean {
    return this.pImage === other.pImage && equalFields<ImageBGOptions>(this, other);
  }

  loadAssignedImage(): void {
    this.pImage?.load().then(
      () => this.emitAppearanceChange(),
      () => {}, // callers that await the texture get the error
    );
  }

  private replaceImage(image: QeltTexture | null): void {
    this.pImage?.sigChange.disconnect(this.emitAppearanceChange, this);
    this.pImage = image;
    image?.sigChange.connect(this.emitAppearanceChange, this);
  }

  private emitAppearanceChange(): void {
    this.emitChange(true, false);
  }

  override onFieldChange(): void {
    this.emitChange(true, true);
  }

  private emitChange(appearance: boolean, settings: boolean, image?: boolean): void {
    const change = { s: this, appearance, settings };
    this.sigChange.emit(image === undefined ? change : { ...change, image });
  }
}
