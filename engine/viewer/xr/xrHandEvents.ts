import { Matrix3, Matrix4, Vector3 } from "../../core/math";
import { Signal } from "../../core/signal";
import type { Plugin } from "../../scene/plugin/plugin";
import { SceneQueries, transformLength } from "./sceneQueries";
import type { WebXRManager } from "./webXRManager";
import type { XRHand } from "./xrHand";
import { Joint, XRPose } from "./xrRecords";

/** In scene space. Null stands for the end of the session. */
export type HandRecord = { readonly object: Plugin | null; readonly data: XRPose } | null;

/** In scene units. */
const LEFT_SEARCH_RADIUS = 50;
const RIGHT_SEARCH_RADIUS_M = 0.04;
/** The part of the search radius within which a fingertip touches. */
const TOUCH_SHARE = 0.8;

/** What one hand points at, is near to and touches. */
class HandTargets {
  readonly sigPointer = new Signal<HandRecord>();
  readonly sigProximity = new Signal<HandRecord>();
  /** Emitted once for a touched object, and in every step while there is none. */
  readonly sigTouch = new Signal<HandRecord>();
  touchingObject: Plugin | null = null;

  constructor(readonly hand: XRHand) {}
}

/** Relates both hands to the scene. A pinch with both scales, turns and moves it; two fists end the session. */
export class XRHandEvents {
  readonly left: HandTargets;
  readonly right: HandTargets;
  /** The user's transform as it was when both hands began to pinch. */
  private idle: { position: Vector3; rotation: number; scale: number } | null = null;
  readonly queries: SceneQueries;
  private readonly toScene = new Matrix4();
  private readonly toSceneLinear = new Matrix3();

  constructor(private readonly xr: WebXRManager) {
    const { xrHandLeft: left, xrHandRight: right } = xr;
    this.left = new HandTargets(left);
    this.right = new HandTargets(right);
    this.queries = new SceneQueries(xr.library);
    for (const [hand, other] of [
      [left, right],
      [right, left],
    ]) {
      hand.sigPinchStart.connect(() => {
        if (!other.isPinching || other.pinchDragActivated) return;
        const { userPosition, userRotation: rotation, userScale: scale } = xr.placement;
        hand.pinchDragBlocked = other.pinchDragBlocked = true;
        // The other hand may have moved since its own pinch began, as it has after an earlier double pinch.
        other.buttons[0].positionStart.copy(other.buttons[0].position);
        this.idle = { position: userPosition.clone(), rotation, scale };
      });
      hand.sigPinchEnd.connect(() => {
        this.idle = null;
      });
    }
  }

  /** Once per frame, after the hands are updated. */
  step(): void {
    const { xr, left, right } = this;
    this.applyDoublePinch();
    this.toSceneLinear.setFromMatrix4(this.toScene.copy(xr.view.sceneTransformMatrix).invert());
    this.updateRaycast(left);
    this.updateRaycast(right);
    this.updateTouch(left, LEFT_SEARCH_RADIUS);
    this.updateTouch(right, transformLength(RIGHT_SEARCH_RADIUS_M, this.toSceneLinear));

    const holdsBoth = ({ activeController, buttons }: XRHand) =>
      activeController && buttons[0].pressed && buttons[1].pressed;
    if ((left.hand.fist && right.hand.fist) || (holdsBoth(left.hand) && holdsBoth(right.hand)))
      xr.sessionEnd();
  }

  clear(): void {
    this.idle = null;
    this.queries.clear();
    for (const targets of [this.left, this.right]) {
      targets.touchingObject = null;
      for (const signal of [targets.sigPointer, targets.sigProximity, targets.sigTouch]) signal.emit(null);
    }
  }

  private applyDoublePinch(): void {
    const { idle, xr } = this;
    if (!idle) return;
    const { placement } = xr;
    const [left] = xr.xrHandLeft.buttons;
    const [right] = xr.xrHandRight.buttons;
    const before = left.positionStart.clone().sub(right.positionStart);
    const now = left.position.clone().sub(right.position);
    if (xr.settings.scaleAllowed && before.length() * now.length() > 0)
      placement.userScale = (idle.scale * now.length()) / before.length();
    const angle = Math.atan2(now.z * before.x - now.x * before.z, now.x * before.x + now.z * before.z);
    placement.userRotation = idle.rotation + angle;
    const travel = left.position.clone().add(right.position).sub(left.positionStart).sub(right.positionStart);
    placement.userPosition.copy(idle.position).addScaledVector(travel, 0.5);
  }

  private updateRaycast({ hand, sigPointer }: HandTargets): void {
    const { position, orientation } = hand.laser;
    const data = new XRPose(this.xr.view.sceneTransformMatrix, position, orientation);
    const direction = new Vector3(0, 0, -1).applyQuaternion(orientation).applyMatrix3(this.toSceneLinear);
    const hit =
      hand.isActive && this.xr.isScenePlaced() ? this.queries.raycast(data.position, direction) : null;
    hand.pointerWorldPosition = hit?.position ?? null;
    sigPointer.emit({ object: hit?.object ?? null, data });
  }

  private updateTouch(targets: HandTargets, radius: number): void {
    const { hand } = targets;
    // The record also moves the hover, and a controller has no fingertip to give it a pose.
    const { position, orientation } = hand.activeHand ? hand.joints[Joint.INDEX_TIP] : hand.laser;
    const data = new XRPose(this.xr.view.sceneTransformMatrix, position, orientation);
    const near =
      hand.activeHand && this.xr.isScenePlaced() ? this.queries.proximity(data.position, radius) : null;
    const touched = near && near.distance < TOUCH_SHARE * radius ? near.object : null;
    if (touched === null || touched !== targets.touchingObject)
      targets.sigTouch.emit({ object: touched, data });
    targets.touchingObject = touched;
    targets.sigProximity.emit({ object: near?.object ?? null, data });
  }
}
