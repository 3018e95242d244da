import { Matrix4 } from "../../core/math";
import type { Plugin } from "../../scene/plugin/plugin";
import { readLocalMatrix } from "../../scene/plugin/pluginMatrices";
import { getAncestry } from "../objectLists";
import { PartialTransformation } from "./partialTransformation";
import type { TransformationState, TransformationTarget } from "./transformationState";
import { blend, isRunning, type Transition } from "./transitionList";

/** Where a transition leads from and to. */
export interface TransformationPath {
  readonly target: Plugin | null;
  readonly targetingSelfOrChild: boolean;
  /** The space of source and destination; null is the world. */
  readonly commonParent: Plugin | null;
  readonly sourceTransformation: PartialTransformation;
  /** Its switches say which parts are written. */
  readonly destinationTransformation: PartialTransformation;
}

export interface TransformationTransition extends Transition, TransformationPath {
  readonly target: Plugin | null;
  /** Null on the way back to the base pose. */
  readonly state: TransformationState | null;
}

/** The path to a pose in the space of the object's parent. */
export function getLocalPath(object: Plugin, destination: PartialTransformation): TransformationPath {
  return {
    target: object,
    targetingSelfOrChild: true,
    commonParent: object.parent,
    sourceTransformation: destination.with(object.getPosition(), object.getQuaternion(), object.getScale()),
    destinationTransformation: destination,
  };
}

export function getPathToState(
  object: Plugin,
  state: TransformationState,
  stateTarget: Exclude<TransformationTarget, "Trigger">,
  getBasePose: () => PartialTransformation,
): TransformationPath {
  const mask = new PartialTransformation(
    state.getAffectPosition(),
    state.getAffectRotation(),
    state.getAffectScale(),
  );
  const poseOf = (matrix: Matrix4) => mask.with().fromMatrix(matrix);

  if (stateTarget === "World" || stateTarget === "Pointer") {
    const { position, orientation, scale } = state.eval();
    const path = {
      ...getLocalPath(object, mask.with(position, orientation, scale)),
      targetingSelfOrChild: false,
    };
    if (stateTarget === "Pointer") return path;
    return {
      ...path,
      target: null,
      commonParent: null,
      sourceTransformation: poseOf(transformationInAncestorSpace(object, null)),
    };
  }

  const target = stateTarget === "Object" ? object : stateTarget;
  const ancestor = findCommonParent(object, target);
  const targetingSelfOrChild = ancestor === object;
  const destination = getDestinationMatrix(target, ancestor, state);
  if (targetingSelfOrChild) destination.premultiply(getBasePose().toMatrix());
  const commonParent = targetingSelfOrChild ? object.parent : ancestor;
  return {
    target,
    targetingSelfOrChild,
    commonParent,
    sourceTransformation: poseOf(transformationInAncestorSpace(object, commonParent)),
    destinationTransformation: poseOf(destination),
  };
}

/** The state's pose relative to its target, in the space of an ancestor of the target. */
export function getDestinationMatrix(
  target: Plugin,
  ancestor: Plugin | null,
  state: TransformationState,
): Matrix4 {
  return transformationInAncestorSpace(target, ancestor).multiply(state.getOffsetMatrix());
}

/** The pose at the transition's time, in the space of the path. */
export function getCurrentPose(transition: TransformationTransition): PartialTransformation {
  const { sourceTransformation: from, destinationTransformation: to } = transition;
  if (!isRunning(transition)) return to;
  return to.with(
    blend(transition, from.position, to.position),
    blend(transition, from.rotation, to.rotation),
    blend(transition, from.scale, to.scale),
  );
}

/** Writes the switched-on parts of a pose that is given in the space of `commonParent`. */
export function writePose(object: Plugin, pose: PartialTransformation, commonParent: Plugin | null): void {
  if (object.parent !== commonParent) {
    const toParentSpace = transformationInAncestorSpace(object.parent, commonParent).invert();
    pose = pose.with().fromMatrix(toParentSpace.multiply(pose.toMatrix()));
  }
  const { applyPosition, applyRotation, applyScale, position, rotation, scale } = pose;
  if (applyPosition && applyRotation && applyScale) {
    object.setPositionOrientationScale(position, rotation, scale);
    return;
  }
  if (applyPosition) object.setPosition(position);
  if (applyRotation) object.setOrientation(rotation);
  if (applyScale) object.setScale(scale);
}

/** The identity for the ancestor itself, and the world matrix without one. */
function transformationInAncestorSpace(object: Plugin | null, ancestor: Plugin | null): Matrix4 {
  const matrix = new Matrix4();
  for (let node = object; node !== null && node !== ancestor; node = node.parent)
    matrix.premultiply(readLocalMatrix(node));
  return matrix;
}

/** The lowest object that is, or lies above, both. */
function findCommonParent(a: Plugin, b: Plugin): Plugin | null {
  const ancestry = getAncestry(a);
  return b.findParentAndThis((node) => ancestry.includes(node));
}
