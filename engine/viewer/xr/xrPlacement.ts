import { Matrix4, Vector3 } from "../../core/math";
import type { WebXRSettings } from "../../library/settings/viewerSettings";

/** From millimetres with z up to metres with y up. */
const XR_SPACE_TRANSFORM = new Matrix4()
  .makeScale(0.001, 0.001, 0.001)
  .multiply(new Matrix4().makeRotationX(-Math.PI / 2));
const step = new Matrix4();

/** Where the scene stands in the room, and how the user has moved, turned and scaled it since. */
export class XRPlacement {
  /** The latest hit of the viewer's ray, where the reticle is. */
  readonly aim = new Matrix4();
  readonly pose = new Matrix4();
  /** The viewer's ray hits a real surface in this frame. */
  hasHit = false;
  isPlaced = false;
  isRequested = false;
  /** In metres. */
  readonly userPosition = new Vector3();
  /** In radians, clockwise from above. */
  userRotation = 0;
  userScale = 1;

  /** How many times its true size the scene is shown. */
  getScale({ unitsMultiplier, scaleFactor }: WebXRSettings): number {
    return (this.userScale * unitsMultiplier * scaleFactor) / 100;
  }

  /** From scene space to XR space. */
  getSceneTransform(settings: WebXRSettings, out: Matrix4): Matrix4 {
    const scale = this.getScale(settings);
    return out
      .multiplyMatrices(this.pose, step.makeTranslation(this.userPosition))
      .multiply(XR_SPACE_TRANSFORM)
      .multiply(step.makeRotationZ(-this.userRotation))
      .multiply(step.makeScale(scale, scale, scale));
  }

  placeAt(pose: Matrix4): void {
    this.pose.copy(pose);
    this.isPlaced = true;
  }
}
