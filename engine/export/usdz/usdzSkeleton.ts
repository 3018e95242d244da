/*
 * Merges the bones of an export into one USD skeleton, and writes that skeleton, its animation and
 * the binding of each skinned mesh. The list from `prepareBones` is the basis of everything else:
 * meshes are matched against it, and its path names are the joint tokens by which a mesh's layer
 * and the main layer agree. The skeleton prim has no transform, so whatever lies above a first
 * bone is folded into its rest and bind transforms and into its animation keys.
 */
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { getInterpolatedValue, InterpolationType } from "../../core/math/interpolation";
import { ExportBoneData, ExportMeshData, ExportObjectData } from "../../scene/plugin/exportObjectData";
import { type ExportGeometryData, normalizeWeights } from "../model/geometryData";
import { matrixToString, tokensToString } from "./usdText";
import type { USDWriter } from "./usdWriter";
import { type FrameAnimation, type FrameKey, valueToString } from "./usdzAnimation";

export const SKEL_BINDING = 'prepend apiSchemas = ["SkelBindingAPI"]';

/**
 * USD takes joint transforms from a SkelAnimation only if it has all three attributes, so each is
 * written, even without keys.
 */
const ANIMATION_ATTRIBUTES = [
  ["translation", "float3[] translations"],
  ["rotation", "quatf[] rotations"],
  ["scale", "half3[] scales"],
] as const;

export interface ExportedBone {
  readonly bone: ExportBoneData;
  /** Such as "B3/B7", of the indices of the records. */
  readonly pathName: string;
  /**
   * True for a bone with no bone above it. There can be several, since all trees share the
   * skeleton.
   */
  readonly isSkeletonRoot: boolean;
  /**
   * Relative to the parent bone; for a first bone, relative to the origin.
   */
  readonly restTransform: Matrix4;
  /**
   * From the joint's space to the skeleton's at the time of binding. Without an inverse bind
   * matrix, the bone's current world matrix is used.
   */
  readonly bindTransform: Matrix4;
  /** The transform of the first bone's ancestors. The skeleton itself is at the origin. */
  readonly skeletonWorldTransform: Matrix4;
}

/** The inverse bind matrix of each joint. A skeleton has only one, so the first counts. */
function getJointBindMatrices(records: readonly ExportObjectData[]): Map<string, Matrix4> {
  const matrices = new Map<string, Matrix4>();
  for (const { jointIDs, jointInverseBindMatrices } of ExportMeshData.getMeshData(records)) {
    for (const [i, id] of jointIDs?.entries() ?? []) {
      const [known, matrix] = [matrices.get(id), jointInverseBindMatrices?.[i]];
      if (!matrix) continue;
      // The first mesh to name a joint decides. `bindSkinToGeometry` makes up for a mesh whose own
      // matrix differs.
      if (!known) matrices.set(id, matrix);
      else if (!known.equals(matrix)) console.warn(`Joint ${id} has different bind matrices.`);
    }
  }
  return matrices;
}

/** The bones of all trees as the joints of one skeleton, parents first. */
export function prepareBones(records: readonly ExportObjectData[]): ExportedBone[] {
  const inverseBindMatrices = getJointBindMatrices(records);
  if (inverseBindMatrices.size === 0) {
    console.warn("USDZExporter: Bones are not bound to any geometry.");
    return [];
  }
  const bones: ExportedBone[] = [];
  const visit = (index: number, parentMatrix: Matrix4, parentBone?: ExportedBone) => {
    const record = records[index];
    // The parent's world matrix times the record's own, which gives the record's world matrix.
    const matrix = record.getMatrix().premultiply(parentMatrix);
    // Records that aren't bones pass on the nearest bone above, so bone 7 below a plain node below
    // bone 3 is still "B3/B7".
    let bone = parentBone;
    if (record instanceof ExportBoneData) {
      // Set at the first bone of a branch and handed down unchanged to the bones below it.
      const skeletonWorldTransform = parentBone?.skeletonWorldTransform ?? parentMatrix;
      const inverseBind = inverseBindMatrices.get(record.boundLoId);
      if (!inverseBind) console.warn(`For bone ${record.name} skeleton bind transformation is not defined`);
      // The bind transform is the inverted inverse bind matrix, moved by what lies above the
      // skeleton. An inverse bind that shifts by (0, -2, 0), below ancestors that shift by (1, 0,
      // 0), gives a shift of (1, 2, 0).
      bone = {
        bone: record,
        pathName: parentBone ? `${parentBone.pathName}/B${index}` : `B${index}`,
        isSkeletonRoot: !parentBone,
        restTransform: parentBone ? record.getMatrix() : matrix,
        bindTransform: inverseBind?.clone().invert().premultiply(skeletonWorldTransform) ?? matrix,
        skeletonWorldTransform,
      };
      // Added before its children are visited, as USD requires parents to precede their children
      // in the joint list.
      bones.push(bone);
    }
    for (const child of records[index].children) visit(child, matrix, bone);
  };
  for (const root of ExportObjectData.getRootObjectData(records)) visit(records.indexOf(root), new Matrix4());
  return bones;
}

/** The bone of each joint of a mesh; null unless it has joints and all of them are there. */
export function findJoints(
  { jointIDs }: ExportMeshData,
  bones: readonly ExportedBone[],
): ExportedBone[] | null {
  // Ids without a bone drop out, which the comparison of lengths then reveals: three ids with two
  // bones found give null. The order of the ids is kept, because the joint indices of the points
  // refer to it.
  const joints = jointIDs?.flatMap((id) => bones.find(({ bone }) => bone.boundLoId === id) ?? []) ?? [];
  return joints.length > 0 && joints.length === jointIDs?.length ? joints : null;
}

/** Takes the inverse bind matrix of the mesh's first joint, and the matrix that is baked into its points. */
export function bindSkinToGeometry(
  writer: USDWriter,
  data: ExportGeometryData,
  joints: readonly ExportedBone[],
  { inverseBindMatrix, bakedMatrix }: { inverseBindMatrix?: Matrix4; bakedMatrix?: Matrix4 },
): void {
  // Each point has four joint indices and four weights, so 100 points give 400 of each.
  const metadata = ['interpolation = "vertex"', "elementSize = 4"];
  // Takes the points into the space of the skeleton's bind transforms, which may be those of another mesh.
  const bindTransform = joints[0].bindTransform.clone();
  // The rightmost factor acts first: undo the baked matrix, go to the first joint's space with the
  // mesh's own inverse bind matrix, then to the skeleton's space. If the joint's bind transform
  // came from this same mesh and nothing was baked, just the transform above the skeleton remains.
  if (inverseBindMatrix) bindTransform.multiply(inverseBindMatrix);
  if (bakedMatrix) bindTransform.multiply(bakedMatrix.clone().invert());
  // Works on the data in place, so it must precede the writing of the weights.
  normalizeWeights(data);
  // The joint indices count within this list, not within the skeleton's full list.
  writer.appendLines(["", `uniform token[] skel:joints = ${listPaths(joints)}`]);
  writer.appendArray("int[] primvars:skel:jointIndices", data.jointData, 1, metadata);
  writer.appendArray("float[] primvars:skel:jointWeights", data.jointWeightData, 1, metadata);
  writer.appendLine(`matrix4d primvars:skel:geomBindTransform = ${matrixToString(bindTransform)}`);
}

export function buildSkeleton(
  writer: USDWriter,
  bones: readonly ExportedBone[],
  animations: ReadonlyMap<ExportObjectData, FrameAnimation>,
): void {
  writer.beginBlock('def Skeleton "Skel"', [SKEL_BINDING]);
  // The arrays are parallel: entry i of each belongs to joint i.
  writer.appendLines([
    `uniform token[] joints = ${listPaths(bones)}`,
    `uniform matrix4d[] bindTransforms = [${bones.map((bone) => matrixToString(bone.bindTransform)).join()}]`,
    `uniform matrix4d[] restTransforms = [${bones.map((bone) => matrixToString(bone.restTransform)).join()}]`,
    "",
  ]);
  // Bones without keys are left out of the animation; USD keeps them at their rest transform.
  const animated = bones.filter(({ bone }) => animations.has(bone));
  const tracks = animated.map((bone) => getTracks(bone, animations.get(bone.bone) ?? {}));
  if (animated.length > 0) {
    writer.beginBlock('def SkelAnimation "Anim"');
    writer.appendLine(`uniform token[] joints = ${listPaths(animated)}`);
    for (const [kind, attribute] of ANIMATION_ATTRIBUTES)
      writeTracks(
        writer,
        attribute,
        tracks.map((ofBone) => ofBone[kind]),
      );
    writer.closeBlock();
  }
  writer.closeBlock();
}

const listPaths = (bones: readonly ExportedBone[]) => tokensToString(bones.map(({ pathName }) => pathName));

interface Track<Value = Vector3 | Quaternion> {
  readonly rest: Value;
  readonly keys: readonly FrameKey<Value>[];
}

/** The keys of a first bone are carried into the space of the skeleton. */
function getTracks(bone: ExportedBone, { position = [], rotation = [], scale = [] }: FrameAnimation) {
  const space = bone.isSkeletonRoot ? bone.skeletonWorldTransform : new Matrix4();
  // Rotation and scale keys can't take a whole matrix, so they are combined with the matching part
  // of it.
  const [rest, above] = [bone.restTransform, space].map((matrix) => {
    const parts = { position: new Vector3(), rotation: new Quaternion(), scale: new Vector3() };
    matrix.decompose(parts.position, parts.rotation, parts.scale);
    return parts;
  });
  const toTrack = <Value>(
    rest: Value,
    keys: FrameKey<Value>[],
    convert: (data: Value) => Value,
  ): Track<Value> => ({
    rest,
    keys: keys.map(({ frameIdx, data }) => ({ frameIdx, data: convert(data) })),
  });
  // For a first bone below a node with scale 0.01 at y = 1, a position key (0, 50, 0) becomes (0,
  // 1.5, 0) and a scale key of 1 becomes 0.01. For other bones the space is the identity. The
  // clones keep the caller's keys as they are.
  return {
    translation: toTrack(rest.position, position, (data) => data.clone().applyMatrix4(space)),
    rotation: toTrack(rest.rotation, rotation, (data) => data.clone().premultiply(above.rotation)),
    scale: toTrack(rest.scale, scale, (data) => data.clone().multiply(above.scale)),
  };
}

/** A sample has a value for every bone, so each is sampled at the frames of all. */
function writeTracks(writer: USDWriter, attribute: string, tracks: readonly Track[]): void {
  // Keys at 0 and 10 on one bone and at 5 on another give the frames 0, 5 and 10. The comparison
  // is needed because the default sort orders numbers as text.
  const frames = [...new Set(tracks.flatMap(({ keys }) => keys.map(({ frameIdx }) => frameIdx)))].sort(
    (a, b) => a - b,
  );
  // One column per bone, turned below into one array per frame.
  const columns = tracks.map((track) => sampleTrack(track, frames).map(valueToString));
  const samples = frames.map(
    (frame, i) => [frame, `[${columns.map((column) => column[i]).join()}]`] as const,
  );
  if (samples.length > 0) writer.appendTimeSamples(attribute, samples);
  else writer.appendLine(`${attribute} = [${tracks.map(({ rest }) => valueToString(rest)).join()}]`);
}

function sampleTrack({ rest, keys }: Track, frames: readonly number[]): Track["rest"][] {
  // Kept from frame to frame, which works because frames and keys both ascend.
  let next = 0;
  return frames.map((frame) => {
    while (next < keys.length && keys[next].frameIdx <= frame) next++;
    // Without keys, or before the first one, the rest value applies; from the last key on, that
    // key is held.
    if (next === 0 || next === keys.length) return keys[next - 1]?.data ?? rest;
    const [earlier, later] = [keys[next - 1], keys[next]];
    // Above zero, because the loop has passed all keys up to this frame, including duplicates.
    // With keys at 10 and 20, frame 15 gives a time of 0.5.
    const deltaTime = later.frameIdx - earlier.frameIdx;
    return getInterpolatedValue({
      interpolationType: InterpolationType.LINEAR,
      deltaTime,
      time: (frame - earlier.frameIdx) / deltaTime,
      prevPoint: earlier.data,
      nextPoint: later.data,
    });
  });
}
