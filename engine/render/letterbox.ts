import { type Box2, Vector4 } from "../core/math";

/** In the units of the display, not rounded. */
export interface Letterbox {
  readonly top: number;
  readonly left: number;
  readonly width: number;
  readonly height: number;
}

/** Where an image lies when it is fitted into a display and centred. */
export function getLetterbox(
  imageWidth: number,
  imageHeight: number,
  displayWidth: number,
  displayHeight: number,
): Letterbox {
  return getLetterboxFromAspect(imageWidth / imageHeight, displayWidth, displayHeight);
}

export function getLetterboxFromAspect(
  imageAspect: number,
  displayWidth: number,
  displayHeight: number,
): Letterbox {
  const displayAspect = displayWidth / displayHeight;
  const width = imageAspect < displayAspect ? displayHeight * imageAspect : displayWidth;
  const height = imageAspect > displayAspect ? displayWidth / imageAspect : displayHeight;
  return { top: (displayHeight - height) / 2, left: (displayWidth - width) / 2, width, height };
}

/** Left, top, width and height of a camera's image within a rectangle; all of it for a camera without an aspect. */
export function getAspectScissor({ min, max }: Box2, cameraAspect?: number | null): Vector4 {
  const [fullWidth, fullHeight] = [max.x - min.x, max.y - min.y];
  if (!cameraAspect) return new Vector4(0, 0, fullWidth, fullHeight);
  const { left, top, width, height } = getLetterboxFromAspect(cameraAspect, fullWidth, fullHeight);
  return new Vector4(left, top, width, height);
}
