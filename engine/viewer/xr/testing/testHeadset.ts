import { XRFrame as EmulatedFrame, metaQuest3, XRDevice } from "iwer";
import { Matrix4, Vector3 } from "../../../core/math";
import type { App } from "../../app";

/** The head is at the origin of the session's space, this far above the floor. */
export const EYE_HEIGHT = 1.6;
const { getViewerPose } = EmulatedFrame.prototype as unknown as XRFrame;

/** An emulated device in a room with a floor. It takes the place of the browser's XR system. */
export class TestHeadset {
  readonly device: XRDevice;
  hasFloor = true;
  /** Where a finger on the screen points at the floor, in the session's space. */
  touchHit: Vector3 | null = null;

  constructor({ ar = false, stereo = true, userAgent = metaQuest3.userAgent } = {}) {
    const supportedSessionModes = ["inline", "immersive-vr", ...(ar ? ["immersive-ar"] : [])];
    this.device = new XRDevice({ ...metaQuest3, supportedSessionModes, userAgent } as typeof metaQuest3, {
      stereoEnabled: stereo,
    });
    this.device.installRuntime({ forceInstall: true });
    Object.assign(XRFrame.prototype, { getViewerPose });
    const computeHitTestResults = (ray: ArrayLike<number>) => {
      const pose = new Matrix4().fromArray(ray);
      const origin = new Vector3().setFromMatrixPosition(pose);
      const direction = new Vector3(0, 0, -1).transformDirection(pose);
      if (!this.hasFloor || direction.y >= 0) return [];
      return [new Matrix4().setPosition(origin.addScaledVector(direction, -origin.y / direction.y)).elements];
    };
    const room = { computeHitTestResults, render() {}, environmentCanvas: document.createElement("canvas") };
    this.device.installSEM(function Room() {
      return room;
    } as never);
    if (!stereo) this.becomePhone();
  }

  /** The emulator has two views even on one screen, and no hit tests for touches. */
  private becomePhone(): void {
    for (const controller of Object.values(this.device.controllers)) controller.connected = false;
    Object.assign(XRSession.prototype, { requestHitTestSourceForTransientInput: async () => ({}) });
    Object.assign(XRFrame.prototype, {
      getViewerPose(this: XRFrame, space: XRReferenceSpace) {
        const { transform, views } = getViewerPose.call(this, space) as XRViewerPose;
        return { transform, views: views.slice(0, 1) };
      },
      getHitTestResultsForTransientInput: () => {
        const position = this.touchHit;
        return position ? [{ results: [{ getPose: () => ({ transform: { position } }) }] }] : [];
      },
    });
  }

  /** Resolves once the session's own callbacks of that many frames have run. */
  async frames(count = 2, inFrame = () => {}): Promise<void> {
    for (let i = 0; i < count; i++)
      await new Promise<void>((resolve) =>
        this.device.activeSession?.requestAnimationFrame(() => resolve(inFrame())),
      );
  }

  /** A copy of the next frame, with both eyes side by side. */
  async capture({ renderer: { canvas } }: App): Promise<CanvasRenderingContext2D> {
    const copy = Object.assign(document.createElement("canvas"), {
      width: canvas.width,
      height: canvas.height,
    });
    const context = copy.getContext("2d", { willReadFrequently: true }) as CanvasRenderingContext2D;
    await this.frames(1, () => context.drawImage(canvas, 0, 0));
    return context;
  }
}
