/*
 * Holds the settings of an image widget and passes on every change of its picture as a change of
 * the settings. The texture lives in a `TextureConfig`, whose signal leads to `onConfigChange`;
 * that method emits and moves the subscription to the current texture. Changes inside that texture
 * then arrive at `onTextureChange`.
 */
import { storeFields } from "../../../core/settings/fields";
import { Signal } from "../../../core/signal";
import { type QeltTexture, type TextureChange, TextureChangeType } from "../../../textures/qeltTexture";
import {
  TextureConfig,
  type TextureConfigChange,
  TextureConfigChangeType,
} from "../../../textures/settings/textureConfig";
import type { TextureFilterSettings } from "../../../textures/settings/textureFilterSettings";
import type { TextureMapSettings } from "../../../textures/settings/textureMapSettings";
import { CssBorderLayout } from "../compositions";
import { acceptAll, withGroup } from "../fieldGroups";
import { UserInterface } from "../userInterface";
import { DIMENSION_TYPE, userInterfaceObjects } from "../vocabulary";
import type { SettingsChange } from "../widgetSettings";

const IMAGE = {
  /** Set for images of an older layout, whose corners are rounded like those of the panel around them. */
  legacy: false,
};

export class ImageDataSettings extends withGroup(CssBorderLayout, "own", IMAGE, acceptAll) {
  readonly textureConfig = new TextureConfig();
  /** Emits for the image of an older layout, which is ready only after the element. */
  readonly sigLegacyTextureLoaded = new Signal<QeltTexture>();
  /**
   * The texture that `onTextureChange` is connected to. It is kept apart from `texture`, which
   * already returns the new one when the change is signalled.
   */
  private followedTexture: QeltTexture | null = null;

  constructor() {
    super();
    storeFields<ImageDataSettings>(this, { heightType: DIMENSION_TYPE.FILL, height: 196 });
    this.textureConfig.sigChange.connect(this.onConfigChange, this);
  }

  get texture(): QeltTexture | null {
    return this.textureConfig.texture;
  }

  /**
   * Needs no emit of its own, because the configuration signals the change back to
   * `onConfigChange`.
   */
  set texture(texture: QeltTexture | null) {
    this.textureConfig.texture = texture;
  }

  set mapping(mapping: TextureMapSettings) {
    this.textureConfig.mapping = mapping;
  }

  set filters(filters: TextureFilterSettings) {
    this.textureConfig.filters = filters;
  }

  /**
   * Copying the configuration can emit `sigChange` before the remaining fields are copied, so a
   * listener may be called in between.
   */
  override ownCopy(other: ImageDataSettings): void {
    this.textureConfig.copy(other.textureConfig);
    super.ownCopy(other);
  }

  /**
   * The configuration isn't one of the group's fields and has to be compared separately.
   */
  override ownEquals(other: ImageDataSettings): boolean {
    return super.ownEquals(other) && this.textureConfig.equals(other.textureConfig);
  }

  protected override describeCopy(_other: this): SettingsChange {
    return { s: this, data: "" };
  }

  private onConfigChange({ type }: TextureConfigChange): void {
    this.sigChange.emit(this);
    if (type !== TextureConfigChangeType.TEXTURE) return;
    // Without this, a replaced texture would go on triggering changes of these settings. Both
    // calls pass the same method and receiver, so that the connection is found again.
    this.followedTexture?.sigChange.disconnect(this.onTextureChange, this);
    this.followedTexture = this.texture;
    this.followedTexture?.sigChange.connect(this.onTextureChange, this);
  }

  private onTextureChange({ type }: TextureChange): void {
    // Changes of type `FRAME` are left out, so they cause no update of the widget.
    if (type !== TextureChangeType.FRAME) this.sigChange.emit(this);
  }
}

/** An image. */
export class ImageData extends UserInterface<ImageDataSettings> {
  readonly type = userInterfaceObjects.IMAGE;

  constructor(
    settings = new ImageDataSettings(),
    name = "Image",
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, name, settings, instanceId);
  }
}
