/*
 * Holds the look of a hotspot marker and works out its size in CSS pixels, at rest and under the
 * pointer. A changed field lands in onFieldChange, which follows a newly set texture and then
 * emits sigChange. Following a texture also loads it, and its measured size becomes the basis of
 * the size getters. Without a measured size they use that of the default image.
 */
import type { Size } from "../../core/files/svgSize";
import { copyFields, equalFields, part, withFields } from "../../core/settings/fields";
import { DEFAULT_HOTSPOT_IMAGE } from "../../materials/builtInTextures";
import { PluginSettings } from "../../scene/plugin/pluginSettings";
import { type QeltTexture, type TextureChange, TextureChangeType } from "../../textures/qeltTexture";
import { TextureConfig } from "../../textures/settings/textureConfig";
import { SVGTexture } from "../../textures/svg/svgTexture";

/** In CSS pixels. */
export interface MarkerSize {
  readonly w: number;
  readonly h: number;
}

export const FALLBACK_MARKER_SIZE: MarkerSize = { w: 16, h: 16 };

/**
 * Shared by all settings, since the default image is the same for each.
 */
let defaultImageSize: MarkerSize | undefined;

/** Measured once, at the first call. */
function getDefaultImageSize(): MarkerSize {
  if (defaultImageSize) return defaultImageSize;
  const { texture } = DEFAULT_HOTSPOT_IMAGE;
  const svg = texture instanceof SVGTexture ? texture.getSvgElement() : null;
  // parseInt ignores a unit, so "24px" gives 24. A missing attribute gives NaN, which fails the
  // test below and leads to the fallback.
  const [w, h] = ["width", "height"].map((name) => Number.parseInt(svg?.getAttribute(name) ?? "", 10));
  defaultImageSize = w > 0 && h > 0 ? { w, h } : FALLBACK_MARKER_SIZE;
  return defaultImageSize;
}

export class HotspotSettings extends withFields(PluginSettings<{ readonly s: HotspotSettings }>, {
  /** Only stored: the viewer ignores it. */
  visibleImage: true,
  /** An empty slot stands for the default marker image. */
  textureConfig: part(() => new TextureConfig()),
  activeCustomDimensions: false,
  /** 0 keeps the image's own width. */
  customWidth: 16,
  hoverSize: 20,
  activeHoverSize: false,
  /** The marker's opacity while geometry hides its point. */
  fade: 0.4,
}) {
  /**
   * The texture whose sigChange is connected, kept so that it can be disconnected after the field
   * has changed.
   */
  private followedTexture: QeltTexture | null = null;
  private textureSize: Size | null = null;

  /** The size of the texture's pixel data, once it has loaded. */
  get originalTextureDim(): Size | null {
    return this.textureSize;
  }

  get texture(): QeltTexture | null {
    return this.textureConfig.texture;
  }

  set texture(texture: QeltTexture | null) {
    this.textureConfig.texture = texture;
  }

  getDimensions(): MarkerSize {
    return this.getImageDimensions(this.activeCustomDimensions, this.customWidth);
  }

  getHoverDimensions(): MarkerSize {
    return this.activeHoverSize ? this.getImageDimensions(true, this.hoverSize) : this.getDimensions();
  }

  /** The image's own size, or that size scaled to the given width. */
  getImageDimensions(useWidth: boolean, width: number): MarkerSize {
    const size = this.originalTextureDim;
    const { w, h } = size ? { w: size.width, h: size.height } : getDefaultImageSize();
    // An image of 32 by 16 at width 20 becomes 20 by 10. Both sources of w and h give positive
    // sizes, so the division stays finite.
    return useWidth && width ? { w: width, h: (width / w) * h } : { w, h };
  }

  clone(): HotspotSettings {
    const clone = new HotspotSettings();
    clone.copy(this);
    return clone;
  }

  copy(other: HotspotSettings): void {
    // Copying equal settings emits nothing.
    if (this.equals(other)) return;
    copyFields<HotspotSettings>(this, other);
    this.sigChange.emit({ s: this });
  }

  equals(other: HotspotSettings): boolean {
    return equalFields<HotspotSettings>(this, other);
  }

  override onFieldChange(): void {
    if (this.texture !== this.followedTexture) this.followTexture();
    this.sigChange.emit({ s: this });
  }

  private followTexture(): void {
    // This has to come before followedTexture is overwritten, or the old texture would go on
    // signalling through these settings.
    this.followedTexture?.sigChange.disconnect(this.onTextureChange, this);
    this.followedTexture = this.texture;
    this.texture?.sigChange.connect(this.onTextureChange, this);
    if (this.texture === null) this.textureSize = null;
    // The texture library reports textures that fail to load.
    this.texture?.load().then(
      () => this.measureTexture(),
      () => {},
    );
  }

  private measureTexture(): void {
    // The texture may have been replaced while it loaded, so the current one is measured, and only
    // if it is ready.
    if (!this.texture?.isReady()) return;
    const { width, height } = this.texture.getTextureData();
    if (width > 0 && height > 0) this.textureSize = { width, height };
  }

  private onTextureChange({ type }: TextureChange): void {
    // New frames of a texture don't count as a change of the settings.
    if (type !== TextureChangeType.FRAME) this.sigChange.emit({ s: this });
  }
}
