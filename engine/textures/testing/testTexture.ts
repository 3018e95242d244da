import { QeltTexture, TextureType } from "../qeltTexture";

/** A texture without a picture, for tests of what textures have in common and of those who refer to them. */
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
