import type { Vector2Like } from "../../../core/math";
import type { MarkerSize } from "../../../objects/hotspot/hotspotSettings";
import { AnimatedTexture } from "../../../textures/animated/animatedTexture";
import type { QeltTexture } from "../../../textures/qeltTexture";
import type { TextureConfig } from "../../../textures/settings/textureConfig";
import { SVGTexture } from "../../../textures/svg/svgTexture";
import { isolateTree } from "../../elements/isolateStyles";
import type { ComponentProps } from "../../framework/component";
import { createElement } from "../../framework/markup";
import { FloatingUi } from "../../panels/floatingUi";
import { SYSTEM_UI_TYPE } from "../../panels/systemUisWrapper";
import { createAnimatedPreviewElement, unregisterAnimatedPreview } from "../../previews/animatedPreviews";
import { getSlotFilter } from "../../previews/textureConfigUi";
import styles from "./hotspotImageMarker.css?inline";

export interface MarkerProps extends ComponentProps {
  readonly position?: Vector2Like;
  readonly ignorePointer?: boolean;
  readonly fontPrefix?: string;
}

type MarkerImage = HTMLElement | SVGSVGElement;

let styleSheet: CSSStyleSheet | undefined;

function getStyleSheet(): CSSStyleSheet {
  if (!styleSheet) {
    styleSheet = new CSSStyleSheet();
    styleSheet.replaceSync(styles);
  }
  return styleSheet;
}

function copySvg(texture: SVGTexture): SVGSVGElement | undefined {
  const svg = texture.getSvgElement()?.cloneNode(true) as SVGSVGElement | undefined;
  // Browsers show the title that a drawing program has written as a tooltip, over the card that the marker opens.
  for (const title of svg?.querySelectorAll("title") ?? []) title.remove();
  const { width, height } = texture.getOriginalSize();
  // Without a view box another size would crop the drawing instead of scaling it.
  if (width > 0 && !svg?.hasAttribute("viewBox")) svg?.setAttribute("viewBox", `0 0 ${width} ${height}`);
  return svg;
}

/**
 * The image of one hotspot over the canvas. It reports "requestUpdate" when it is hovered, left, or has a new image.
 * The image lies in a shadow tree, which keeps the style sheets and ids of a project's SVG away from the page.
 */
export class HotspotImageMarker extends FloatingUi {
  override floatingUiType = SYSTEM_UI_TYPE.HOTSPOT;
  private image: MarkerImage = createElement("img");
  /** The latest call of `setImage` that changed something. */
  private request: { readonly texture: QeltTexture; readonly play: boolean } | null = null;
  /** The slot that an animated preview is registered for. Hotspots share their slots, but a slot has one preview. */
  private previewSlot: TextureConfig | null = null;
  private src = "";
  private hovered = false;
  private readonly fontPrefix: string;

  constructor({ position, ignorePointer = false, fontPrefix = "", ...props }: MarkerProps = {}) {
    super({ hoverable: true, visible: false, ...props });
    this.fontPrefix = fontPrefix;
    this.hideOnMousedown(false).addClass("hotspots").toggleClass("ignorePointer", ignorePointer);
    if (position) this.updatePosition(position);
  }

  /** The data URI of the texture that shows. */
  getSrc(): string {
    return this.src;
  }

  override updatePosition({ x, y }: Vector2Like): void {
    Object.assign(this.style, { left: `${x}px`, top: `${y}px` });
  }

  setDimensions(normal?: MarkerSize, hover?: MarkerSize): void {
    this.updateDimensions(this.hovered ? hover : normal);
  }

  updateDimensions(size?: MarkerSize): void {
    if (!size) return;
    const { image } = this;
    for (const [name, length] of [
      ["width", size.w],
      ["height", size.h],
    ] as const) {
      if (!(image instanceof SVGElement)) image.style[name] = `${length}px`;
      else if (image.getAttribute(name) !== `${Math.floor(length)}`)
        image.setAttribute(name, `${Math.floor(length)}`);
    }
  }

  /** Called in every frame, and cheap while the texture stays the same. */
  setImage(slot: TextureConfig, play = true, fallback?: QeltTexture | null): void {
    const texture = slot.texture ?? fallback;
    if (!texture) return;
    this.style.filter =
      texture instanceof AnimatedTexture || slot.filters.isDefault() ? "" : getSlotFilter(slot);
    if (texture === this.request?.texture && play === this.request.play) return;
    this.request = { texture, play };
    this.loadImage(this.request, slot).catch((error) =>
      console.warn(`Failed to show the image "${texture.getName()}":`, error),
    );
  }

  override content(): HTMLElement {
    const element = Object.assign(createElement("div"), { tabIndex: 0, role: "button" });
    const root = element.attachShadow({ mode: "open" });
    root.adoptedStyleSheets = [getStyleSheet()];
    root.append(this.image);
    return element;
  }

  override setConnections(): void {
    this.connections.connect(this.sigMouseOver, (hovered) => {
      this.hovered = hovered;
      this.emit({ action: "requestUpdate" });
    });
    this.connections.on(this.element(), "keydown", (event) => {
      if (event.key !== "Enter" && event.key !== " ") return;
      event.preventDefault();
      this.element().click();
    });
  }

  override onDispose(): void {
    this.request = null;
    this.releasePreview();
  }

  private async loadImage(request: NonNullable<typeof this.request>, slot: TextureConfig): Promise<void> {
    const { texture, play } = request;
    const src = await texture.getDataUri();
    if (this.request !== request) return;
    this.releasePreview();
    let image: MarkerImage | undefined;
    if (texture instanceof AnimatedTexture) {
      const ownSlot = slot.clone();
      this.previewSlot = ownSlot;
      image = await createAnimatedPreviewElement(texture, ownSlot, play);
      if (this.request !== request) return unregisterAnimatedPreview(ownSlot);
    } else if (texture instanceof SVGTexture) image = copySvg(texture);
    image ??= Object.assign(createElement("img"), { src, alt: texture.getName() });

    image.setAttribute("draggable", "false");
    this.image.replaceWith(image);
    this.image = image;
    const root = this.element().shadowRoot as ShadowRoot;
    root.adoptedStyleSheets = [...isolateTree(root, this.fontPrefix), getStyleSheet()];
    this.src = src;
    this.emit({ action: "requestUpdate" });
  }

  private releasePreview(): void {
    if (this.previewSlot) unregisterAnimatedPreview(this.previewSlot);
    this.previewSlot = null;
  }
}
