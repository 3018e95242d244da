import { CameraFOVStick, convertFovToAspect } from "../../core/math/fieldOfView";
import type { Camera } from "./camera";

/** Keeps in view what a camera was framed for, while the canvas that shows it takes any shape. */
export class ViewFitting {
  private readonly aspectRatio;
  private readonly fov;
  private isWidened = false;

  /** The camera as it is stored, before it is fitted. */
  constructor(framed: Camera) {
    this.aspectRatio = framed.getAspectRatioSettings();
    this.fov = framed.settingsPerspective.fov;
  }

  /** Gives the shown camera the aspect ratio of the canvas and the field of view that goes with it. */
  fit(camera: Camera, canvasAspect: number): void {
    if (!(canvasAspect > 0 && Number.isFinite(canvasAspect))) return;
    const { fitOriginal, cameraAspect: framedAspect, fov: customFov } = this.aspectRatio;
    const customAspect = this.aspectRatio.getActiveCustomAspect();

    if (customAspect !== null) {
      camera.setPerspectiveFOV(widen(customFov, customAspect, canvasAspect));
    } else if (this.isWidened || (fitOriginal && canvasAspect < framedAspect)) {
      camera.setPerspectiveFOV(widen(this.fov, framedAspect, canvasAspect));
      this.isWidened = canvasAspect < framedAspect;
    }
    camera.setAspect(canvasAspect);
  }
}

/** The field of view that keeps the framed width on a narrower canvas. */
function widen(fov: number, framedAspect: number, canvasAspect: number): number {
  if (canvasAspect >= framedAspect) return fov;
  return convertFovToAspect(fov, framedAspect, canvasAspect, CameraFOVStick.STICK_TO_WIDTH);
}
