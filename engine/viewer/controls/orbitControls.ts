/*
 * Mouse, wheel and touch input becomes motion of an `Orbit`, which the frame step writes, damped,
 * to an attached camera. Handlers turn pixels into normalised points and run them through one
 * gesture state; moves then ask for a render, and the pose itself follows in the next `update`.
 * That step has to be repeated while it returns true. Scene cameras are read for their pose and
 * settings, while the animator supplies the in-between cameras of a transition. Gestures stop the
 * turntable and mouse following, and restart the delays after which these may come back.
 */
import { type Debounced, debounce } from "../../core/async/debounce";
import { type Vector2Like, Vector3 } from "../../core/math";
import { InterpolationType } from "../../core/math/interpolation";
import { getSphericalAngles, toRad } from "../../core/math/mathHelpers";
import type { PreviewControlsSettings } from "../../core/settings/previewControlsSettings";
import { Signal } from "../../core/signal";
import type { InteractionCondition } from "../../interactions/model/interactionCondition";
import { Camera } from "../../scene/cameras/camera";
import { isValidViewData } from "../../scene/cameras/cameraMix";
import { CameraType } from "../../scene/cameras/cameraSettings";
import { ViewFitting } from "../../scene/cameras/viewFitting";
import type { Selection } from "../../scene/selection/selection";
import { CameraAnimator } from "./cameraAnimator";
import * as constants from "./cameraConstants";
import { CanvasCoordinates } from "./canvasCoordinates";
import { Orbit } from "./orbit";
import { Pinch } from "./pinch";
import { getFitDistance, getSelectionBounds } from "./selectionBounds";
import { Turntable } from "./turntable";
import { type WheelInput, WheelSteps } from "./wheelSteps";

export const OrbitTransformType = {
  NONE: "NONE",
  ROTATE: "ROTATE",
  DOLLY: "DOLLY",
  PAN: "PAN",
  TOUCH_ROTATE: "TOUCH_ROTATE",
  TOUCH_PAN: "TOUCH_PAN",
  TOUCH_DOLLY_PAN: "TOUCH_DOLLY_PAN",
  TOUCH_DOLLY_ROTATE: "TOUCH_DOLLY_ROTATE",
} as const;
export type OrbitTransformType = keyof typeof OrbitTransformType;

/** What the controls take from a camera besides its pose. */
export const PreviewConstraintsFromCameraBehavior = {
  /** Only the field of view. */
  KEEP_CURRENT: 0,
  /** Also its projection, depth of field, limits and turntable. */
  COPY_FROM_CAMERA: 1,
} as const;
export type PreviewConstraintsFromCameraBehavior =
  (typeof PreviewConstraintsFromCameraBehavior)[keyof typeof PreviewConstraintsFromCameraBehavior];

export interface ViewOptions {
  /** Keeps the camera's roll. */
  readonly tilting?: boolean;
  /** The limits keep their reference view. */
  readonly keepLimitAnchor?: boolean;
}

export interface FitOptions {
  /** From the selection to the camera; by default the view keeps its direction. */
  readonly direction?: Vector3 | null;
  /**
   * Without it the orbit keeps its distance, and just the orbit point and perhaps the direction
   * change.
   */
  readonly fitDistance?: boolean;
  /**
   * A transition is set even then, but one so short that the update at the end of the fit
   * completes it.
   */
  readonly preventAnimation?: boolean;
}

type PointerPosition = Pick<MouseEvent, "clientX" | "clientY">;

/** By `MouseEvent.button`. */
export const MOUSE_BUTTON_ACTIONS: readonly OrbitTransformType[] = ["ROTATE", "DOLLY", "PAN"];
/** A two-finger gesture that begins within this time continues the last one. */
const GESTURE_END_DELAY_MS = 100;
/**
 * Added to the camera's own resume delay: a setting of 2 s makes the turntable wait 2250 ms.
 */
const TURNTABLE_RESUME_DELAY_MS = 250;
/**
 * Caps the time measured between two updates, so a pause of 5 s counts as 0.2 s and the view
 * doesn't leap. A step length given by the caller is not capped.
 */
const MAX_MEASURED_STEP_S = 0.2;
/**
 * In seconds, thus 0.1 ms, which is less than the 1 ms step that ends a fit.
 */
const INSTANT_FIT_S = 0.0001;
/** How far all is drawn, in the distances from which the scene was last shown as a whole. */
const REACH = 4;

/**
 * The viewer's navigation. Gestures add motion to an `Orbit`, and `update` applies it, damped, to a camera that the
 * controls own. Points are in normalised canvas coordinates unless they are said to be pixels.
 */
export class OrbitControls {
  /**
   * Emitted both when input arrives and when `update` has written a changed pose, so a listener
   * may hear it before the camera has moved.
   */
  readonly sigCameraUpdate = new Signal();
  readonly sigRenderRequest = new Signal();
  /** Emitted by the embed API and heeded by the pointer input. */
  readonly sigZoomWheelEnabled = new Signal<boolean>();
  readonly orbit = new Orbit();
  readonly cameraAnimator = new CameraAnimator();
  readonly coordinates: CanvasCoordinates;

  private readonly canvasElem: HTMLElement;
  /**
   * Works on the same orbit as the gestures. Field initialisers run in order, so `orbit` has to
   * stay declared above this line.
   */
  private readonly turntable = new Turntable(this.orbit);
  private readonly wheelSteps = new WheelSteps();
  private attachedCamera = new Camera();
  /**
   * The `databaseId` of the camera chosen last through `setViewFromCamera` or `setAttachedCamera`;
   * `setViewFromCameraData` alone leaves it as it is.
   */
  private activeCameraId: string | null = null;
  private fitting = new ViewFitting(this.attachedCamera);
  /** The distance of the last view that a camera or a fit gave, and not the user. */
  private givenDistance = 0;
  private controlsEnabled = true;
  /**
   * While true, pointer moves without a pressed button rotate the view.
   */
  private mouseFollowActive = false;
  private previousUpdateMs = performance.now();

  private state: OrbitTransformType = "NONE";
  /**
   * Where a mouse drag or one-finger drag began. A dolly drag aims at this point throughout, not
   * at the moving pointer.
   */
  private transformStartXY: Vector2Like | null = null;
  /**
   * Null means that the next move has nothing to be compared with and only sets the anchor.
   */
  private transformLastXY: Vector2Like | null = null;
  private pinch: Pinch | null = null;

  private readonly endTouchGesture = debounce<void>(() => this.resetGesture(), GESTURE_END_DELAY_MS);
  /**
   * Null while mouse following is off, so the optional calls elsewhere do nothing.
   */
  private debouncedMouseFollowUpdate: Debounced<void> | null = null;
  private debouncedTurntableUpdate: Debounced<void> | null = null;

  constructor(
    canvasContainer: HTMLElement,
    private readonly options: PreviewControlsSettings,
    private readonly switches: {
      readonly focusOnPointerDown?: boolean;
      readonly enableMouseFollow?: boolean;
    } = {},
  ) {
    this.canvasElem = canvasContainer.querySelector("canvas") ?? canvasContainer;
    this.coordinates = new CanvasCoordinates(this.canvasElem, options);
    this.resetMouseFollowProperties();
    this.update();
    // `dispose` must pass the same method and context to take this handler off again.
    options.sigChange.connect(this.resetMouseFollowProperties, this);
  }

  dispose(): void {
    this.endTouchGesture.cancel();
    this.debouncedMouseFollowUpdate?.cancel();
    this.debouncedTurntableUpdate?.cancel();
    this.sigCameraUpdate.disconnectAll();
    this.sigRenderRequest.disconnectAll();
    this.options.sigChange.disconnect(this.resetMouseFollowProperties, this);
  }

  /** The frame step. Returns whether the view is still moving. */
  update(deltaMilliseconds?: number): boolean {
    const { orbit, turntable, cameraAnimator } = this;
    const now = performance.now();
    // Taken from the clock even when the caller gives a step, because `previousUpdateMs` must stay
    // current for a later call without one.
    const measured = Math.min((now - this.previousUpdateMs) / 1000, MAX_MEASURED_STEP_S);
    const seconds = deltaMilliseconds === undefined ? measured : deltaMilliseconds / 1000;
    this.previousUpdateMs = now;

    // A transition takes precedence: the turntable isn't stepped until it ends, so the two don't
    // move the view at once.
    let isAutomatic = cameraAnimator.isAnimating();
    if (isAutomatic) cameraAnimator.step(deltaMilliseconds);
    else isAutomatic = turntable.step(seconds);

    // The share of the pending motion for this step. With a damping factor of 10 and 0.5 s,
    // (1/100)^0.5 = 0.1 is left over and the share is 0.9. Two steps of 0.25 s leave 0.316 each,
    // again 0.1 together, so the result doesn't depend on the frame rate.
    const damping = 1 - (1 / this.options.dampingFactor ** 2) ** seconds;
    // The turntable's steps are eased already, so while it is active the second share is 1 instead
    // of the damping.
    orbit.advance(damping, turntable.isActive ? 1 : damping);
    // A transition or turntable needs further frames even when nothing was written to the attached
    // camera.
    if (!this.writeView()) return isAutomatic;
    this.sigCameraUpdate.emit();
    return isAutomatic || orbit.isMoving();
  }

  // Cameras

  /** The camera to look through: a new one for each call during a transition. */
  getCamera(): Camera {
    return this.cameraAnimator.getCamera(this.attachedCamera);
  }

  getAttachedCamera(): Camera {
    return this.attachedCamera;
  }

  getFov(): number {
    return this.attachedCamera.settingsPerspective.fov;
  }

  setFov(fov: number): void {
    this.attachedCamera.setPerspectiveFOV(fov);
    this.fitting = new ViewFitting(this.attachedCamera); // the former one would restore its own angle
    this.emitMove();
  }

  getSnappingPlaneNormal(): Vector3 {
    return new Vector3(0, 0, 1);
  }

  /**
   * Goes through the `ViewFitting` of the camera that gave the view, so `fitting` has to be
   * replaced whenever that camera or the field of view changes.
   */
  setAspect(aspect: number): void {
    this.fitting.fit(this.attachedCamera, aspect);
  }

  /**
   * Compares `databaseId` and not the object, so a clone with the same id counts as the same
   * camera. Anything but a camera meets neither condition.
   */
  meetsCameraCondition({ type }: InteractionCondition, object: unknown): boolean {
    if (!(object instanceof Camera)) return false;
    return type === (object.databaseId === this.activeCameraId ? "CAMERA_ACTIVE" : "CAMERA_INACTIVE");
  }

  /**
   * Starts no transition by itself, unlike `setAttachedCamera`, but marks the camera as the active
   * one for interaction conditions.
   */
  setViewFromCamera(
    camera: Camera,
    behavior: PreviewConstraintsFromCameraBehavior,
    options?: ViewOptions,
  ): void {
    this.activeCameraId = camera.databaseId;
    this.setViewFromCameraData(camera, behavior, options);
  }

  setViewFromCameraData(
    camera: Camera,
    behavior: PreviewConstraintsFromCameraBehavior,
    options: ViewOptions = {},
  ): void {
    const view = camera.getTargetViewData();
    // An invalid pose is refused before anything is changed, so orbit, settings and turntable keep
    // their former state.
    if (!isValidViewData(view)) return;
    const { attachedCamera: attached, orbit } = this;
    orbit.readView(view, options.tilting ?? false, camera.settingsPreviewControls.isEnabledDollying());
    // Has to be set before `writeView` below, which derives the far reach from it.
    this.givenDistance = orbit.distance;
    orbit.anchorLimits(options.keepLimitAnchor ?? false);

    this.fitting = new ViewFitting(camera);
    attached.setPerspectiveSettings(camera.settingsPerspective);
    if (behavior === PreviewConstraintsFromCameraBehavior.KEEP_CURRENT) {
      // Limits, turntable, depth of field and orthographic settings of the attached camera stay as
      // they were.
      attached.setCameraType(CameraType.PERSPECTIVE);
    } else {
      attached.setCameraType(camera.cameraType);
      attached.setOrthographicSettings(camera.settingsOrthographic);
      attached.setDepthOfFieldSettings(camera.settingsDepthOfField);
      attached.setPreviewControlsSettings(camera.settingsPreviewControls);
      attached.setPreviewTurntableSettings(camera.settingsPreviewTurntable);
    }
    // Read from the attached camera, so this serves both behaviours: it yields the copied limits
    // or those already in force. It must come before the turntable is reset, since activation
    // computes its profile from `orbit.limits`.
    orbit.limits = attached.getPreviewControlsSettings();
    this.turntable.settings = attached.getPreviewTurntableSettings();
    this.writeView();
    this.resetTurntableProperties();
    this.emitMove();
  }

  /** Flies to a scene camera, also to the one that was chosen last: the user may have left its view. */
  setAttachedCamera(
    camera: Camera | null | undefined,
    seconds = constants.CAMERA_TRANSITION_DURATION,
    interpolationType: InterpolationType = InterpolationType.HERMITE_NORMALIZED,
  ): void {
    // What is attached is a clone, so choosing the same scene camera again passes this check and
    // flies back to its view.
    if (!camera || camera === this.attachedCamera) return;
    const { cameraAnimator } = this;
    // Taken before `attachedCamera` is replaced. In the middle of a transition this is the
    // in-between view, so the new flight starts from what is on screen.
    const previous = this.getCamera().cloneWithParent();
    const next = camera.cloneWithParent();
    // The clone is given the id of its source explicitly.
    next.instanceId = camera.instanceId;
    this.attachedCamera = next;
    this.activeCameraId = camera.databaseId;
    if (isValidViewData(previous.getTargetViewData()) && isValidViewData(next.getTargetViewData())) {
      // A flight between equal views would show nothing, so it gets its own duration instead of
      // the requested one.
      const duration = previous.equalsInView(next) ? constants.SAME_VIEW_TRANSITION_DURATION : seconds;
      cameraAnimator.setAnimation(previous, duration, interpolationType);
      // Activates the turntable anew on arrival, so its easing starts from zero there. The
      // settings are looked up at that time and not captured now.
      cameraAnimator.doAfterFinishingAnimation(() =>
        this.setTurntableActive(this.turntable.settings.enabled),
      );
    } else {
      // Without two valid poses there is nothing to blend, and a running flight would still lead
      // away from the old camera.
      cameraAnimator.cancel();
    }
    this.setViewFromCameraData(camera, PreviewConstraintsFromCameraBehavior.COPY_FROM_CAMERA);
  }

  stopCameraAnimation(): void {
    this.cameraAnimator.cancel();
  }

  /** An empty selection shows the origin, at once. */
  fitToSelected(selection: Selection, { direction, fitDistance, preventAnimation }: FitOptions = {}): void {
    if (this.attachedCamera.isLocked()) return;
    const { orbit } = this;
    // Motion left over from a gesture would otherwise carry the view away from the fitted one.
    orbit.stop();
    const camera = this.getCamera();
    // The bounds are measured in view space, so their x and y are the width and height on screen
    // and their z is the depth.
    const viewMatrix = camera.getViewMatrix();
    const box = getSelectionBounds(selection, viewMatrix);
    if (box.isEmpty()) {
      orbit.distance = constants.DEFAULT_CAMERA_DISTANCE;
      orbit.orbitPoint.set(0, 0, 0);
    } else {
      // The orbit point lies in the world, so the inverse view matrix brings the box's centre back
      // from view space.
      box.getCenter(orbit.orbitPoint).applyMatrix4(viewMatrix.invert());
      // For a box of 4 × 2 × 2, an aspect of 2 and a 90° field of view, the half size is (2, 1,
      // 1), the height max(1, 2/2) · 1.15 = 1.15, and the distance 1 + 1.15 / tan 45° = 2.15.
      if (fitDistance) orbit.fit(getFitDistance(box, this.attachedCamera));
      this.givenDistance = orbit.distance;
      if (direction) {
        const [azimuth, elevation] = getSphericalAngles(direction);
        // `setCurrentView` takes both angles with the opposite sign.
        orbit.setCurrentView(-azimuth, -elevation);
      }
      const seconds = preventAnimation ? INSTANT_FIT_S : constants.CAMERA_TRANSITION_DURATION;
      // The start must be a copy: outside a transition `getCamera` gives the attached camera,
      // which the update below moves.
      this.cameraAnimator.setAnimation(camera.cloneWithParent(), seconds);
    }
    this.update(1); // long enough to end an instant fit, so that no frame shows the old view
    this.sigRenderRequest.emit();
  }

  // Switches

  getState(): OrbitTransformType {
    return this.state;
  }

  isTurntableActive(): boolean {
    return this.turntable.isActive;
  }

  /**
   * Deactivates first in any case, so activating a running turntable restarts its clock and picks
   * up changed limits and settings. Disabled controls keep it off.
   */
  setTurntableActive(isActive: boolean): void {
    this.turntable.deactivate();
    if (!isActive || !this.controlsEnabled) return;
    this.turntable.activate();
    this.sigRenderRequest.emit();
  }

  setControlsEnabled(isEnabled: boolean): void {
    if (isEnabled === this.controlsEnabled) return;
    // Set before the turntable call, which reads it: disabling thereby stops the turntable.
    this.controlsEnabled = isEnabled;
    this.setTurntableActive(this.turntable.settings.enabled && !this.cameraAnimator.isAnimating());
    if (isEnabled) {
      // Mouse following comes back only after its delay, not at once.
      this.debouncedMouseFollowUpdate?.();
    } else {
      this.clearUserGesture();
      this.mouseFollowActive = false;
    }
    this.sigRenderRequest.emit();
  }

  clearUserGesture(): void {
    // A pending end of a touch gesture could otherwise fire later and reset a gesture that began
    // in the meantime.
    this.endTouchGesture.cancel();
    this.resetGesture();
    this.orbit.stop();
  }

  // Mouse

  getNormalizedCanvasCoordinatesFromEvent(clientX: number, clientY: number): Vector2Like {
    return this.coordinates.fromClient(clientX, clientY);
  }

  onMouseDown(event: PointerPosition & Pick<MouseEvent, "button" | "preventDefault">): void {
    if (!this.controlsEnabled) return;
    // This also keeps the browser from moving the focus on a press, which is why `transformStart`
    // focuses the canvas itself.
    event.preventDefault();
    // Buttons beyond the third give `NONE`, which still drops the gesture in progress.
    this.transformStart(MOUSE_BUTTON_ACTIONS[event.button] ?? "NONE", this.getPoint(event));
  }

  /**
   * Also called with no button pressed; `transform` then either follows the pointer or ignores the
   * move.
   */
  onMouseMove(event: PointerPosition): void {
    this.transform(this.getPoint(event));
  }

  onMouseUp(): void {
    // A delay that ran out during the drag had no effect, because both callbacks need the state
    // `NONE`. Releasing therefore has to start the delays again.
    this.interruptMouseFollowAndTurntable();
    this.transformStartXY = this.transformLastXY = null;
    this.state = "NONE";
  }

  /** Returns whether the view will move; if not, the page may scroll. */
  onMouseWheel(event: PointerPosition & WheelInput): boolean {
    if (!this.controlsEnabled) return false;
    this.interruptMouseFollowAndTurntable();
    const willMove = this.dolly(
      this.wheelSteps.read(event) * constants.DOLLY_STEP_FACTOR,
      this.getPoint(event),
    );
    this.emitMove();
    return willMove;
  }

  // Touch, in CSS pixels from the canvas's top-left corner

  /** One finger acts as the primary mouse button. */
  touchDrag(x: number, y: number, end: boolean): void {
    // The first call starts the gesture, the second sets the anchor in `transform`, and the third
    // is the first to rotate. A gesture in another state, such as `TOUCH_PAN`, is replaced by a
    // rotation.
    if (!this.controlsEnabled) return;
    this.interruptMouseFollowAndTurntable();
    const point = this.coordinates.fromCanvas(x, y);
    if (end) this.onMouseUp();
    else if (this.state === "ROTATE") this.transform(point);
    else this.transformStart("ROTATE", point);
    this.sigRenderRequest.emit();
  }

  /** Takes the centre of two fingers. Called before `touchPinch`, so the last move's pinch is what damps the pan. */
  touchPan(x: number, y: number): void {
    if (!this.controlsEnabled) return;
    this.interruptMouseFollowAndTurntable();
    const point = this.coordinates.fromCanvas(x, y);
    const last = this.transformLastXY;
    // The first call only enters the state and sets the anchor. A drag that is still in progress
    // blocks panning until it ends.
    if (this.state === "NONE") this.state = "TOUCH_PAN";
    else if (this.state !== "TOUCH_PAN") return;
    else if (last) {
      // Before the first pinch the whole motion counts.
      const share = this.pinch?.getPanShare() ?? 1;
      this.pan((point.x - last.x) * share, (point.y - last.y) * share);
    }
    this.transformLastXY = point;
    this.emitMove();
  }

  touchPinch(first: Vector2Like, second: Vector2Like, center: Vector2Like): void {
    if (!this.controlsEnabled) return;
    this.interruptMouseFollowAndTurntable();
    const [a, b, startCenter] = [first, second, center].map(({ x, y }) => this.coordinates.fromCanvas(x, y));
    // Created from the present positions, so the first `move` returns no change. Its centre is
    // kept until the gesture is reset, so zooming aims at a fixed point while the fingers wander.
    this.pinch ??= new Pinch(startCenter, a, b);
    // Fingers going from 0.2 to 0.3 apart give a change of -0.1, which `Pinch` scales to the
    // amount.
    this.dolly(this.pinch.move(a, b), this.pinch.startCenter);
    this.emitMove();
  }

  onTouchGestureEnd(): void {
    this.interruptMouseFollowAndTurntable();
    if (this.controlsEnabled) this.endTouchGesture();
  }

  // Gestures

  private getPoint({ clientX, clientY }: PointerPosition): Vector2Like {
    return this.coordinates.fromClient(clientX, clientY);
  }

  private transformStart(state: OrbitTransformType, point: Vector2Like): void {
    // `preventScroll` keeps the page from jumping to a canvas that is partly out of sight.
    if (this.switches.focusOnPointerDown ?? true) this.canvasElem.focus({ preventScroll: true });
    this.endTouchGesture.cancel();
    // Must precede the two assignments below, which it would undo. It also clears the last point,
    // so the first move only anchors.
    this.resetGesture();
    this.state = state;
    this.transformStartXY = point;
  }

  private transform(point: Vector2Like): void {
    // `last` is read before the field is overwritten, as the step is the difference between the
    // two.
    const { state, transformLastXY: last } = this;
    const isFollowing = this.mouseFollowActive && (this.switches.enableMouseFollow ?? true);
    if (!this.controlsEnabled || (state === "NONE" && !isFollowing)) return;
    this.transformLastXY = point;
    if (!last) return; // the first move only anchors the gesture
    const dx = point.x - last.x;
    const dy = point.y - last.y;
    if (state === "NONE") {
      const { sensitivity, invertAxes } = this.options.mouseFollow;
      // With a sensitivity of 0.5 and inverted axes, a move of 0.1 counts as -0.05; `rotate` then
      // applies the rotation sensitivity as well.
      const factor = invertAxes ? -sensitivity : sensitivity;
      this.rotate(dx * factor, dy * factor);
    } else {
      if (state === "ROTATE") this.rotate(dx, dy);
      else if (state === "PAN") this.pan(dx, dy);
      else if (state === "DOLLY") this.dolly(dy * constants.DOLLY_DRAG_FACTOR, this.transformStartXY);
      // Not done in the following branch, where it would switch following off after its own first
      // step.
      this.interruptMouseFollowAndTurntable();
    }
    this.emitMove();
  }

  private resetGesture(): void {
    this.state = "NONE";
    this.transformStartXY = this.transformLastXY = this.pinch = null;
  }

  /** The project's sensitivities count only while its settings are in use. */
  private get tuning() {
    // Otherwise the defaults apply. Read anew for each motion, so a change of settings takes
    // effect in the middle of a gesture.
    return this.options.isUsed() ? this.options : this.options.getDefaultValues();
  }

  private rotate(dx: number, dy: number): void {
    const { rotationSensitivity } = this.tuning;
    this.orbit.rotate(dx * rotationSensitivity, dy * rotationSensitivity);
  }

  private pan(dx: number, dy: number): void {
    const { panningSensitivity } = this.tuning;
    this.orbit.pan(dx * panningSensitivity, dy * panningSensitivity);
  }

  private dolly(amount: number, point: Vector2Like | null): boolean {
    const { dollySensitivity, dollyToCursor } = this.tuning;
    // An orthographic view is sized to match the field of view, so this holds for both projections.
    const top = Math.tan(toRad(this.getFov()) / 2);
    // `top` and `right` are half the view's height and width at distance 1.
    const right = top * this.attachedCamera.settingsAspectRatio.cameraAspect;
    // Maps the point from 0..1 to that plane. With a 90° field of view and an aspect of 2, the
    // point (0.75, 0.5) becomes x = 0.5 · 2 = 1 and y = 0. Null leaves the dolly without a target
    // point.
    const ray = point && dollyToCursor ? { x: (2 * point.x - 1) * right, y: (2 * point.y - 1) * top } : null;
    return this.orbit.dolly(amount * dollySensitivity, ray);
  }

  private writeView(): boolean {
    if (!this.orbit.writeView(this.attachedCamera)) return false;
    const fraction = constants.getZoomFraction(this.orbit.distance);
    // The near and far planes follow the zoom, but the reach depends on the given distance: a view
    // given from 10 away reaches 40, however far the user dollies.
    constants.setClipPlanes(this.attachedCamera, fraction, REACH * this.givenDistance);
    return true;
  }

  private emitMove(): void {
    this.sigCameraUpdate.emit();
    this.sigRenderRequest.emit();
  }

  // What moves the view while the user leaves it alone

  private interruptMouseFollowAndTurntable(): void {
    // Both stop at once, and calling the debounced functions starts their delays over, so they
    // come back only after a quiet spell.
    this.mouseFollowActive = false;
    this.debouncedMouseFollowUpdate?.();
    this.turntable.deactivate();
    this.debouncedTurntableUpdate?.();
  }

  private resetMouseFollowProperties(): void {
    const { enabled, delaySeconds } = this.options.mouseFollow;
    const rearm = () => {
      // A following that comes due during a gesture is dropped; the end of the gesture starts a
      // new delay.
      if (!this.controlsEnabled || this.state !== "NONE") return;
      this.mouseFollowActive = true;
      this.transformLastXY = null; // the pointer has moved on since it was last followed
    };
    this.mouseFollowActive = enabled && this.options.isUsed();
    // The pending call belongs to the former settings and delay.
    this.debouncedMouseFollowUpdate?.cancel();
    this.debouncedMouseFollowUpdate = this.mouseFollowActive ? debounce(rearm, delaySeconds * 1000) : null;
  }

  private resetTurntableProperties(): void {
    const { enabled, resume, resumeDelaySeconds } = this.turntable.settings;
    const restart = () => {
      // A turntable that already runs is left alone, since activating it again would restart its
      // easing.
      if (this.state === "NONE" && !this.turntable.isActive) this.setTurntableActive(true);
    };
    // A limited sweep flips the direction at its ends, so a new view has to set it back.
    this.turntable.direction = -1;
    this.setTurntableActive(enabled);
    this.debouncedTurntableUpdate?.cancel();
    this.debouncedTurntableUpdate =
      enabled && resume ? debounce(restart, TURNTABLE_RESUME_DELAY_MS + resumeDelaySeconds * 1000) : null;
  }
}
