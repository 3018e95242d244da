import { Euler, Vector2, type Vector2Like, Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import { clamp, equalsFloat } from "../../core/math/scalars";
import type { Camera } from "../../scene/cameras/camera";
import { isFiniteVector3 } from "../../scene/cameras/cameraMix";
import { CameraSettingsPreview } from "../../scene/cameras/cameraNavigationSettings";
import type { CameraViewData } from "../../scene/cameras/cameraProjection";
import { CameraType } from "../../scene/cameras/cameraSettings";
import {
  ANGLE_EPSILON,
  DEFAULT_CAMERA_DISTANCE,
  MAX_CAMERA_DISTANCE,
  MIN_CAMERA_DISTANCE,
  ROTATION_FACTOR,
} from "./cameraConstants";

/** In radians. */
export interface ViewAngles {
  /** Negative above the orbit point. The view may turn over the pole. */
  polarAngle: number;
  /** Clockwise about Z, seen from above. */
  azimuthalAngle: number;
}

const TURN = 2 * Math.PI;
/** Pending dolly and pan below this are dropped. Nearer than 10 units, it is a thousandth of the distance. */
const DEAD_BAND = 0.01;
/** How near the user can get to something small, as a share of the distance that shows all of it. */
const NEAREST_SHARE = 0.01;
const ANGLES = ["polarAngle", "azimuthalAngle"] as const;

const rotation = new Euler(0, 0, 0, "ZYX");
const position = new Vector3();
const target = new Vector3();
const up = new Vector3();
const offset = new Vector3();
const turn = new Vector2();
const ORIGIN = new Vector2();

/** A view as an orbit around a point, with the motion that is still to be applied to it and the limits of that motion. */
export class Orbit {
  readonly orbitPoint = new Vector3();
  distance = DEFAULT_CAMERA_DISTANCE;
  private minDistance = MIN_CAMERA_DISTANCE;
  readonly currentViewCoords: ViewAngles = { polarAngle: -0.5, azimuthalAngle: 2 };
  /** The roll, in the view's own Y-Z plane; (0, 1) is none. */
  readonly currentViewUp = new Vector2(0, 1);

  // Pending motion
  readonly sphericalDelta: ViewAngles = { polarAngle: 0, azimuthalAngle: 0 };
  private readonly panOffset = new Vector3();
  private dollyDelta = 0;
  /** The shift that keeps the point under the pointer in place during the dolly. */
  private readonly dollyPan = new Vector3();

  // Limits count from an anchor view.
  limits = new CameraSettingsPreview();
  private originalDistance = DEFAULT_CAMERA_DISTANCE;
  private readonly limitAnchorViewCoords = { ...this.currentViewCoords };
  /** The rotation applied since the anchor was set. */
  readonly cumulativeViewCoords: ViewAngles = { polarAngle: 0, azimuthalAngle: 0 };

  // Motion. Amounts are in canvas widths and heights.

  rotate(dx: number, dy: number): void {
    const { limits, sphericalDelta: delta, cumulativeViewCoords: passed } = this;
    if (limits.isLockedOrbiting()) return;
    turn.set(dx, dy).rotateAround(ORIGIN, Math.acos(this.currentViewUp.x) - Math.PI / 2);
    delta.azimuthalAngle += TURN * ROTATION_FACTOR * turn.x;
    delta.polarAngle += TURN * ROTATION_FACTOR * turn.y;

    const { leftLimit, rightLimit, upLimit, downLimit } = limits.orbitLimits;
    const limit = (angle: keyof ViewAngles, below: number, above: number, isLocked: boolean) => {
      delta[angle] = isLocked
        ? 0
        : clamp(passed[angle] + delta[angle], -toRad(below), toRad(above)) - passed[angle];
    };
    if (limits.isEnabledAzimuthLimit())
      limit("azimuthalAngle", rightLimit, leftLimit, limits.isLockedAzimuth());
    if (limits.isEnabledElevationLimit()) limit("polarAngle", upLimit, downLimit, limits.isLockedElevation());
  }

  pan(dx: number, dy: number): void {
    if (!this.limits.isLockedPanning())
      this.panOffset.add(this.toWorld(-dx * this.distance, -dy * this.distance));
  }

  /**
   * Moves away by a fraction of the distance, and returns whether the view will move. `ray` is the pointer's offset from
   * the view axis at a depth of 1: what lies on it stays under the pointer.
   */
  dolly(amount: number, ray: Vector2Like | null): boolean {
    const { limits, distance, originalDistance } = this;
    if (limits.isLockedDollying()) return false;
    // A fast zoom must not carry the camera through the orbit point.
    const wanted = Math.max(this.dollyDelta + distance * amount, this.minDistance - distance);
    this.dollyDelta = wanted;
    if (limits.isEnabledDollying()) {
      const { inLimit, outLimit } = limits.dollyLimits;
      const nearest = originalDistance - inLimit * (originalDistance - this.minDistance);
      const farthest = originalDistance + outLimit * (MAX_CAMERA_DISTANCE - originalDistance);
      this.dollyDelta = clamp(wanted, nearest - distance, farthest - distance);
      const deadBand = this.getDeadBand();
      if (Math.abs(this.dollyDelta - wanted) >= deadBand) return Math.abs(this.dollyDelta) >= deadBand;
    }
    if (ray && !limits.isLockedPanning())
      this.dollyPan.copy(this.toWorld(ray.x, ray.y)).multiplyScalar(-this.dollyDelta);
    return true;
  }

  /** Takes the distance that shows all of something, which may be small. */
  fit(distance: number): void {
    this.distance = distance;
    this.minDistance = Math.min(MIN_CAMERA_DISTANCE, NEAREST_SHARE * distance);
  }

  /** Applies a fraction of what is pending. */
  advance(fraction: number, rotationFraction: number): void {
    this.distance = clamp(
      this.distance + this.dollyDelta * fraction,
      this.minDistance,
      Number.MAX_SAFE_INTEGER,
    );
    this.dollyDelta *= 1 - fraction;
    if (Math.abs(this.dollyDelta) < this.getDeadBand()) this.dollyDelta = 0;
    this.shift(this.dollyPan, fraction);
    this.shift(this.panOffset, fraction);

    const { currentViewCoords: current, sphericalDelta: delta } = this;
    for (const angle of ANGLES) {
      const step = delta[angle] * rotationFraction;
      current[angle] = (current[angle] + step) % TURN;
      this.cumulativeViewCoords[angle] += step;
      delta[angle] -= step;
      if (Math.abs(delta[angle]) < ANGLE_EPSILON) delta[angle] = 0;
    }
  }

  isMoving(): boolean {
    const { polarAngle, azimuthalAngle } = this.sphericalDelta;
    return polarAngle !== 0 || azimuthalAngle !== 0 || this.dollyDelta !== 0 || this.panOffset.lengthSq() > 0;
  }

  stop(): void {
    this.sphericalDelta.polarAngle = this.sphericalDelta.azimuthalAngle = this.dollyDelta = 0;
    this.panOffset.set(0, 0, 0);
    this.dollyPan.set(0, 0, 0);
  }

  // To and from cameras

  /** From the orbit point to the camera. */
  getDirection(out = new Vector3()): Vector3 {
    return this.turned(out.set(1, 0, 0));
  }

  getUp(out = new Vector3()): Vector3 {
    return this.turned(out.set(0, this.currentViewUp.x, this.currentViewUp.y));
  }

  setCurrentView(azimuthalAngle: number, polarAngle: number): void {
    Object.assign(this.currentViewCoords, { azimuthalAngle, polarAngle });
    this.currentViewUp.set(0, 1);
  }

  /**
   * Ends all motion. Without `tilting`, the camera's roll is dropped. Only dolly limits bound the distance: a large
   * model must open in the view that it was saved in, and the user gets as near to a small one as before.
   */
  readView(view: CameraViewData, tilting: boolean, isBounded = true): void {
    this.stop();
    const { target, distance, directionVector: v, upVector: u } = view;
    if (isBounded) this.distance = clamp(distance, this.minDistance, MAX_CAMERA_DISTANCE);
    else this.fit(distance);
    this.orbitPoint.copy(target);
    const isVertical = equalsFloat(Math.abs(v.z), 1);
    const isUpright = u.z >= 0;
    const polar = Math.acos(clamp(v.z, -1, 1)) - Math.PI / 2;
    // A vertical view has its heading in the up vector, and an upside-down one lies beyond the pole.
    const heading = isVertical ? u : v;
    const sign = (isVertical ? v.z < 0 : isUpright) ? 1 : -1;
    const beyondPole = (polar < 0 ? -1 : 1) * (Math.PI - Math.abs(polar));
    this.setCurrentView(-Math.atan2(sign * heading.y, sign * heading.x), isUpright ? polar : beyondPole);
    if (!tilting || isVertical) return;
    up.copy(u).addScaledVector(v, -u.dot(v));
    const along = (y: number, z: number) => clamp(this.turned(offset.set(0, y, z)).dot(up), -1, 1);
    this.currentViewUp.set(along(1, 0), along(0, 1));
  }

  /** Makes the limits count from the current view or, with `keep`, from where they did. */
  anchorLimits(keep: boolean): void {
    const { currentViewCoords: current, limitAnchorViewCoords: anchor } = this;
    if (!keep) {
      this.originalDistance = this.distance;
      Object.assign(anchor, current);
    }
    for (const angle of ANGLES) {
      const difference = current[angle] - anchor[angle];
      this.cumulativeViewCoords[angle] = Math.atan2(Math.sin(difference), Math.cos(difference));
    }
  }

  /** Returns false, and leaves the camera alone, when the pose isn't finite. */
  writeView(camera: Camera): boolean {
    target.copy(this.orbitPoint);
    this.getDirection(position).multiplyScalar(this.distance).add(target);
    this.getUp(up);
    if (camera.parent) {
      const toParent = camera.getParentMatrix().invert();
      target.applyMatrix4(toParent);
      position.applyMatrix4(toParent);
      up.transformDirection(toParent);
    }
    if (!isFiniteVector3(position) || !isFiniteVector3(target) || !isFiniteVector3(up)) return false;
    camera.setView(position, target, up);
    if (camera.cameraType === CameraType.ORTHOGRAPHIC) camera.setOrthographicSizeAccordingToPerspectiveFOV();
    return true;
  }

  private shift(pending: Vector3, fraction: number): void {
    this.orbitPoint.addScaledVector(pending, fraction);
    if (pending.multiplyScalar(1 - fraction).length() < this.getDeadBand()) pending.set(0, 0, 0);
  }

  private getDeadBand(): number {
    return Math.min(DEAD_BAND, this.distance / 1000);
  }

  /** From the view's frame, in which X points at the camera and Z is up, to the world. */
  private turned(vector: Vector3): Vector3 {
    return vector.applyEuler(
      rotation.set(0, this.currentViewCoords.polarAngle, -this.currentViewCoords.azimuthalAngle),
    );
  }

  /** An offset along the screen's axes, in a shared vector. */
  private toWorld(right: number, upward: number): Vector3 {
    const { x, y } = this.currentViewUp;
    return this.turned(offset.set(0, right * y + upward * x, upward * y - right * x));
  }
}
