import type { Size } from "../core/svgSize";
import { QeltTexture, TextureType } from "./qeltTexture";

/** A texture without a picture, for tests of what textures have in common and of those who refer to them. */
export class TestTexture extends QeltTexture {
  readonly type: TextureType;

  constructor({
    type = TextureType.IMAGE as TextureType,
    name = "",
    resolution = -1,
    size = [2048, 1024],
  } = {}) {
    super(null, name, resolution);
    this.type = type;
    this.size = { width: size[0], height: size[1] };
  }

  private readonly size: Size;

  canHaveFilters = () => true;
  getBlob = () => new Blob();
  getProcessedBlob = async () => new Blob();
  isReady = () => true;
  load = async () => {};
  getMaxResolution = () => -1;
  getOriginalResolution = () => Math.max(this.size.width, this.size.height);
  getOriginalSize = () => this.size;
  getElement = (): never => {
    throw new Error("A test texture has no pixels");
  };
  getTextureData = (): never => this.getElement();
  updateResolution = () => this.textureChanged();
}
