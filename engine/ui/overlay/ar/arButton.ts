import { Alignment } from "../../../core/enums";
import { blobToDataUrl } from "../../../core/files/binary";
import { AppContext } from "../../../core/settings/appContext";
import { isNullValue } from "../../../core/values/plainValues";
import { Component } from "../../framework/component";
import { CLASS_HIDDEN } from "../../framework/constants";
import { createElement, toRem } from "../../framework/markup";
import { generateDefaultSpinner } from "../../framework/spinner";
import { BUTTON_TYPES, Button } from "../../kit/button";

/** A URL, or a file of the project. */
export type ButtonImage = string | { readonly name: string; readonly file: Blob };

/** Sizes are in pixels. A missing alignment or padding keeps its value; the others go back to their defaults. */
export interface ArButtonLook {
  readonly visibility?: boolean;
  readonly customImage?: ButtonImage | null;
  readonly alignment?: string | null;
  readonly padding?: number | string | null;
  readonly width?: number | null;
}

const DEFAULT_ICON = "icon-AR_TEMP";
const DEFAULT_WIDTH = 32;
const ICON_SIZE = 16;
const CORNERS: Readonly<Record<string, readonly string[]>> = {
  [Alignment.TOP_LEFT]: ["top", "left"],
  [Alignment.TOP_RIGHT]: ["top", "right"],
  [Alignment.BOTTOM_RIGHT]: ["bottom", "right"],
};

/** That of the viewer which is being built. */
export const getArOrigin = (): string => AppContext.conf.origin || location.origin;

/** A button in a corner of the canvas. It reports "open". */
export class ArButton extends Component {
  protected readonly button = new Button({ css: "ar_button-elem", icon: DEFAULT_ICON });
  /** The URL or the file name of the image; null for the icon. */
  protected shown: { readonly url: string } | { readonly name: string } | null = null;
  private readonly origin = getArOrigin();
  private readonly spinner = generateDefaultSpinner();
  private corner = CORNERS[Alignment.TOP_LEFT];
  private padding = 20;
  /** Counts the changes of the image, so that a file that is read late doesn't replace a newer one. */
  private revision = 0;

  constructor() {
    super({ css: "ar_button" });
    this.button.setAttribute("aria-label", "AR button");
    this.button.sigClick.connect(() => this.fakeButtonClick());
    this.place({});
    this.hideSpinner();
  }

  fakeButtonClick(): void {
    this.emit({ action: "open" });
  }

  async updateArButton(look: ArButtonLook): Promise<void> {
    this.place(look);
    if (look.customImage) await this.updateImage(look.customImage);
    else this.setDefaultImage();
  }

  setDefaultImage(): void {
    this.revision++;
    this.shown = null;
    this.button.updateButton({ buttonType: BUTTON_TYPES.ICON, icon: DEFAULT_ICON });
    this.hideSpinner();
  }

  async updateImage(image: ButtonImage): Promise<void> {
    const revision = ++this.revision;
    const { shown } = this;
    if (typeof image === "string") {
      const url = this.resolveImageUrl(image);
      if (url !== null) this.showImage(url, { url });
    } else if (!(shown && "name" in shown && shown.name === image.name)) {
      this.showSpinner();
      const url = await blobToDataUrl(image.file);
      if (revision !== this.revision || this.isDisposed()) return;
      this.showImage(url, { name: image.name });
    }
    this.hideSpinner();
  }

  showSpinner(): void {
    this.hideSpinner(false);
  }

  hideSpinner(isHidden = true): void {
    this.spinner.classList.toggle(CLASS_HIDDEN, isHidden);
    this.button.toggleClass("-invisible", !isHidden);
  }

  override content(): HTMLElement {
    return createElement("div", "", this.button, this.spinner);
  }

  /** Null keeps the image. A project has one image URL, whose query holds its version. */
  protected resolveImageUrl(image: string): string | null {
    const { shown } = this;
    const url = image.includes("https") ? image : `${this.origin}/ar/data/${image.replace(/^\//, "")}`;
    const version = (text: string) => text.split("?")[1];
    return shown && "url" in shown && version(shown.url) === version(url) ? null : url;
  }

  protected place({ visibility, alignment, padding, width }: ArButtonLook): void {
    const size = width || DEFAULT_WIDTH;
    this.button.setVisible(visibility !== false);
    this.corner = CORNERS[alignment ?? ""] ?? this.corner;
    if (!isNullValue(padding)) this.padding = Number(padding);
    for (const edge of ["top", "right", "bottom", "left"])
      this.style[edge] = this.corner.includes(edge) ? toRem(this.padding) : "initial";
    this.style.width = toRem(size);
    this.style["--icon-scale"] = String(size / ICON_SIZE);
  }

  private showImage(source: string, shown: ArButton["shown"]): void {
    this.shown = shown;
    this.button.updateButton({ buttonType: BUTTON_TYPES.IMAGE, source, alt: "AR button" });
  }
}
