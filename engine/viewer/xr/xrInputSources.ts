/*
 * Reads the input sources of a WebXR frame into the two persistent hands, then lets them emit
 * their gestures and place the scene. Both hands are first marked inactive, so one without a
 * usable source counts as lost. Sources are matched to a side before any hand is updated, since
 * update has to see the finished state of the frame.
 */
import { Matrix4, type Quaternion, Vector3 } from "../../core/math";
import type { WebXRManager } from "./webXRManager";
import type { XRHand } from "./xrHand";
import { JOINT_NAMES, Joint } from "./xrRecords";

/** Of the hand input module; the WebXR typings lack them. */
interface HandFrame extends XRFrame {
  fillJointRadii?(joints: readonly XRJointSpace[], radii: Float32Array): boolean;
  fillPoses?(spaces: readonly XRSpace[], baseSpace: XRSpace, transforms: Float32Array): boolean;
}

/**
 * Both buffers are shared by the hands. Their content is copied into the joints before the next
 * hand is read.
 */
const radii = new Float32Array(JOINT_NAMES.length);
const poses = new Float32Array(16 * JOINT_NAMES.length);
const matrix = new Matrix4();
const scale = new Vector3();

function readJoints(frame: HandFrame, space: XRSpace, source: globalThis.XRHand, hand: XRHand): boolean {
  const spaces = [...source.values()];
  // A function that is absent and one that returns false are treated alike: the hand stays
  // inactive for this frame.
  const failure = !frame.fillJointRadii?.(spaces, radii)
    ? "no fillJointRadii"
    : !frame.fillPoses?.(spaces, space, poses) && "no fillPoses";
  if (failure) {
    console.log(failure);
    return false;
  }
  for (const [i, joint] of hand.joints.entries()) {
    // Each pose takes 16 numbers, so joint 2 starts at index 32.
    matrix.fromArray(poses, 16 * i).decompose(joint.position, joint.orientation, scale);
    joint.radius = radii[i];
  }
  return true;
}

function readSource(frame: XRFrame, space: XRSpace, source: XRInputSource, hand: XRHand): void {
  const ray = frame.getPose(source.targetRaySpace, space);
  // Without a ray the source is ignored, and the active flags stay false.
  if (!ray) return;
  const grip = source.gripSpace && frame.getPose(source.gripSpace, space);
  if (grip) hand.controllerTransform.fromArray(grip.transform.matrix);
  hand.laser.position.copy(ray.transform.position);
  hand.laser.orientation.copy(ray.transform.orientation as unknown as Quaternion);

  // Joints take precedence over a gamepad when a source has both.
  if (source.hand) hand.activeHand = readJoints(frame, space, source.hand, hand);
  else if (source.gamepad) {
    hand.activeController = true;
    for (const [i, button] of hand.buttons.entries()) {
      // Buttons that the gamepad lacks read as released.
      button.touched = source.gamepad.buttons[i]?.touched ?? false;
      button.pressed = source.gamepad.buttons[i]?.pressed ?? false;
    }
  }
}

function placeByHand({ placement }: WebXRManager, hand: XRHand): void {
  const [first, second] = hand.buttons;
  // Pressing places the scene only while it has no place. The second button counts for a tracked
  // hand but not for a controller.
  if (!placement.isPlaced && (first.pressed || (hand.activeHand && second.pressed)))
    placement.placeAt(placement.aim);
  // This also moves a scene that is already placed, and repeats in every frame while the palm
  // stays up, so the scene follows the hand.
  if (!hand.isPalmUpCharged()) return;
  placement.placeAt(matrix.makeTranslation(hand.joints[Joint.MIDDLE_PROXIMAL].position));
  // Drops the shift that a double pinch may have added.
  placement.userPosition.set(0, 0, 0);
}

/** Writes the frame's hands and controllers into the manager's two hands, and updates those. */
export function updateInputSources(xr: WebXRManager, frame: XRFrame, space: XRSpace): void {
  const { xrHandLeft: left, xrHandRight: right, isVisionPro } = xr;
  const sources = [...frame.session.inputSources];
  const firstUnsided = sources.find(({ handedness }) => handedness === "none");
  // Read before the sources, which overwrite it. An unsided pointer then stays with the left hand
  // if that was pressed in the previous frame, and otherwise goes to the right.
  const wasLeftPressed = left.buttons[0].pressed;
  for (const hand of xr.hands) {
    hand.activeHand = hand.activeController = false;
    // There, a pinch counts only while the system reports a pointer for it.
    if (isVisionPro) hand.setPressMask(firstUnsided !== undefined);
  }
  for (const source of sources) {
    const { handedness, targetRayMode } = source;
    if (targetRayMode === "screen" || (handedness === "none" && !isVisionPro)) continue;
    const isLeft = handedness === "left" || (source === firstUnsided && wasLeftPressed);
    readSource(frame, space, source, isLeft ? left : right);
  }
  for (const hand of xr.hands) {
    hand.update(xr.view.sceneTransformMatrix);
    placeByHand(xr, hand);
  }
}
