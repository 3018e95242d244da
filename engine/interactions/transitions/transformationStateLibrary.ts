import type { Matrix4 } from "../../core/math";
import type { InterpolationType } from "../../core/math/interpolation";
import { Signal } from "../../core/signal";
import type { Recorder } from "../../core/undoRedo";
import type { ExpressionVector3 } from "../../expressions/expressionVector3";
import type { Plugin } from "../../scene/plugin/plugin";
import type { InteractionCondition } from "../model/interactionCondition";
import { getAncestry, getObjects, isObjectOrSelection } from "../objectLists";
import { OrderedLibrary } from "../orderedLibrary";
import { PartialTransformation } from "./partialTransformation";
import type { TransformationState, TransformationTarget } from "./transformationState";
import {
  getCurrentPose,
  getDestinationMatrix,
  getLocalPath,
  getPathToState,
  type TransformationPath,
  type TransformationTransition,
  writePose,
} from "./transformationTransition";
import { isRunning, listenTo, TransitionList } from "./transitionList";

/** An object's transform as the scene was authored. */
export interface BaseTransformation {
  readonly position: ExpressionVector3;
  readonly rotation: ExpressionVector3;
  readonly scale: ExpressionVector3;
}

/** The last request for an object; the same request again is ignored. */
interface ActiveState {
  readonly state: TransformationState;
  /** With "Trigger" resolved. */
  readonly target: TransformationTarget;
  /** Kept per object: the members of a selection are asked one after the other. */
  readonly offsetMatrix: Matrix4;
}

/** The transformation states of a scene, the state that each object is in, and the transitions that lead there. */
export class TransformationStateLibrary extends OrderedLibrary<TransformationState> {
  private readonly activeStates = new Map<Plugin, ActiveState>();
  private readonly transitions = new TransitionList<TransformationTransition>();

  readonly sigTransformationStateAdded = new Signal<TransformationState>();
  readonly sigTransformationStateRemoved = new Signal<TransformationState>();
  /** Emitted when a transition starts and whenever an object is moved. */
  readonly sigTransformationPlaying = this.transitions.sigPlaying;
  /** Emitted when the last transition has ended. */
  readonly sigTransformationEnded = this.transitions.sigEnded;
  protected readonly sigAdded = this.sigTransformationStateAdded;
  protected readonly sigRemoved = this.sigTransformationStateRemoved;

  constructor(private readonly getBaseTransformationRef: (object: Plugin) => BaseTransformation) {
    super();
  }

  // Contents

  move(undoredo: Recorder, state: TransformationState, before: TransformationState | null = null): boolean {
    this.remove(state, undoredo);
    this.add(state, undoredo, true, before);
    return true;
  }

  replacePluginForAll(object: Plugin, replacement: Plugin | null, undoredo?: Recorder): void {
    for (const state of this.entries) {
      if (state.getTarget() === object) state.replaceTarget(replacement ?? "Object", undoredo);
    }
  }

  removePluginFromAll(object: Plugin, undoredo?: Recorder): void {
    this.replacePluginForAll(object, null, undoredo);
  }

  override clear(): void {
    this.stopAllTransformations();
    super.clear();
  }

  // Transitions

  /**
   * Moves an object to a state, or with null back to its base pose, over `duration` seconds. A state whose target is
   * "Trigger" is relative to `triggerObject`, and moves nothing without one.
   */
  transform(
    object: Plugin,
    state: TransformationState | null,
    duration: number,
    interpolationType: InterpolationType,
    triggerObject?: Plugin | null,
  ): void {
    const active = this.activeStates.get(object);
    let path: TransformationPath | null;
    if (state === null) {
      if (!this.activeStates.delete(object)) return;
      path = getLocalPath(object, this.getBaseTransformation(object));
    } else {
      const target = state.getTarget() === "Trigger" ? (triggerObject ?? "Trigger") : state.getTarget();
      if (
        active?.state === state &&
        active.target === target &&
        active.offsetMatrix.equals(state.getOffsetMatrix())
      )
        return;
      path =
        target === "Trigger"
          ? null
          : getPathToState(object, state, target, () => this.getBaseTransformation(object));
      this.activeStates.set(object, { state, target, offsetMatrix: state.getCachedOffsetMatrix() });
    }
    this.transitions.drop(object);
    if (path !== null)
      this.start({
        ...path,
        object,
        state,
        time: 0,
        duration,
        interpolationType,
        dirtyDestinationTransformation: false,
      });
  }

  /** Advances the transitions by a frame of `deltaTime` milliseconds. */
  applyTransformations(deltaTime: number): void {
    this.transitions.advance(deltaTime, updateDestination, this.applyTransition);
  }

  /** Leaves the objects where they are. */
  stopAllTransformations(): void {
    this.activeStates.clear();
    this.transitions.clear();
  }

  /** Null stands for no state. */
  isObjectInState(object: Plugin, state: TransformationState | null | undefined): boolean {
    return (this.activeStates.get(object)?.state ?? null) === (state ?? null);
  }

  isObjectInStateAndFinishedTransition(object: Plugin, state: TransformationState | null): boolean {
    return this.isObjectInState(object, state) && !this.transitions.has(object);
  }

  /** An object that follows a target is playing for as long as it follows. */
  isObjectInStateAndPlayingTransition(object: Plugin, state: TransformationState | null): boolean {
    return this.isObjectInState(object, state) && this.transitions.has(object);
  }

  meetsTransformationStateCondition(condition: InteractionCondition, data: unknown): boolean {
    if (!isObjectOrSelection(data)) return false;
    const objects = getObjects(data);
    const state = (condition.additionalData.transformation?.data ?? null) as TransformationState | null;
    switch (condition.type) {
      case "TRANSFORMATION_STATE_ACTIVE":
        return objects.every((object) => this.isObjectInState(object, state));
      case "TRANSFORMATION_STATE_INACTIVE":
        return objects.every((object) => !this.isObjectInState(object, state));
      case "TRANSFORMATION_STATE_FINISHED":
        return objects.every((object) => this.isObjectInStateAndFinishedTransition(object, state));
      case "TRANSFORMATION_STATE_PLAYING":
        return objects.every((object) => this.isObjectInStateAndPlayingTransition(object, state));
      default:
        return false;
    }
  }

  private getBaseTransformation(object: Plugin): PartialTransformation {
    const { position, rotation, scale } = this.getBaseTransformationRef(object);
    return new PartialTransformation().with(position.toVector3(), rotation.toQuaternion(), scale.toVector3());
  }

  private start(transition: TransformationTransition): void {
    const { object, target, targetingSelfOrChild, duration } = transition;
    const followsOther = target !== null && target !== object && !targetingSelfOrChild;
    if (followsOther) {
      transition.disconnect = listenTo(getAncestry(target), () => {
        transition.dirtyDestinationTransformation = true;
      });
    }
    const takesTime = duration > 0;
    if (takesTime || followsOther) this.transitions.insert(transition);
    if (!takesTime) this.applyTransition(transition);
  }

  private readonly applyTransition = (transition: TransformationTransition): void => {
    const { object, state, commonParent } = transition;
    this.sigTransformationPlaying.emit();
    writePose(object, getCurrentPose(transition), commonParent);
    if (state === null && !isRunning(transition)) this.restoreFormulas(object);
  };

  /** Back in its base pose, an object follows the variables of the scene again. */
  private restoreFormulas(object: Plugin): void {
    const { position, rotation, scale } = this.getBaseTransformationRef(object);
    const hasFormula = ({ containers }: ExpressionVector3) => containers.some(({ isFormula }) => isFormula);
    if (hasFormula(position)) object.setPosition(position);
    if (hasFormula(rotation)) object.setEuler(rotation);
    if (hasFormula(scale)) object.setScale(scale);
  }
}

function updateDestination({
  target,
  commonParent,
  state,
  destinationTransformation,
}: TransformationTransition): void {
  if (target && state)
    destinationTransformation.fromMatrix(getDestinationMatrix(target, commonParent, state));
}
