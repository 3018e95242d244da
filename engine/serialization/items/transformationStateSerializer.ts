/*
 * Converts a transformation state to a node and back, with its three vectors stored as expression
 * inputs. The target is either one of four names or a scene object, which is listed in
 * nodeDependencies and referred to by index. Reading begins with a new state and then sets its
 * vectors, switches and target, with fallbacks for what older nodes lack.
 */
import { sanitizeNumericExpressionInput } from "../../core/values/numericInput";
import type { ExpressionVector3 } from "../../expressions/expressionVector3";
import {
  TransformationState,
  type TransformationTarget,
} from "../../interactions/transitions/transformationState";
import { Plugin } from "../../scene/plugin/plugin";
import { addDependency, getDependency, type NodeRecord } from "../nodeRecord";
import { readSwitch } from "../records/fieldTable";
import {
  deserializeExpressionVector,
  type StoredExpressions,
  serializeExpressionVector,
} from "../records/valueEncodings";
import type { NodeSource } from "../serializer";

export interface TransformationStateNode extends NodeRecord {
  readonly name: string;
  readonly translation: StoredExpressions;
  /** In degrees, also where older nodes have numbers. */
  readonly rotation: StoredExpressions;
  readonly scale: StoredExpressions;
  readonly affectTranslation?: boolean;
  readonly affectRotation?: boolean;
  readonly affectScale?: boolean;
  readonly target?: { readonly type: string; readonly nodeDependencyIdx?: number };
}

/**
 * The targets that are plain strings, which the writer tells from a Plugin by typeof.
 */
type NamedTarget = Exclude<TransformationTarget, Plugin>;

/** A scene object is stored as "model". Anything else, such as the older "self", reads as "Object". */
const TARGET_TYPES: Readonly<Record<NamedTarget, string>> = {
  World: "world",
  Object: "object",
  Trigger: "trigger",
  Pointer: "pointer",
};
const MODEL = "model";

export class TransformationStateSerializer {
  serializer(state: TransformationState): TransformationStateNode {
    const target = state.getTarget();
    // The node holds this same array, and addDependency fills it while the target is written. A
    // named target leaves it empty and has the index -1.
    const nodeDependencies: string[] = [];
    return {
      name: state.getName(),
      translation: serializeExpressionVector(state.getPosition()),
      rotation: serializeExpressionVector(state.getOrientation()),
      scale: serializeExpressionVector(state.getScale()),
      affectTranslation: state.getAffectPosition(),
      affectRotation: state.getAffectRotation(),
      affectScale: state.getAffectScale(),
      target:
        typeof target === "string"
          ? { type: TARGET_TYPES[target], nodeDependencyIdx: -1 }
          : { type: MODEL, nodeDependencyIdx: addDependency(nodeDependencies, target.getDatabaseId()) },
      nodeDependencies,
      referenceDependencies: [],
      binaryDependencies: [],
      instanceId: state.getInstanceId(),
    };
  }

  deserialize({
    id,
    node,
    nodeDependencies = [],
    instanceId,
  }: NodeSource<TransformationStateNode>): TransformationState {
    const state = new TransformationState(node.name, id, instanceId);
    state.setPosition(readInputs(state.getPosition(), node.translation));
    state.setOrientation(readInputs(state.getOrientation(), node.rotation));
    state.setScale(readInputs(state.getScale(), node.scale));
    // A node without one of these switches counts as affecting that part.
    state.setAffectPosition(readSwitch(node.affectTranslation, true));
    state.setAffectRotation(readSwitch(node.affectRotation, true));
    state.setAffectScale(readSwitch(node.affectScale, true));

    // Without a stored target the type is undefined, which matches no name and ends as "Object".
    const { type, nodeDependencyIdx } = node.target ?? {};
    // "world" is searched among the values and gives the key "World", whereas "model" needs the
    // index to lead to a Plugin.
    const target =
      type === MODEL
        ? getDependency(nodeDependencies, nodeDependencyIdx, Plugin)
        : (Object.keys(TARGET_TYPES) as NamedTarget[]).find((name) => TARGET_TYPES[name] === type);
    // Catches both the null of a failed lookup and the undefined of a failed search.
    state.setTarget(target ?? "Object");
    return state;
  }
}

/**
 * Sanitizes each stored entry before it becomes an input of the given vector. Entries of older
 * nodes can be numbers, as in [0, 180, 0].
 */
function readInputs(vector: ExpressionVector3, stored: StoredExpressions): ExpressionVector3 {
  return deserializeExpressionVector(vector, stored.map(sanitizeNumericExpressionInput));
}
