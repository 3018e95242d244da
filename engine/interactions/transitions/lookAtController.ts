/*
 * Keeps, for each object, the look-at last asked for and a transition from the rotation it had to
 * the one it needs. `transform` sets up both; afterwards, changes of the eye, the cursor or the
 * objects involved only mark transitions as dirty, and `applyTransformations` recalculates and
 * writes rotations. In each frame the eye must therefore be set before the transitions are
 * applied. Once a transition's time is up, the object takes each new destination at once, which is
 * how it follows a moving target without easing.
 */
import { type Matrix4, type Quaternion, type Vector2Like, Vector3 } from "../../core/math";
import type { InterpolationType } from "../../core/math/interpolation";
import { equalsFloatMatrix, equalsFloatVec3 } from "../../core/math/mathHelpers";
import { equalsFloat } from "../../core/math/scalars";
import type { ExpressionVector3 } from "../../expressions/expressionVector3";
import type { Plugin } from "../../scene/plugin/plugin";
import type { LookAtTarget } from "../model/additionalData";
import type { InteractionCondition } from "../model/interactionCondition";
import { getAncestry, getObjects, getWorldPosition, isObjectOrSelection } from "../objectLists";
import {
  Eye,
  getBillboardRotation,
  getPointerTargetPosition,
  getRotationToward,
  type LookAxes,
} from "./lookRotation";
import { blend, isRunning, listenTo, type Transition, TransitionList } from "./transitionList";

export interface LookAtSettings extends LookAxes {
  readonly target: LookAtTarget;
  /** With the target "View", keeps the object parallel to the screen. */
  readonly billboard: boolean;
}

export interface LookAtOptions extends Omit<LookAtSettings, "target"> {
  readonly target: LookAtTarget | null | undefined;
  /** In seconds. */
  readonly duration: number;
  readonly interpolationType: InterpolationType;
}

/**
 * The source stays fixed for the whole transition, while the destination is replaced when the
 * target moves.
 */
interface LookAtTransition extends Transition {
  readonly settings: LookAtSettings;
  readonly sourceTransformation: Quaternion;
  destinationTransformation: Quaternion;
}

/** Turns objects toward the eye, the pointer or another object, and keeps them turned while the target moves. */
export class LookAtController {
  /**
   * An entry outlives its turn, so that conditions can still ask about it; "None" is recorded like
   * any other target.
   */
  private readonly activeLookAts = new Map<Plugin, LookAtSettings>();
  private readonly transitions = new TransitionList<LookAtTransition>();
  private eye = new Eye();
  /** The object whose rotation is being written. */
  private turning: Plugin | null = null;

  /** Emitted when a transition starts and whenever an object is turned. */
  readonly sigLookAtPlaying = this.transitions.sigPlaying;
  /** Emitted when the last transition has ended. */
  readonly sigLookAtEnded = this.transitions.sigEnded;

  /**
   * The base rotation is asked for whenever it is needed, not stored at the start of a look-at.
   */
  constructor(private readonly getBaseRotation: (object: Plugin) => ExpressionVector3) {}

  /** Takes the eye of the view about to be rendered. The cursor runs from 0 to 1, with y upward. */
  setCameraAndCursor(
    position: Vector3 | null | undefined,
    viewMatrix: Matrix4,
    projectionMatrix: Matrix4,
    cursor: Vector2Like,
    xrSceneMatrix?: Matrix4 | null,
  ): void {
    // The sum is not finite as soon as one component is NaN or infinite. Such a call is skipped
    // whole, and the last usable eye stays in force.
    if (!position || !Number.isFinite(position.x + position.y + position.z)) return;
    const { eye } = this;
    // Maps 0..1 to device coordinates of -1..1: 0.5 becomes 0 and 0.25 becomes -0.5.
    const x = 2 * cursor.x - 1;
    const y = 2 * cursor.y - 1;
    // All comparisons come before the copies below. They are made with the last value copied, not
    // with the last frame's, so steps too small to count add up until they do.
    const hasMoved = !equalsFloatVec3(position, eye.position);
    const hasTurned = !equalsFloatMatrix(viewMatrix, eye.viewMatrix);
    const hasZoomed = !equalsFloatMatrix(projectionMatrix, eye.projectionMatrix);
    const hasPointed = !equalsFloat(x, eye.cursor.x) || !equalsFloat(y, eye.cursor.y);

    if (hasMoved) eye.position.copy(position);
    if (hasTurned) eye.viewMatrix.copy(viewMatrix);
    if (hasZoomed) eye.projectionMatrix.copy(projectionMatrix);
    if (hasPointed) eye.cursor.set(x, y, 1);
    // Without a matrix the identity is restored, so that the scene's XR rotation does not linger
    // after XR ends.
    if (xrSceneMatrix) eye.xrSceneMatrix.copy(xrSceneMatrix);
    else eye.xrSceneMatrix.identity();

    // Neither the projection nor the cursor enters a "View" rotation, so zooming and pointing
    // leave those look-ats at rest.
    if (hasMoved || hasTurned) this.markDirty("View");
    if (hasMoved || hasTurned || hasZoomed || hasPointed) this.markDirty("Pointer");
  }

  getPointerTargetPosition(object: Plugin): Vector3 {
    return getPointerTargetPosition(object, this.eye);
  }

  /** Starts turning an object. Asking again for the same target and axes changes nothing. */
  transform(
    object: Plugin,
    { target, trackAxis, upAxis, billboard, duration, interpolationType }: LookAtOptions,
  ): void {
    // Having no target is not the same as "None": a look-at in progress goes on.
    if (!target) return;
    const active = this.activeLookAts.get(object);
    // Duration and interpolation are not compared, so asking again with only another duration
    // neither restarts nor retimes the turn.
    if (
      active?.target === target &&
      active.trackAxis === trackAxis &&
      active.upAxis === upAxis &&
      active.billboard === billboard
    )
      return;
    const settings = { target, trackAxis, upAxis, billboard };
    this.activeLookAts.set(object, settings);
    this.transitions.drop(object);
    if (target === "Trigger") {
      console.error("Trigger target not supported");
      return;
    }

    const targetObject = typeof target === "string" ? null : target;
    // The source is the rotation at this moment, so a look-at that interrupts another starts from
    // where that one had got to. The destination is calculated here too, which is why the
    // transition starts out not dirty.
    const transition: LookAtTransition = {
      object,
      settings,
      target: target === "None" ? null : (targetObject ?? this.eye),
      targetingSelfOrChild: getAncestry(targetObject).includes(object),
      sourceTransformation: object.getQuaternion(),
      destinationTransformation: this.getDestination(object, settings),
      dirtyDestinationTransformation: false,
      time: 0,
      duration,
      interpolationType,
    };
    this.subscribe(transition, targetObject);
    this.transitions.insert(transition);
    // With no time to run, the object is turned within this call instead of waiting for the next
    // frame.
    if (!isRunning(transition)) this.applyTransition(transition);
  }

  /** Advances the transitions by a frame of `deltaTime` milliseconds. */
  applyTransformations(deltaTime: number): void {
    this.transitions.advance(deltaTime, this.updateDestination, this.applyTransition);
  }

  /** Leaves the objects as they are. */
  stopAllTransformations(): void {
    this.activeLookAts.clear();
    this.transitions.clear();
  }

  clear(): void {
    this.stopAllTransformations();
    this.eye = new Eye();
  }

  hasPointerLookAt(): boolean {
    for (const { target } of this.activeLookAts.values()) if (target === "Pointer") return true;
    return false;
  }

  isObjectInState(object: Plugin, target: unknown): boolean {
    const active = this.activeLookAts.get(object);
    // The check for undefined matters: without it, an object with no look-at would match a
    // condition that names no target.
    return active !== undefined && active.target === target;
  }

  /** Waits for the transitions of all objects, not only this one's. */
  isObjectInStateAndFinishedTransition(object: Plugin, target: unknown): boolean {
    return this.isObjectInState(object, target) && !this.hasRunningTransition();
  }

  isObjectInStateAndPlayingTransition(object: Plugin, target: unknown): boolean {
    return this.isObjectInState(object, target) && this.hasRunningTransition();
  }

  meetsLookAtCondition(condition: InteractionCondition, data: unknown): boolean {
    if (!isObjectOrSelection(data)) return false;
    const objects = getObjects(data);
    const target = condition.additionalData.lookat?.data;
    switch (condition.type) {
      case "LOOKAT_ACTIVE":
        // `every` holds for an empty list, so an empty selection meets each of these four
        // conditions. For two objects of which one looks at the target, both `LOOKAT_ACTIVE` and
        // `LOOKAT_INACTIVE` fail.
        return objects.every((object) => this.isObjectInState(object, target));
      case "LOOKAT_INACTIVE":
        return objects.every((object) => !this.isObjectInState(object, target));
      case "LOOKAT_FINISHED":
        return objects.every((object) => this.isObjectInStateAndFinishedTransition(object, target));
      case "LOOKAT_PLAYING":
        return objects.every((object) => this.isObjectInStateAndPlayingTransition(object, target));
      default:
        return false;
    }
  }

  /** The local rotation with which the object looks at a world point or at another object. */
  lookAtQuaternionInObjectSpace(
    object: Plugin,
    target: Vector3 | Plugin,
    settings: LookAtSettings,
  ): Quaternion {
    // The billboard rotation is null when the track axis lies on the up axis; the object then aims
    // at the target point like any other.
    const billboard =
      settings.billboard && settings.target === "View"
        ? getBillboardRotation(object, this.eye, settings)
        : null;
    return (
      billboard ??
      getRotationToward(object, target instanceof Vector3 ? target : getWorldPosition(target), settings)
    );
  }

  /** Objects that are turned through Euler angles take the given ones, with their formulas. */
  applyTransformation(object: Plugin, rotation: Quaternion, euler: ExpressionVector3 | null = null): void {
    this.sigLookAtPlaying.emit();
    // Lets the listeners set up in `subscribe` recognise the change as our own. It is reset even
    // when the write throws, as later changes made by others would otherwise be taken for ours.
    this.turning = object;
    try {
      object.setOrientation(rotation, euler);
    } finally {
      this.turning = null;
    }
  }

  /**
   * A string that is neither "View" nor "Pointer" leads to the base rotation, which is how "None"
   * turns an object back.
   */
  private getDestination(object: Plugin, settings: LookAtSettings): Quaternion {
    const { target } = settings;
    if (target === "View") return this.lookAtQuaternionInObjectSpace(object, this.eye.position, settings);
    if (target === "Pointer")
      return this.lookAtQuaternionInObjectSpace(object, this.getPointerTargetPosition(object), settings);
    return typeof target === "string"
      ? this.getBaseRotation(object).toQuaternion()
      : this.lookAtQuaternionInObjectSpace(object, target, settings);
  }

  private subscribe(transition: LookAtTransition, target: Plugin | null): void {
    const ends = target === null ? [transition.object] : [transition.object, target];
    // Ancestors count because moving one moves the object or its target in the world. The set
    // below keeps an ancestor shared by both from being listened to twice.
    const parents = ends.flatMap(({ parent }) => getAncestry(parent));
    // Turning an object moves only what lies below it. Reacting to our own turns would keep the viewer rendering.
    transition.disconnect = listenTo([...new Set([...ends, ...parents])], ({ self }) => {
      // When two siblings face each other, the turn of one reaches the other's listener but is
      // ignored, since neither is in `parents`. A turn of their common parent does count, even
      // when it is ours.
      if (self !== this.turning || parents.includes(self)) transition.dirtyDestinationTransformation = true;
    });
  }

  private markDirty(target: LookAtTarget): void {
    for (const transition of this.transitions.values()) {
      if (transition.settings.target === target) transition.dirtyDestinationTransformation = true;
    }
  }

  private hasRunningTransition(): boolean {
    return [...this.transitions.values()].some(isRunning);
  }

  /**
   * Source and elapsed time are kept, so a target that moves during the turn bends the rest of it
   * rather than starting it over.
   */
  private readonly updateDestination = (transition: LookAtTransition): void => {
    transition.destinationTransformation = this.getDestination(transition.object, transition.settings);
  };

  private readonly applyTransition = (transition: LookAtTransition): void => {
    const { object, settings, sourceTransformation: from, destinationTransformation: to } = transition;
    // After the last step the destination is written as it is, without blending. For "None" the
    // base expressions go along, so an angle entered as "45 * 2" returns as that formula and not
    // as 90.
    if (isRunning(transition)) this.applyTransformation(object, blend(transition, from, to));
    else
      this.applyTransformation(object, to, settings.target === "None" ? this.getBaseRotation(object) : null);
  };
}
