import { QeltTexture, TextureType } from "../qeltTexture";

/** A texture without an image, for tests of the base class and of code that refers to textures. */
export class TestTexture extends QeltTexture {
  readonly type: TextureType;

  constructor({ type = TextureType.IMAGE as TextureType, name = "", resolution = -1 } = {}) {
    super(null, name, resolution);
    this.type = type;
    this.isLoaded = true;
  }

  getOriginalSize = () => ({ width: 2048, height: 1024 });
  getBlob = () => null;
  getProcessedBlob = async () => new Blob();
  getTextureData = () => this.getElement();
  getElement = (): never => {
    throw new Error("A test texture has no pixels");
  };

  override updateResolution(): void {
    this.textureChanged();
  }
}
