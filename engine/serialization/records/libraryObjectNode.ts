/*
 * Writes what 3D objects of all kinds have in common into a node, and loads such a node into an
 * object. The writer leaves `settings` and `primitives` empty for the kind to fill. The loader
 * decodes the transform before applying it, then sets the name, switches, comments and unwrapped
 * UVs, with fallbacks for keys that older nodes lack. It skips `uvMapping`, so a caller has to
 * load that separately.
 */
import { Quaternion } from "../../core/math";
import { toDeg } from "../../core/math/mathHelpers";
import { ExpressionVector3 } from "../../expressions/expressionVector3";
import type { Plugin } from "../../scene/plugin/plugin";
import { EULER, SCALE } from "../../scene/plugin/transformVectors";
import type { NodeRecord } from "../nodeRecord";
import { type CommentNode, deserializeComments, loCommentsToApiComments } from "./commentRecords";
import { readSwitch } from "./fieldTable";
import { getRequired } from "./getRequired";
import {
  deserializeUnwrappedUV0Data,
  serializeUnwrappedUV0Data,
  serializeUV0Mapping,
  type UnwrappedUV0Node,
  type UVMappingNode,
} from "./uvMappingRecords";
import {
  deserializeExpressionVector,
  deserializeQuaternion,
  deserializeRotationType,
  isNumbers,
  type StoredExpressions,
  type StoredQuaternion,
  serializeExpressionVector,
  serializeQuaternion,
  serializeRotationType,
} from "./valueEncodings";

/** The node of a 3D object. What is optional is missing in some older nodes. */
export interface LibraryObjectNode extends NodeRecord {
  type: string;
  name: string;
  visible?: boolean;
  locked?: boolean;
  turnedOn?: boolean;
  translation: StoredExpressions;
  rotation: StoredQuaternion;
  /** Inputs in degrees; the numbers of older nodes are radians. */
  rotationEuler?: StoredExpressions;
  rotationType?: string;
  scale: StoredExpressions;
  expanded?: boolean;
  comments?: CommentNode[];
  uvMapping?: UVMappingNode | null;
  /**
   * Its entries refer to their objects by index into `referenceDependencies`, so the two must be
   * stored and loaded together.
   */
  unwrappedUV0Data?: UnwrappedUV0Node;
  /**
   * Positions in `nodeDependencies`, not database ids.
   */
  childrenDependencyIndices: number[];
  /** What the kind stores, in its own form. */
  settings: unknown;
  primitives: unknown[];
}

/** The node without what is particular to the kind. A save of some of the children names those. */
export function serializeLibraryObject(
  object: Plugin,
  nodeDependencies: readonly string[] = object.getChildren().map((child) => child.getDatabaseId()),
): LibraryObjectNode {
  // Handed to serializeUnwrappedUV0Data, which adds the ids that its entries point to. The node
  // must hold this same array, or those indices would lead nowhere.
  const referenceDependencies: string[] = [];
  // While the transform is hidden, the one kept aside is stored, so that a save at that moment
  // doesn't change where the object stands once it is shown.
  const { position, quaternion, euler, scale } = object.getHiddenTransformation() ?? {
    position: object.getPositionExpression(),
    quaternion: object.getQuaternion(),
    euler: object.getEulerExpression(),
    scale: object.getScaleExpression(),
  };
  // The order of the keys is the order in the JSON text, so moving one changes the stored form.
  return {
    type: object.getType(),
    name: object.getName(),
    visible: object.isVisible(),
    locked: object.isLocked(),
    turnedOn: object.isTurnedOn(),
    translation: serializeExpressionVector(position),
    rotation: serializeQuaternion(quaternion),
    rotationEuler: serializeExpressionVector(euler),
    rotationType: serializeRotationType(object.getOrientationType()),
    scale: serializeExpressionVector(scale),
    expanded: object.isExpanded(),
    comments: loCommentsToApiComments(object.getAllComments()),
    uvMapping: serializeUV0Mapping(object.getUV0Projection()),
    unwrappedUV0Data: serializeUnwrappedUV0Data(object.getUnwrappedUVs(), referenceDependencies),
    childrenDependencyIndices: nodeDependencies.map((_, index) => index),
    settings: {},
    primitives: [],
    nodeDependencies: [...nodeDependencies],
    binaryDependencies: [],
    referenceDependencies,
    instanceId: object.getInstanceId() ?? "",
  };
}

/** Gives a new object what all kinds have, except its projection, which not all of them can have. */
export function deserializeLibraryObject(object: Plugin, node: LibraryObjectNode): void {
  const rotationType = node.rotationType && deserializeRotationType(node.rotationType);
  if (rotationType) object.setOrientationType(rotationType);

  // All parts are decoded before the first is applied: a missing translation, scale or rotation
  // throws here and leaves the object's position, orientation and scale untouched.
  const position = deserializeExpressionVector(new ExpressionVector3(), getRequired(node, "translation"));
  const scale = deserializeExpressionVector(new ExpressionVector3(SCALE.options), getRequired(node, "scale"));
  const quaternion = deserializeQuaternion(new Quaternion(), getRequired(node, "rotation"));
  // Null stands for a node without angles, whose orientation then rests on the quaternion alone.
  const euler = node.rotationEuler ? deserializeAngles(node.rotationEuler) : null;
  object.setPosition(position);
  object.setOrientation(quaternion, euler);
  object.setScale(scale);

  object.setName(node.name ?? "");
  // Undoes the writer, which stores an empty string for an object without an instance id.
  object.setInstanceId(node.instanceId || null);
  object.setLocked(readSwitch(node.locked, object.isLocked()));
  object.setTurnedOn(readSwitch(node.turnedOn, object.isTurnedOn()));
  // Scenes open with a short list of objects.
  if (node.expanded !== undefined) object.setExpanded(false);
  // Falls back to true whatever the object's own state is, unlike the two switches above, which
  // keep the object's value.
  object.setVisible(readSwitch(node.visible, true));
  if (node.comments) deserializeComments(node.comments, object);
  if (node.unwrappedUV0Data) {
    object.setUnwrappedUVs(deserializeUnwrappedUV0Data(node.unwrappedUV0Data, node.referenceDependencies));
  }
}

function deserializeAngles(stored: StoredExpressions): ExpressionVector3 {
  // Arrays that isNumbers accepts go on unchanged, in radians. In a mixed one the strings are
  // degrees, so each number is brought to the same unit: [π/2, "0", "0"] becomes [90, "0", "0"].
  const inputs = isNumbers(stored)
    ? stored
    : stored.map((angle) => (typeof angle === "number" ? toDeg(angle) : angle));
  return deserializeExpressionVector(new ExpressionVector3(EULER.options), inputs);
}
