/*
 * Holds the view in one `Orbit` and derives the cameras from it. Motion changes the orbit's point,
 * distance and angles; `update` then writes them to the attached camera or the perspective one
 * and, if none is attached, lets `updateSnappedCamera` decide whether an axis view applies.
 * `snappedView` selects which of the two own cameras is active, and `cameraAnimator` blends over
 * from a clone of the former picture. Such a clone has to be taken before the cameras are
 * rewritten, which fixes the order of steps in the methods that animate.
 */
import { Listeners } from "../../core/listeners";
import { Vector2, type Vector2Like, Vector3 } from "../../core/math";
import { CameraFOVStick, convertFovToAspect } from "../../core/math/fieldOfView";
import { equalsFloatVec3, getSphericalAngles, toRad } from "../../core/math/mathHelpers";
import { clamp, equalsFloat } from "../../core/math/scalars";
import { Signal } from "../../core/signal";
import { getRayPlaneIntersection } from "../../geometry/tools/lines";
import { Camera } from "../../scene/cameras/camera";
import {
  type CameraViewData,
  getCameraDirection,
  getCameraDirectionStart,
} from "../../scene/cameras/cameraProjection";
import { CameraType } from "../../scene/cameras/cameraSettings";
import type { Plugin, PluginChange } from "../../scene/plugin/plugin";
import type { Selection } from "../../scene/selection/selection";
import { CameraAnimator, type ProgressCallback } from "./cameraAnimator";
import * as constants from "./cameraConstants";
import { Orbit, type ViewAngles } from "./orbit";
import { MOUSE_BUTTON_ACTIONS, type OrbitTransformType } from "./orbitControls";
import { Pinch } from "./pinch";
import { getFitDistance, getSelectionBounds, measureDrawn } from "./selectionBounds";
import {
  getAxisVector,
  getNearestHeading,
  getNearestView,
  getUpVector,
  getViewAfter,
  matchSnappedView,
  type NamedView,
  SNAPPED_VIEWS,
  SnappedAxis,
  SnappedDirection,
  type SnappedView,
  type ViewType,
} from "./snappedViews";

export interface ProjectionChange {
  readonly parameter: number;
  readonly changeType: Parameters<ProgressCallback>[1];
}

const TURN = 2 * Math.PI;
/** A free orbit stops short of the poles. */
const MAX_POLAR_ANGLE = (0.999 * Math.PI) / 2;
/**
 * The same tolerance serves for entering and leaving, so a snapped view is held until the orbit
 * has turned past 6 degrees.
 */
const MAGNETIC_SNAP_ANGLE = toRad(6);
const STRICT_SNAP_ANGLE = toRad(0.001);
const DEFAULT_FOV = 35;

/**
 * Navigation for editing. The view moves at once and without limits, turns orthographic near the six axis views, and
 * moves an attached scene camera itself. Points are in normalised canvas coordinates. Unless an operation says that it
 * updates, its caller calls `update`.
 */
export class EditorControls {
  readonly sigCameraViewTypeChanged = new Signal();
  readonly sigAttachedCameraChanged = new Signal<Camera | null>();
  readonly sigCameraUpdate = new Signal();
  readonly sigRenderRequest = new Signal();
  readonly sigPerspectiveToSideOrtographicChange = new Signal<ProjectionChange>();
  readonly sigOrtographicToPerspectiveChange = new Signal<ProjectionChange>();
  /** Only its view is used, never its pending motion. */
  readonly view = new Orbit();
  readonly cameraAnimator = new CameraAnimator();

  private readonly perspectiveCamera = new Camera();
  private readonly orthographicCamera = new Camera();
  private attachedCamera: Camera | null = null;
  private readonly attachedCameraListeners = new Listeners();

  /** The orthographic camera is active exactly while there is one. */
  private snappedView: SnappedView | null = null;
  /**
   * Keeps its last value after the view is free again, so it means something only together with
   * `getSnappedAxis`.
   */
  private snappedDirection: SnappedDirection = SnappedDirection.POSITIVE;
  private magneticView = true;
  private snappingDisabled = false;
  /**
   * Freezes the decision of `updateSnappedCamera`, in both directions: a snapped view stays
   * snapped and a free one free.
   */
  private ignoreSnap = false;
  /** The last free view before a snapped one was chosen. */
  private recallPerspectiveCoords: ViewAngles | null = null;
  /** Where cycling began. */
  private recallPerspectiveOnView: NamedView | null = null;

  private transformType: OrbitTransformType = "NONE";
  private transformStartXY: Vector2Like | null = null;
  private transformLastXY: Vector2Like | null = null;
  private pinch: Pinch | null = null;

  constructor() {
    this.orthographicCamera.setCameraType(CameraType.ORTHOGRAPHIC);
    this.update();
  }

  dispose(): void {
    this.attachedCameraListeners.removeAll();
    // Goes over the instance's own fields, so a signal added later as a field is disconnected
    // without a change here.
    for (const field of Object.values(this)) if (field instanceof Signal) field.disconnectAll();
  }

  /** Writes the view to the cameras. Returns whether an animation still runs. */
  update(): boolean {
    const { view, attachedCamera } = this;
    // Comes first because the end of an animation can reset `ignoreSnap`, which the snapping
    // further down reads in the same update.
    this.cameraAnimator.step();
    // The lower bound is applied here and not in the operations. A dolly by -1, for example,
    // leaves a distance of 0, which becomes 1 before a camera is written.
    view.distance = clamp(view.distance, constants.MIN_CAMERA_DISTANCE, Number.MAX_SAFE_INTEGER);
    this.aim(attachedCamera ?? this.perspectiveCamera, view.getDirection(), view.getUp());
    this.setClipPlanes(constants.getZoomFraction(view.distance));
    if (!attachedCamera) this.updateSnappedCamera();
    this.sigCameraUpdate.emit();
    return this.cameraAnimator.isAnimating();
  }

  /** The callback runs when the animation resumes. */
  togglePause(callback?: () => void): void {
    this.cameraAnimator.togglePause();
    if (!this.cameraAnimator.isPausedAnimation()) callback?.();
  }

  // Cameras

  /** The camera to look through: a blend during a transition. */
  getCamera(): Camera {
    // During a transition the result is a temporary camera, so a change to it would be lost.
    // `getTargetCamera` gives the one that lasts.
    return this.cameraAnimator.getCamera(this.getTargetCamera());
  }

  getTargetCamera(): Camera {
    return this.attachedCamera ?? this.getActiveCamera();
  }

  /** One of the controls' own two. */
  getActiveCamera(): Camera {
    return this.snappedView ? this.orthographicCamera : this.perspectiveCamera;
  }

  getCameras(): [perspective: Camera, orthographic: Camera] {
    return [this.perspectiveCamera, this.orthographicCamera];
  }

  getAttachedCamera(): Camera | null {
    return this.attachedCamera;
  }

  setAttachedCamera(camera: Camera | null, seconds = constants.CAMERA_TRANSITION_DURATION): void {
    if (camera === this.attachedCamera) return;
    // Has to be read before `attachedCamera` is replaced, as it is the source of the blend.
    const previous = this.attachedCamera ?? this.perspectiveCamera;
    const next = camera ?? this.perspectiveCamera;
    this.attachedCameraListeners.removeAll();
    this.attachedCamera = camera;
    // Reads the field when it runs, so if another camera is attached during the blend, listeners
    // get the latest one.
    const emit = () => this.sigAttachedCameraChanged.emit(this.attachedCamera);
    if (previous.equalsInView(next)) {
      emit();
    } else {
      // The clone stays as it is while the original goes on being written.
      this.cameraAnimator.setAnimation(previous.cloneWithParent(), seconds);
      this.cameraAnimator.doAfterFinishingAnimation(emit);
    }
    // Moving or removing an ancestor moves or removes the camera with it, so the whole chain up to
    // the root is listened to.
    for (let object: Plugin | null = camera; object; object = object.parent)
      this.attachedCameraListeners.connect(object.sigChange, (change) => this.onAttachedCameraChange(change));
    // A scene camera's roll is kept, while on the way back to the free view it is dropped.
    this.setViewFromCamera(next, camera !== null);
  }

  private onAttachedCameraChange({ type, data }: PluginChange): void {
    if (type === "REMOVE") this.setAttachedCamera(null);
    if (type !== "TRANSFORM" || data === "freeze" || !this.attachedCamera) return;
    const { view } = this;
    const shown = this.attachedCamera.getTargetViewData();
    // A write by `update` can come back here as a change of the camera. Equal views end that
    // circle, and only a change from elsewhere is read into the orbit.
    const isSame =
      equalsFloat(shown.distance, view.distance) &&
      equalsFloatVec3(shown.target, view.orbitPoint) &&
      equalsFloatVec3(shown.directionVector, view.getDirection()) &&
      equalsFloatVec3(shown.upVector, view.getUp());
    if (!isSame) this.setViewFromCameraData(shown, true);
  }

  /** Updates. Without `tilting`, the camera's roll is dropped. */
  setViewFromCamera(camera: Camera, tilting = false): void {
    this.setViewFromCameraData(camera.getTargetViewData(), tilting);
  }

  setViewFromCameraData(data: CameraViewData, tilting = false): void {
    this.view.readView(data, tilting);
    this.update();
  }

  setAspect(aspect: number): void {
    const { attachedCamera } = this;
    for (const camera of [...this.getCameras(), attachedCamera]) camera?.setAspect(aspect);
    const frame = attachedCamera?.settingsAspectRatio;
    if (!frame?.enabled) return;
    // Takes the wider of the frame and the canvas. With a frame of 2 on a canvas of 1, the field
    // of view is converted so that the frame's width fits; on a canvas of 2.5 the frame's own
    // value is used. Starting from `frame.fov` each time keeps repeated resizing from adding up.
    const framedAspect = Math.max(frame.getCustomAspect(), aspect);
    attachedCamera?.setPerspectiveFOV(
      framedAspect > aspect
        ? convertFovToAspect(frame.fov, aspect, framedAspect, CameraFOVStick.STICK_TO_HEIGHT)
        : frame.fov,
    );
  }

  getFov(): number {
    return this.perspectiveCamera.settingsPerspective.fov;
  }

  /** The distance follows, so that the scene keeps about its size on screen. */
  setFov(fov = DEFAULT_FOV): void {
    const former = this.getFov();
    this.perspectiveCamera.setPerspectiveFOV(fov);
    // Going from 35 to 70 turns a distance of 500 into 250. With a camera attached the distance
    // stays, since the field of view that changes is not the one in use.
    if (!this.attachedCamera) this.view.distance *= former / this.getFov();
  }

  getDistance(): number {
    return this.view.distance;
  }

  getCurrentViewTarget(): Vector3 {
    return this.view.orbitPoint.clone();
  }

  getClipNear(): number {
    return this.perspectiveCamera.settingsCommon.clipNear;
  }

  getClipFar(): number {
    return this.perspectiveCamera.settingsCommon.clipFar;
  }

  /**
   * The planes last until the next `update`, which sets them again from the distance.
   */
  setClipPlanes(fraction: number): void {
    for (const camera of [...this.getCameras(), this.attachedCamera])
      if (camera) constants.setClipPlanes(camera, fraction);
  }

  getSnappingPlaneNormal(): Vector3 {
    // In a free view the answer is the Z axis, so the plane is the horizontal one.
    return this.snappedView ? getCameraDirection(this.orthographicCamera) : new Vector3(0, 0, 1);
  }

  // No-ops, for the interface that `OrbitControls` has

  meetsCameraCondition(): boolean {
    return false;
  }

  setControlsEnabled(_isEnabled: boolean): void {}

  /** Updates. An empty selection shows the origin, at once. The direction leads from the selection to the camera. */
  fitToSelected(selection: Selection, direction: Vector3 | null = null, fitDistance = true): void {
    if (this.isLocked()) return;
    const { view } = this;
    const viewMatrix = this.getCamera().getViewMatrix();
    // The bounds are taken in the camera's space, so they follow the directions of the screen and
    // not the world's axes.
    const box = getSelectionBounds(selection, viewMatrix, measureDrawn);
    if (box.isEmpty()) {
      view.distance = constants.DEFAULT_CAMERA_DISTANCE;
      view.orbitPoint.set(0, 0, 0);
    } else {
      // The centre is written straight into the orbit point and then taken from camera space back
      // to the world.
      box.getCenter(view.orbitPoint).applyMatrix4(viewMatrix.invert());
      // Uses the perspective camera even in a snapped view, where the orthographic size is derived
      // from the same distance.
      if (fitDistance) view.distance = getFitDistance(box, this.perspectiveCamera);
      if (direction) {
        const [azimuth, elevation] = getSphericalAngles(direction);
        // The orbit's angles run opposite to the spherical ones: a direction straight up has an
        // elevation of 90 degrees and a polar angle of -90.
        view.setCurrentView(-azimuth, -elevation);
      }
      // The orbit has changed already, but the cameras have not been written yet, so the blend
      // still starts from the former picture.
      this.animate(constants.CAMERA_TRANSITION_DURATION);
    }
    this.update();
  }

  /**
   * Places the camera at the orbit point plus `distance` times `direction`, converted to the
   * coordinates of its parent. It works on `direction` and `up` themselves, so the caller must
   * hand over vectors that nothing else relies on. The orbit point is cloned for that reason.
   */
  private aim(camera: Camera, direction: Vector3, up: Vector3): void {
    const { orbitPoint, distance } = this.view;
    const toParent = camera.getParentMatrix().invert();
    camera.setView(
      direction.multiplyScalar(distance).add(orbitPoint).applyMatrix4(toParent),
      orbitPoint.clone().applyMatrix4(toParent),
      up.transformDirection(toParent),
    );
  }

  /** Blends from what is shown now. */
  private animate(seconds: number, onProgress?: ProgressCallback): void {
    // If a blend is still running, `getCamera` returns its current mixture, so the new one
    // continues from there without a jump.
    this.cameraAnimator.setAnimation(this.getCamera().cloneWithParent(), seconds, undefined, onProgress);
  }

  private isLocked(): boolean {
    return this.attachedCamera?.isLocked() ?? false;
  }

  // Snapped views

  getViewType(): NamedView["name"] | "Perspective" {
    // Only the axis and its side decide the name, so a top view keeps it whatever its heading.
    return this.snappedView ? getNearestView(getAxisVector(this.snappedView)).name : "Perspective";
  }

  getSnappedAxis(): SnappedAxis {
    // An attached camera reports no axis, even if `snappedView` is still set.
    return (!this.attachedCamera && this.snappedView?.axis) || SnappedAxis.NONE;
  }

  getSnappedDirection(): SnappedDirection {
    return this.snappedDirection;
  }

  /** Without it, only a view exactly along an axis snaps. */
  setMagneticView(isMagnetic: boolean): void {
    this.magneticView = isMagnetic;
  }

  setCameraSnapping(isEnabled: boolean): void {
    // Takes effect at once: turning it off during a snapped view starts the blend to the free one.
    this.snappingDisabled = !isEnabled;
    this.updateSnappedCamera();
  }

  /** Keeps the view snapped or free, as it is. */
  ignoreSnapping(ignore = true): void {
    this.ignoreSnap = ignore;
  }

  setView(viewType: ViewType): void {
    const view = SNAPPED_VIEWS.find(({ type }) => type === viewType);
    // A type without an entry in `SNAPPED_VIEWS` means the free view.
    if (view) this.startAnimationToSnappedCamera(view);
    else this.recallPerspective();
  }

  /** From a free view to the nearest snapped one, through the others, and back to the free one. */
  cycleSnappedViews(step: number): void {
    const nearest = getNearestView(this.view.getDirection());
    if (!this.snappedView) {
      this.recallPerspectiveOnView = nearest;
      // From above or below several headings are possible. The one nearest to the current up
      // vector needs the least turning.
      const orientation =
        nearest.axis === SnappedAxis.Z ? getNearestHeading(this.view.getUp()) : nearest.orientation;
      // `step` plays no part here: the first call goes to the nearest view, whatever the sign.
      this.startAnimationToSnappedCamera({ ...nearest, orientation });
      return;
    }
    // The view may have been reached by `setView` or by orbiting. Then the round starts from it.
    this.recallPerspectiveOnView ??= nearest;
    const next = getViewAfter(nearest, step);
    // Arriving at the start closes the round. From the front, stepping by 1 gives right, back,
    // left, top, bottom and then the free view.
    if (next === this.recallPerspectiveOnView) this.recallPerspective();
    else this.startAnimationToSnappedCamera(next);
  }

  recallPerspective(): void {
    // Read before `endSnap`, which clears them. They are null after snapping by orbiting, and then
    // the current angles stay.
    const angles = this.recallPerspectiveCoords;
    if (angles) this.view.setCurrentView(angles.azimuthalAngle, angles.polarAngle);
    this.endSnap();
    this.update();
  }

  private startAnimationToSnappedCamera(view: SnappedView): void {
    // Kept from the first snapped view through any that follow, so the way back leads to the free
    // view before them all. The copy is needed because `orbit` changes the angles in place.
    this.recallPerspectiveCoords ??= { ...this.view.currentViewCoords };
    // Without this, the update at the end of this method would match the view afresh while the
    // switch is under way.
    this.ignoreSnap = true;
    this.animate(constants.VIEW_SWITCH_DURATION);
    this.cameraAnimator.doAfterFinishingAnimation(() => {
      this.sigCameraViewTypeChanged.emit();
      this.ignoreSnap = false;
    });
    // Coming from a free view, this starts a second animation in place of the one above, with
    // progress reports. The callback registered above still runs, as it waits for the signal and
    // not for a certain animation.
    this.startSnap(view);
    // Takes the exact axis view over into the orbit. Snapping by orbiting skips this and leaves
    // the orbit a few degrees off the axis.
    this.setViewFromCamera(this.orthographicCamera);
  }

  private updateSnappedCamera(): void {
    const tolerance = this.magneticView ? MAGNETIC_SNAP_ANGLE : STRICT_SNAP_ANGLE;
    const { view } = this;
    let snapped = this.ignoreSnap
      ? this.snappedView
      : matchSnappedView(view.getDirection(), view.getUp(), tolerance);
    // Comes after the choice above, so disabled snapping also overrides a view that `ignoreSnap`
    // would hold.
    if (this.snappingDisabled) snapped = null;
    if (snapped) this.startSnap(snapped);
    else if (this.snappedView || !this.ignoreSnap) this.endSnap();
  }

  private startSnap(view: SnappedView): void {
    const { orthographicCamera } = this;
    // This method runs at every update of a snapped view, so the blend may start only on entering.
    // It has to come before the assignment, while `getCamera` still gives the perspective picture.
    if (!this.snappedView) this.animateToOrthographic(view);
    this.snappedView = view;
    this.snappedDirection = view.direction;
    this.aim(orthographicCamera, getAxisVector(view), getUpVector(view.orientation));
    // The size is derived from the distance at each update, which is how a dolly also zooms the
    // orthographic picture.
    orthographicCamera.setOrthographicSizeAccordingToPerspectiveFOV(this.getFov(), this.view.distance);
  }

  private animateToOrthographic({ axis }: SnappedView): void {
    const report: ProgressCallback = (parameter, changeType) =>
      this.sigPerspectiveToSideOrtographicChange.emit({
        parameter: changeType === "end" ? 1 : parameter,
        changeType,
      });
    // For views along Z, listeners get no start and no progress, just the end that is reported
    // below.
    this.animate(constants.VIEW_SWITCH_DURATION, axis === SnappedAxis.Z ? undefined : report);
    this.cameraAnimator.doAfterFinishingAnimation(() => {
      report(1, "end");
      this.sigCameraViewTypeChanged.emit();
    });
  }

  private endSnap(): void {
    // Stands before the early return, so that the recalled views are also dropped when nothing was
    // snapped.
    this.recallPerspectiveCoords = this.recallPerspectiveOnView = null;
    if (!this.snappedView) return;
    // Has to precede the reset of `snappedView`, or the blend would start from the perspective
    // camera.
    this.animate(constants.VIEW_SWITCH_DURATION, (parameter, changeType) =>
      this.sigOrtographicToPerspectiveChange.emit({ parameter, changeType }),
    );
    this.snappedView = null;
    // Runs `updateSnappedCamera` once more. If that calls `endSnap` again, the guard above
    // returns, since `snappedView` is null by now.
    this.update();
    // Leaving is announced at once, whereas entering is announced when its blend is over.
    this.sigCameraViewTypeChanged.emit();
  }

  // Motion, in canvas widths and heights

  orbit(dx: number, dy: number): void {
    if (this.isLocked()) return;
    const { currentViewCoords: angles, currentViewUp } = this.view;
    // One canvas width or height turns by 0.7 of a circle, which is 252 degrees.
    const turn = new Vector2(dx, dy).multiplyScalar(TURN * constants.ROTATION_FACTOR);
    // Turns the drag by the roll of the attached camera, so that the motion follows its tilted
    // picture. An up vector with an x of 0 gives no correction.
    if (this.attachedCamera) turn.rotateAround({ x: 0, y: 0 }, Math.acos(currentViewUp.x) - Math.PI / 2);
    const polar = angles.polarAngle + turn.y;
    // An attached camera may pass over the poles, where its angle wraps after a full circle. The
    // free view is held just short of them.
    angles.polarAngle = this.attachedCamera ? polar % TURN : clamp(polar, -MAX_POLAR_ANGLE, MAX_POLAR_ANGLE);
    angles.azimuthalAngle = (angles.azimuthalAngle + turn.x) % TURN;
  }

  pan(dx: number, dy: number): void {
    if (this.isLocked()) return;
    const { orbitPoint, distance } = this.view;
    const camera = this.getCamera();
    const isPerspective = camera.cameraType === CameraType.PERSPECTIVE;
    // In perspective the distance stands for the canvas size, so 0.1 at a distance of 300 moves by
    // 30. Orthographic cameras have a real size: a half height of 150 and an aspect of 2 make 0.1
    // of the width 60.
    const height = isPerspective ? distance : 2 * camera.settingsOrthographic.heightHalf;
    const width = isPerspective ? distance : height * camera.settingsAspectRatio.cameraAspect;
    const { rightVector, upVector } = camera.getTargetViewData();
    // The orbit point moves against the drag, so the scene appears to follow the pointer.
    orbitPoint.addScaledVector(rightVector, -dx * width).addScaledVector(upVector, -dy * height);
  }

  /** Moves away by a fraction of the distance. In a free view, what lies under the point stays there. */
  dolly(amount: number, point: Vector2Like | null = null): void {
    if (this.isLocked()) return;
    const { view, attachedCamera } = this;
    // Measured before the distance changes. An attached camera does not zoom to the point.
    const before = point && !attachedCamera ? this.getPointAtOrbitDepth(point) : null;
    // Relative, so a step shrinks as the camera comes nearer: 0.05 turns 500 into 525 and 100 into
    // 105.
    view.distance *= 1 + amount;
    if (point && before) {
      // The cameras must have the new distance before the point is measured again. The shift added
      // after that reaches them only with the next update.
      this.update();
      view.orbitPoint.add(before.sub(this.getPointAtOrbitDepth(point)));
    } else if (attachedCamera?.cameraType === CameraType.ORTHOGRAPHIC) {
      // The distance has no effect on the size of an orthographic picture, so the camera's half
      // height is scaled by the same factor.
      attachedCamera.setOrthographicSize(attachedCamera.settingsOrthographic.heightHalf * (1 + amount));
    }
  }

  /** One notch of a wheel. Updates. */
  dollyStep(sign: number, point: Vector2Like | null = null): void {
    this.dolly(sign * constants.DOLLY_STEP_FACTOR, point);
    this.updateAndRender();
  }

  private getPointAtOrbitDepth({ x, y }: Vector2Like): Vector3 {
    // Not `getCamera`, whose mixture during a blend would give a different ray.
    const camera = this.getActiveCamera();
    const { position, lookAtVector } = camera.getTargetViewData();
    const onAxis = position.addScaledVector(lookAtVector, this.view.distance);
    const [start, direction] = [getCameraDirectionStart(camera, x, y), getCameraDirection(camera, x, y)];
    // The point where the ray through the canvas position meets the plane that faces the camera at
    // the orbit point's depth.
    return getRayPlaneIntersection(start, direction, onAxis, lookAtVector);
  }

  private updateAndRender(): void {
    this.update();
    this.sigRenderRequest.emit();
  }

  // Mouse

  transformStart(x: number, y: number, button: number): void {
    // A second button pressed during a drag is ignored, and the first action goes on.
    if (this.transformType !== "NONE") return;
    this.transformType = MOUSE_BUTTON_ACTIONS[button] ?? "ROTATE";
    this.transformStartXY = this.transformLastXY = { x, y };
  }

  /** `snappingOff` keeps a perspective view from snapping. */
  transform(x: number, y: number, { snappingOff = false, forcePan = false } = {}): void {
    const last = this.transformLastXY;
    if (!last) return;
    const type = forcePan ? "PAN" : this.transformType;
    // In a snapped view, ignoring would hold the snap and no drag could leave it. Each call sets
    // the flag anew, so a value from `ignoreSnapping` does not survive a drag.
    this.ignoreSnap = snappingOff && !this.snappedView;
    this.transformLastXY = { x, y };
    // The anchor is where the drag began, not the moving pointer. A tenth of the height changes
    // the distance by half.
    if (type === "DOLLY") this.dolly((y - last.y) * constants.DOLLY_DRAG_FACTOR, this.transformStartXY);
    else if (type === "ROTATE") this.orbit(x - last.x, y - last.y);
    else if (type === "PAN") this.pan(x - last.x, y - last.y);
    this.sigRenderRequest.emit();
  }

  transformEnd(): void {
    this.transformType = "NONE";
    this.transformStartXY = this.transformLastXY = null;
  }

  // Two fingers. Each step updates.

  onTouchPanStart(x: number, y: number): void {
    // Does not take over from a mouse drag that is already under way.
    if (this.transformType === "NONE") {
      this.transformType = "TOUCH_PAN";
      this.transformLastXY = { x, y };
    }
    this.sigRenderRequest.emit();
  }

  onTouchPan(x: number, y: number): void {
    const last = this.transformLastXY;
    if (this.transformType !== "TOUCH_PAN" || !last) return;
    // While the fingers are pinching, only part of the motion pans. Without a pinch all of it
    // does.
    const share = this.pinch?.getPanShare() ?? 1;
    this.pan((x - last.x) * share, (y - last.y) * share);
    // Moves on by the full amount even if the pan was damped, so the suppressed part is not made
    // up for later.
    this.transformLastXY = { x, y };
    this.updateAndRender();
  }

  onTouchPinch(first: Vector2Like, second: Vector2Like, center: Vector2Like): void {
    // Created by the first step of a gesture. Its centre stays the anchor throughout, and the
    // centres of later steps are not used.
    this.pinch ??= new Pinch(center, first, second);
    this.dolly(this.pinch.move(first, second), this.pinch.startCenter);
    this.updateAndRender();
  }

  onTouchGestureEnd(): void {
    this.transformEnd();
    // The next gesture then gets its own starting centre and finger gap.
    this.pinch = null;
  }

  // Gamepad

  gamepadOrbit(dx: number, dy: number): void {
    this.orbit(dx, dy);
  }

  gamepadPan(dx: number, dy: number): void {
    this.pan(dx, dy);
  }

  gamepadDolly(amount: number): void {
    this.dolly(amount);
  }

  /** Turns the view about the camera's own position. */
  gamepadLook(dx: number, dy: number): void {
    // The orbit's direction leads from its point to the camera, so this puts the point where the
    // camera is. After the turn, moving back along the new direction leaves the camera in place
    // and swings the target around it.
    this.gamepadForward(this.view.distance);
    this.orbit(-dx, -dy);
    this.gamepadForward(-this.view.distance);
  }

  /** A positive amount moves away from what the camera looks at. */
  gamepadForward(amount: number): void {
    if (!this.isLocked()) this.view.orbitPoint.addScaledVector(this.view.getDirection(), amount);
  }
}
