/*
 * Builds an image preview and, when a label was given, appends it in a span to the content that
 * the base class makes.
 */
import { createElement } from "../framework/markup";
import { ImagePreview, type ImagePreviewProps } from "../kit/imagePreview";

export interface ImageCompProps extends ImagePreviewProps {
  label?: string;
}

/** An image preview with its name laid over it. */
export class ImageComp extends ImagePreview {
  private readonly label: string | undefined;

  constructor(props: ImageCompProps = {}) {
    // The fixed value comes after the spread, so a `crossorigin` in the props can't replace it.
    super({ ...props, crossorigin: "anonymous" });
    this.label = props.label;
    // Leaving `hoverable` out counts as true.
    this.addClass("previewImage").toggleClass("hoverable", props.hoverable !== false);
  }

  getLabel(): string | undefined {
    return this.label;
  }

  setLoading(loading = true): this {
    this._element?.classList.toggle("-loading", loading);
    return this;
  }

  override content(): HTMLElement {
    const element = super.content();
    if (this.label) element.append(createElement("span", "previewImage_name", this.label));
    return element;
  }
}
