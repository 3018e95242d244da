import type { LibraryObject } from "../../../core/model/libraryObject";
import { peekField, storeFields } from "../../../core/settings/fields";
import { type QeltTexture, type TextureChange, TextureChangeType } from "../../../textures/qeltTexture";
import {
  type TextureConfig,
  type TextureConfigChange,
  TextureConfigChangeType,
} from "../../../textures/settings/textureConfig";
import { CssBorderBgFontLayout } from "../compositions";
import { isPresent, withGroup } from "../fieldGroups";
import { FLEX_POSITION, LIGHT_GREY, SINGLE_CHOICE_COMPS, SOFT_GREY, WHITE } from "../vocabulary";

const SWITCHER = {
  style: SINGLE_CHOICE_COMPS.SELECT as SINGLE_CHOICE_COMPS,
  /** Whether swatches come with the name of the current choice. */
  displayName: false,
  alignment: FLEX_POSITION.START as FLEX_POSITION,
  /** The pixels between swatches. */
  spacing: 8,
  /** The longer side of a swatch in pixels. */
  swatchSize: 24,
  /** Whether a swatch takes the proportions of its image; else it is a square. */
  swatchPreserveAspectRatio: true,
  /** Whether the widget is left out while it has nothing to offer. */
  autoHide: false,
  swatchesNeedUpdate: false,
};

const accepts = (value: unknown, field: string) => field === "swatchPreserveAspectRatio" || isPresent(value);

/**
 * The base of widgets that offer a choice of objects, in a list or as swatches. Swatches have no background.
 *
 * The images of the swatches are texture slots, in the order in which projects store them. Copies of the settings share
 * the slots, but only the settings that were given a slot follow its changes.
 */
export class SwitcherSettings extends withGroup(CssBorderBgFontLayout, "own", SWITCHER, accepts) {
  /** While a project loads, the slots whose objects aren't there yet. Those that can't be read are null. */
  declare __preloadedPreviewConfigs__?: readonly (TextureConfig | null)[];
  private readonly previewConfigs = new Map<LibraryObject, TextureConfig>();
  private readonly trackedTextures = new Set<QeltTexture>();

  constructor() {
    super();
    storeFields<SwitcherSettings>(this, {
      borderColor: LIGHT_GREY,
      borderColorEnabled: true,
      borderHoverColor: SOFT_GREY,
      borderHoverEnabled: true,
      activeBorderEnabled: true,
      background: WHITE,
      backgroundHover: LIGHT_GREY,
    });
  }

  isSwatch(): boolean {
    return this.style === SINGLE_CHOICE_COMPS.SWATCH;
  }

  /** Whether all swatches have to be redrawn. The code that draws them resets it. */
  override get swatchesNeedUpdate(): boolean {
    return peekField(this, "swatchesNeedUpdate") && this.isSwatch();
  }

  override set swatchesNeedUpdate(value: boolean) {
    storeFields<SwitcherSettings>(this, { swatchesNeedUpdate: value });
  }

  override get background(): string {
    return super.background;
  }

  override set background(color: string) {
    if (!this.isSwatch()) super.background = color;
  }

  override get backgroundEnabled(): boolean {
    return super.backgroundEnabled && !this.isSwatch();
  }

  override set backgroundEnabled(enabled: boolean) {
    if (!this.isSwatch()) super.backgroundEnabled = enabled;
  }

  override get backgroundHoverEnabled(): boolean {
    return super.backgroundHoverEnabled && !this.isSwatch();
  }

  override set backgroundHoverEnabled(enabled: boolean) {
    if (!this.isSwatch()) super.backgroundHoverEnabled = enabled;
  }

  getReferences(): LibraryObject[] {
    return [];
  }

  getPreviewConfig(object: LibraryObject): TextureConfig | undefined {
    return this.previewConfigs.get(object);
  }

  getPreviewConfigById(databaseId: string): TextureConfig | undefined {
    for (const [object, config] of this.previewConfigs) {
      if (object.getDatabaseId() === databaseId) return config;
    }
    return undefined;
  }

  /** A copy. */
  getPreviewConfigMap(): Map<LibraryObject, TextureConfig> {
    return new Map(this.previewConfigs);
  }

  /** An object keeps the slot that it has, unless that is to be replaced. */
  setPreviewConfig(
    object: LibraryObject | null | undefined,
    config: TextureConfig | null | undefined,
    replace = false,
  ): void {
    if (!object || !config) return;
    const former = this.previewConfigs.get(object);
    if (former && !replace) return;
    former?.sigChange.disconnect(this.onConfigChange, this);
    this.previewConfigs.set(object, config);
    config.sigChange.connect(this.onConfigChange, this);
    this.sigChange.emit(this);
  }

  /** Returns whether the object had a slot. */
  removePreviewConfig(object: LibraryObject): boolean {
    this.previewConfigs.get(object)?.sigChange.disconnect(this.onConfigChange, this);
    const isRemoved = this.previewConfigs.delete(object);
    if (isRemoved) this.sigChange.emit(this);
    return isRemoved;
  }

  /** Stores the entries as they are, without listening to their slots or emitting. */
  copyPreviewConfigMap(configs: ReadonlyMap<LibraryObject, TextureConfig>): void {
    this.previewConfigs.clear();
    for (const [object, config] of configs) this.previewConfigs.set(object, config);
  }

  previewConfigMapEquals(configs: ReadonlyMap<LibraryObject, TextureConfig>): boolean {
    if (configs.size !== this.previewConfigs.size) return false;
    return [...this.previewConfigs].every(([object, config]) => configs.get(object)?.equals(config));
  }

  /** The images of the slots, each once. */
  getTextures(): QeltTexture[] {
    const textures = [...this.previewConfigs.values()].map(({ texture }) => texture);
    return [...new Set(textures)].filter((texture) => texture !== null);
  }

  /** The images that show. */
  getUsedTextures(): QeltTexture[] {
    return this.isSwatch() ? this.getTextures() : [];
  }

  override ownCopy(other: SwitcherSettings): void {
    this.copyPreviewConfigMap(other.getPreviewConfigMap());
    super.ownCopy(other);
  }

  override ownEquals(other: SwitcherSettings): boolean {
    return super.ownEquals(other) && this.previewConfigMapEquals(other.getPreviewConfigMap());
  }

  private onConfigChange({ type }: TextureConfigChange): void {
    this.sigChange.emit(this);
    if (type === TextureConfigChangeType.TEXTURE) this.trackTextures();
  }

  private trackTextures(): void {
    const textures = new Set(this.getTextures());
    for (const texture of this.trackedTextures) {
      if (textures.has(texture)) continue;
      this.trackedTextures.delete(texture);
      texture.sigChange.disconnect(this.onTextureChange, this);
    }
    for (const texture of textures) {
      if (this.trackedTextures.has(texture)) continue;
      this.trackedTextures.add(texture);
      texture.sigChange.connect(this.onTextureChange, this);
    }
  }

  private onTextureChange({ type }: TextureChange): void {
    if (type !== TextureChangeType.FRAME) this.sigChange.emit(this);
  }
}
