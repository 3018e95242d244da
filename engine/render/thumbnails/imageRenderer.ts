import type { RendererSettings } from "../../library/settings/rendererSettings";
import type { RenderImageOptions } from "../../library/settings/renderImageOptions";
import type { HDRImage } from "../../materials/environment/hdrImage";
import type { RenderScene } from "../scene/renderScene";

export interface ImageRequest {
  readonly options: RenderImageOptions;
  /** Draws three frames into the thumbnail targets, instead of a full series of still frames. */
  readonly thumbnail?: boolean;
  /** Collected, but not processed. The viewer's whole scene by default. */
  readonly renderScene?: RenderScene | null;
  /** The scene's by default. */
  readonly settings?: RendererSettings;
}

export interface RenderedImage {
  readonly blob: Blob;
  readonly canvas: HTMLCanvasElement;
}

/** What thumbnailers need of the viewer's renderer. */
export interface ImageRenderer {
  /** While it is set, no image can be rendered. */
  readonly isContextLost: boolean;
  /** The scene's first picture isn't on the screen yet. Other images would keep the GPU from it. */
  readonly isStarting: boolean;
  renderToImage(request: ImageRequest): RenderedImage;
  /** Resolves when the environment can light an image. */
  cacheCubemap(image: HDRImage): Promise<void>;
}
