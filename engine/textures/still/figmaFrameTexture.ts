import { TextureType } from "../qeltTexture";
import { RasterTexture } from "./rasterTexture";

/** The image of a frame in a design tool, with the link to it. `refreshBlob` fetches the image. */
export class FigmaFrameTexture extends RasterTexture {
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
