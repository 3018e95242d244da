import { PictureTexture } from "./pictureTexture";
import { TextureType } from "./qeltTexture";

/** The picture of a frame in a design tool, with the link to it. `refreshBlob` brings the picture. */
export class FigmaFrameTexture extends PictureTexture {
  readonly type = TextureType.FIGMA_FRAME;

  constructor(
    private readonly figmaFrameUrl: string,
    name?: string,
    id?: string | null,
    resolution?: number,
    instanceId?: string | null,
  ) {
    super(id, name, resolution, false, instanceId);
  }

  getFigmaFrameUrl(): string {
    return this.figmaFrameUrl;
  }
}
