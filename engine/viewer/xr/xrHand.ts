/*
 * Keeps the state of one hand or controller and derives signals from how it changes between
 * frames. The input reader writes the active flags, joints, buttons and ray first, and update then
 * compares the buttons with those of the previous call. The first button alone drives the pinch,
 * click and drag signals, in the order start, move, end. Poses are emitted through XRPose with the
 * scene transform that the caller passes in.
 */
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { Signal } from "../../core/signal";
import { checkFistGesture, checkPalmUp, checkPinch, checkPointGesture } from "./handGestures";
import { JOINT_NAMES, Joint, RoomPose, XRButtonState, XRPose } from "./xrRecords";

const BUTTON_COUNT = 6;
/** Buttons 0 and 1 are the pinches of these fingers. */
const PINCH_TIPS = [Joint.INDEX_TIP, Joint.MIDDLE_TIP];
/**
 * A pinch begins within the shorter distance and lasts up to the longer one. A gap of 3 cm thus
 * starts nothing but holds a pinch that has begun, so small tremors don't toggle it.
 */
const PINCH_DISTANCE_M = 0.02;
const PINCH_LEAVE_DISTANCE_M = 0.04;
const PALM_UP_CHARGE_MS = 2000;
/** A pinch that lasts longer or moves farther is a drag. */
const DRAG_TIME_MS = 200;
const DRAG_DISTANCE_M = 0.2;

/**
 * Weights are multiplied with their colors and summed, with a boolean counting as 0 or 1. A
 * touched and pressed first button adds up to (0.2, 1.3, 0.2), which is clamped to (0.2, 1, 0.2).
 */
const FEEDBACK: readonly (readonly [weight: (hand: XRHand) => boolean | number, color: Vector3])[] = [
  [({ buttons }) => buttons[0].touched, new Vector3(0, 0.3, 0)],
  [({ buttons }) => buttons[0].pressedMasked(), new Vector3(0.2, 1, 0.2)],
  [({ buttons }) => buttons[1].touched, new Vector3(0.3, 0.3, 0)],
  [({ buttons }) => buttons[1].pressedMasked(), new Vector3(0.5, 0.5, 0.2)],
  [({ fist }) => fist, new Vector3(1, 0.2, 0.2)],
  [({ point }) => point, new Vector3(0.2, 0.2, 1)],
  [(hand) => Math.min(hand.getPalmUpTime() / PALM_UP_CHARGE_MS, 1), new Vector3(1, 0.2, 1)],
];

class HandJoint extends RoomPose {
  radius = 0;
}

/** One tracked hand or motion controller. It turns joints and buttons into pinches, clicks, drags and gestures. */
export class XRHand {
  readonly sigPinchStart = new Signal<XRPose>();
  readonly sigPinchMove = new Signal<XRPose>();
  readonly sigPinchEnd = new Signal<XRPose>();
  readonly sigClick = new Signal<XRPose>();
  readonly sigDragStart = new Signal<XRPose>();
  readonly sigDrag = new Signal<XRPose>();
  readonly sigDragEnd = new Signal<XRPose>();

  // Written from the input sources in every frame
  activeHand = false;
  activeController = false;
  /**
   * Indexed by Joint, in the order of JOINT_NAMES.
   */
  readonly joints = JOINT_NAMES.map(() => new HandJoint());
  readonly buttons = Array.from({ length: BUTTON_COUNT }, () => new XRButtonState());
  readonly controllerTransform = new Matrix4();
  /** The target ray, which runs along -z. */
  readonly laser = new RoomPose();

  /** Where the ray hits the scene, in scene space. */
  pointerWorldPosition: Vector3 | null = null;
  fist = false;
  point = false;
  palmUp = false;
  /**
   * Stays set after the pinch has ended, until the next one starts or clear is called. Check
   * isPinching along with it.
   */
  pinchDragActivated = false;
  /** The current pinch becomes neither a drag nor a click. */
  pinchDragBlocked = false;
  /**
   * Null while the palm is not up.
   */
  private palmUpChargeStartMS: number | null = null;
  private pinchStartTimeMS = 0;
  /**
   * Kept for the last pose of a pinch whose tracking is lost, when neither flag tells any more
   * which source was in use.
   */
  private readonly lastOrientation = new Quaternion();

  get isActive(): boolean {
    return this.activeHand || this.activeController;
  }

  get isPinching(): boolean {
    // The masked state as of the last update. It is stored before sigPinchStart is emitted, so
    // listeners already see true.
    return this.buttons[0].pressedLast;
  }

  update(sceneTransform: Matrix4): void {
    if (!this.isActive) {
      if (this.isPinching) {
        // Tracking was lost. A drag ends where it was, and nothing is clicked.
        this.pinchDragBlocked ||= !this.pinchDragActivated;
        // Before clear, which would reset the flags that decide between a drag end and no further
        // signal.
        this.pinchEnd(this.getPose(sceneTransform));
      }
      this.clear();
      return;
    }
    // Has to come before the loop: it reads pressedLast of the previous frame, which the loop
    // overwrites.
    this.updateGestures();
    const wasPinching = this.isPinching;
    for (const [i, tip] of PINCH_TIPS.entries()) {
      const button = this.buttons[i];
      button.position.copy((this.activeHand ? this.joints[tip] : this.laser).position);
      // Set on press and on release alike. During a pinch it is therefore where the pinch began,
      // from which drags and double pinches are measured.
      if (button.pressedMasked() !== button.pressedLast) button.positionStart.copy(button.position);
      button.pressedLast = button.pressedMasked();
    }
    if (!wasPinching && !this.isPinching) return;
    const pose = this.getPose(sceneTransform);
    if (!wasPinching) this.pinchStart(pose);
    else if (this.isPinching) this.pinchMove(pose);
    else this.pinchEnd(pose);
  }

  /** Ends all gestures without emitting. */
  clear(): void {
    for (const button of this.buttons) button.clear();
    this.fist = this.point = this.palmUp = this.pinchDragActivated = this.pinchDragBlocked = false;
    this.palmUpChargeStartMS = this.pointerWorldPosition = null;
  }

  setPressMask(mask: boolean): void {
    // Nothing is emitted here. A pinch that the mask cuts off ends at the next update.
    for (const button of this.buttons) button.pressedMask = mask;
  }

  /** In milliseconds. */
  getPalmUpTime(): number {
    return this.palmUpChargeStartMS === null ? 0 : Date.now() - this.palmUpChargeStartMS;
  }

  isPalmUpCharged(): boolean {
    return this.getPalmUpTime() > PALM_UP_CHARGE_MS;
  }

  /** The glow of the joint spheres. */
  getFeedbackColor(out: Vector3): Vector3 {
    out.set(0, 0, 0);
    for (const [weight, color] of FEEDBACK) out.addScaledVector(color, Number(weight(this)));
    return out.clampScalar(0, 1);
  }

  private updateGestures(): void {
    const { joints, activeHand } = this;
    this.fist = activeHand && checkFistGesture(joints);
    this.point = activeHand && checkPointGesture(joints, 2);
    this.palmUp = activeHand && checkPalmUp(joints);
    // The first moment is kept while the palm stays up. Lowering it for one frame starts the
    // charge over.
    this.palmUpChargeStartMS = this.palmUp ? (this.palmUpChargeStartMS ?? Date.now()) : null;
    // The buttons of a controller were already written from its gamepad.
    if (!activeHand) return;
    for (const [i, tip] of PINCH_TIPS.entries()) {
      const button = this.buttons[i];
      button.pressed = checkPinch(
        joints,
        tip,
        button.pressedLast ? PINCH_LEAVE_DISTANCE_M : PINCH_DISTANCE_M,
      );
    }
  }

  private getPose(sceneTransform: Matrix4): XRPose {
    if (this.isActive)
      this.lastOrientation.copy((this.activeHand ? this.joints[Joint.WRIST] : this.laser).orientation);
    return new XRPose(sceneTransform, this.buttons[0].position, this.lastOrientation);
  }

  private pinchStart(pose: XRPose): void {
    this.pinchStartTimeMS = Date.now();
    // Before the signal, because a listener may block the pinch when the other hand is pinching
    // too. A reset after it would undo that.
    this.pinchDragActivated = this.pinchDragBlocked = false;
    this.sigPinchStart.emit(pose);
  }

  private pinchMove(pose: XRPose): void {
    const [{ position, positionStart }] = this.buttons;
    const isDrag =
      Date.now() - this.pinchStartTimeMS > DRAG_TIME_MS ||
      position.distanceTo(positionStart) > DRAG_DISTANCE_M;
    this.sigPinchMove.emit(pose);
    // The frame that starts a drag emits only the start, and sigDrag follows from the next frame
    // on.
    if (this.pinchDragActivated) this.sigDrag.emit(pose);
    else if (isDrag && !this.pinchDragBlocked) {
      this.pinchDragActivated = true;
      this.sigDragStart.emit(pose);
      console.log("drag start");
    }
  }

  private pinchEnd(pose: XRPose): void {
    this.sigPinchEnd.emit(pose);
    if (!this.pinchDragBlocked) (this.pinchDragActivated ? this.sigDragEnd : this.sigClick).emit(pose);
  }
}
