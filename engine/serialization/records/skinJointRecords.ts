import { Matrix4 } from "../../core/math";
import { BoneObject } from "../../scene/meshes/boneObject";
import type { MeshObject } from "../../scene/meshes/meshObject";
import { SkinJoint } from "../../scene/meshes/skinJoint";
import { type Dependencies, getDependency } from "../nodeRecord";
import { deserializeMatrix4, serializeMatrix4 } from "./valueEncodings";

export interface SkinJointRecord {
  readonly name: string;
  /** The index of the bone in `referenceDependencies`. */
  readonly joint: number;
  /** The inverse bind matrix. */
  readonly matrix: readonly number[];
}

/** Appends one bone per joint to the references. A skin that lacks a bone isn't stored. */
export function serializeJoints(
  { skinJoints }: Pick<MeshObject, "skinJoints">,
  referenceDependencies: string[],
): SkinJointRecord[] {
  const boneIds = skinJoints.flatMap(({ joint }) => joint?.getDatabaseId() ?? []);
  if (boneIds.length < skinJoints.length) return [];
  return skinJoints.map(({ name, inverseBindMatrix }, i) => ({
    name,
    joint: referenceDependencies.push(boneIds[i]) - 1,
    matrix: serializeMatrix4(inverseBindMatrix),
  }));
}

/** Replaces the joints of the object; by none, when a bone is missing. */
export function loadReferencesJoints(
  object: Pick<MeshObject, "skinJoints">,
  skinJoints: readonly SkinJointRecord[] | undefined,
  referenceDependencies: Dependencies | undefined,
): void {
  if (!skinJoints || !referenceDependencies) return;
  object.skinJoints = [];
  const joints = new Map<BoneObject, SkinJoint>();
  for (const { name, joint, matrix } of skinJoints) {
    const bone = getDependency(referenceDependencies, joint, BoneObject);
    if (bone === null) return;
    if (joints.has(bone)) console.warn("duplicate joint in reference array, skipping");
    else joints.set(bone, new SkinJoint(name, bone, deserializeMatrix4(new Matrix4(), matrix)));
  }
  object.skinJoints = [...joints.values()];
}
