import type { Camera } from "../../scene/cameras/camera";

/** A request to render one image. Its width follows from the camera's aspect ratio. */
export class RenderImageOptions {
  constructor(
    readonly camera: Camera,
    readonly heightPixels: number,
    /** The media type without "image/". */
    readonly imageFormat = "png",
  ) {}
}
