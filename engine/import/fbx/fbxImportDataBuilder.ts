/*
 * Flattens the parsed tree into a list of import nodes that refer to one another by index, with
 * skins and animations beside it. Children are added before their parents, because a parent needs
 * their indices. Each tree node leaves a record of the import nodes that stand for it, and skins
 * and animation channels are resolved through these records. The nodes must therefore be added
 * first; skins may then append bones, and tracks are compared with the rest transforms of the
 * finished nodes.
 */
import { Matrix4, Vector3 } from "../../core/math";
import { equalsFloatVec3, getTRSDecomposition } from "../../core/math/mathHelpers";
import { equalsFloat } from "../../core/math/scalars";
import { ImportAnimation, type ImportKeyframes } from "../model/importAnimation";
import {
  ImportBoneNode,
  ImportData,
  ImportGroupNode,
  ImportMeshNode,
  type ImportNode,
  type ImportSkin,
} from "../model/importData";
import type { FbxClip, FbxTracks } from "./fbxAnimationParser";
import { joinCurves } from "./fbxCurves";
import { FbxBoneNode, FbxMeshNode, type FbxNode } from "./fbxNodes";
import { FBX_FACTORS, generateFbxTransform, multiplyFactors } from "./fbxTransform";
import type { FbxScene } from "./fbxTreeParser";

/** The import nodes that stand for one node of the tree. They differ where the node is split at its pivots. */
interface Placement {
  /** Takes position and rotation keys. */
  readonly outer: number;
  /**
   * Takes scale keys. It is the outer node unless a cut separates rotation from scale.
   */
  readonly scaled: number;
  /** Has the whole transform of the node. */
  readonly inner: number;
  /**
   * One for each part, empty for nodes without a mesh. Morph weights are set on all of them.
   */
  readonly meshes: readonly number[];
}

/**
 * These constants are shared by all uses, so they must not be changed in place.
 */
const ZERO = new Vector3();
const IDENTITY = new Matrix4();

/** Flattens the node tree into import data. */
export class FbxImportDataBuilder {
  /**
   * A node's index is its position here, so entries may be appended but never moved or removed.
   */
  private readonly objects: ImportNode[] = [];
  /**
   * The position in this list is the skin number that the mesh nodes carry, and build creates the
   * skins in the same order.
   */
  private readonly skinnedMeshes: FbxMeshNode[] = [];
  private readonly placements = new Map<FbxNode, Placement>();

  constructor(
    private readonly scene: FbxScene,
    private readonly warnings: Set<string>,
  ) {}

  build(): [ImportData, roots: number[]] {
    const roots = this.scene.roots.map((root) => this.addNode(root));
    // Waits until the whole tree is placed, as a bone may lie in a branch that is added after its
    // mesh.
    const skins = this.skinnedMeshes.map((mesh) => this.createSkin(mesh));
    const animations = this.scene.animations.map((clip) => this.mergeFbxTracks(clip));
    return [
      new ImportData(
        this.objects,
        animations.filter(({ channels }) => channels.size > 0),
        skins,
      ),
      roots,
    ];
  }

  private add(node: ImportNode): number {
    return this.objects.push(node) - 1;
  }

  private addNode(node: FbxNode): number {
    // A node that is reached again gives its first index instead of a second copy.
    const placed = this.placements.get(node);
    if (placed) return placed.outer;
    const { warnings } = this;
    const { matrices, scaledLevel } = splitAtPivots(node, this.scene.animations);
    // The innermost matrix goes to the node itself; the others become groups around it, from the
    // inside out.
    const [transformation, ...outerMatrices] = matrices.toReversed();
    const children = [...node.children].map((child) => this.addNode(child));
    const fields = { name: node.name, transformation, children, warnings };

    let meshes: number[] = [];
    let inner: number;
    if (node instanceof FbxMeshNode) {
      const skin = node.skeleton ? this.skinnedMeshes.push(node) - 1 : -1;
      // A mesh with one part and no children can be the node itself. Otherwise a group takes the
      // name and transformation, and the meshes become its children, ahead of the node's own: two
      // parts and one child make a group of three.
      const isSplit = children.length > 0 || node.parts.length > 1;
      meshes = node.parts.map((part) =>
        this.add(new ImportMeshNode({ ...(isSplit ? { warnings } : fields), ...part, skin })),
      );
      inner = isSplit
        ? this.add(new ImportGroupNode({ ...fields, children: meshes.concat(children) }))
        : meshes[0];
    } else {
      inner = this.add(
        node instanceof FbxBoneNode ? new ImportBoneNode(fields) : new ImportGroupNode(fields),
      );
    }

    // Runs from the outside in. With the matrices A and B, inner has B, a new group around it has
    // A, and levels ends as that group followed by inner.
    const levels = [inner];
    for (const matrix of outerMatrices)
      levels.unshift(
        this.add(new ImportGroupNode({ ...fields, transformation: matrix, children: [levels[0]] })),
      );
    this.placements.set(node, { outer: levels[0], scaled: levels[scaledLevel], inner, meshes });
    return levels[0];
  }

  /** What a cluster without a bone holds stays with the mesh, by a bone that never moves in it. */
  private createSkin(mesh: FbxMeshNode): ImportSkin {
    // A missing bone and a bone outside the placed tree both give undefined, and so are treated
    // alike.
    const getIndex = (node: FbxNode | undefined) => this.placements.get(node as FbxNode)?.inner;
    return (mesh.skeleton ?? []).map(({ bone, boneInverse }) => {
      const jointIdx = getIndex(bone);
      if (jointIdx !== undefined) return { jointIdx, inverseBindMatrix: boneInverse };
      const fixed = this.add(new ImportBoneNode({ name: mesh.name }));
      // The bone hangs below the node with the mesh's whole transform and has none of its own, so
      // an identity bind matrix leaves the points in place.
      this.objects[getIndex(mesh) ?? -1]?.children.push(fixed);
      return { jointIdx: fixed, inverseBindMatrix: IDENTITY };
    });
  }

  /** Tracks that stay at the rest pose are left out. */
  private mergeFbxTracks({ name, tracks }: FbxClip): ImportAnimation {
    const animation = new ImportAnimation(name);
    for (const [node, { position, rotation, scale, weights }] of tracks) {
      const placement = this.placements.get(node);
      if (!placement) continue;
      const { outer, scaled, meshes } = placement;
      const rest = getTRSDecomposition(this.objects[outer].transformation);
      // Read from the node that takes the scale keys, which need not be the one that holds the
      // rest position and rotation.
      const restScale = getTRSDecomposition(this.objects[scaled].transformation).scale;
      // Pivots move the node away from its own translation, by the same amount at every key.
      const keys =
        position && addOffset(position, rest.pos.clone().sub(node.transformData?.translation ?? ZERO));
      if (keys && leaves(keys, rest.pos.toArray())) animation.setChannel(outer, "position", keys);
      if (scale && leaves(scale, restScale.toArray())) animation.setChannel(scaled, "scale", scale);
      if (rotation && leaves(rotation, rest.rot.toArray())) animation.setChannel(outer, "rotation", rotation);
      // Every part has the same morph targets in the same order, so one set of keys serves all
      // meshes of the node.
      const joined = node instanceof FbxMeshNode && joinWeights(weights, node.morphNames.length);
      if (joined) for (const mesh of meshes) animation.setChannel(mesh, "weights", joined);
    }
    return animation;
  }
}

/**
 * Objects turn and scale about their origin, so a node that any clip turns or scales about a pivot becomes nested
 * ones. Returns their matrices from the outside in, and which of them holds the scale.
 */
function splitAtPivots(
  node: FbxNode,
  clips: readonly FbxClip[],
): { matrices: Matrix4[]; scaledLevel: number } {
  const data = node.transformData;
  // Asks all clips at once, because they share one node structure: a turn in one clip splits the
  // node for the others too.
  const isAnimated = (path: keyof FbxTracks) => clips.some(({ tracks }) => tracks.get(node)?.[path]);
  const hasPivot = [data?.rotationPivot, data?.scalingPivot].some(
    (pivot) => pivot && !equalsFloatVec3(pivot, ZERO),
  );
  if (!data || !hasPivot) return { matrices: [node.matrix], scaledLevel: 0 };

  const transform = generateFbxTransform(data);
  const [isTurned, isScaled] = [isAnimated("rotation"), isAnimated("scale")];
  const hasGap = !transform.translationAfterS.equals(IDENTITY);
  const hasScalingPivot = !transform.translationBeforeS.equals(IDENTITY);
  // A turn needs a node of its own when a translation lies between it and the scale, or when the
  // scaling pivot's translation would stay in the same matrix. If the scale is animated as well,
  // the cut below already takes the latter out.
  const cutsAfterRotation = isTurned && (hasGap || (hasScalingPivot && !isScaled));
  const bounds = [0, FBX_FACTORS.length];
  if (isScaled && hasScalingPivot) bounds.splice(1, 0, FBX_FACTORS.indexOf("translationBeforeS"));
  // Both cuts go in at position 1, the later one first, so that the bounds rise. With cuts at a
  // and b they are 0, a, b and the end, which makes three matrices, the middle one holding the
  // scale.
  if (cutsAfterRotation) bounds.splice(1, 0, FBX_FACTORS.indexOf("translationAfterS"));
  return {
    matrices: bounds.slice(1).map((end, i) => multiplyFactors(transform, FBX_FACTORS.slice(bounds[i], end))),
    scaledLevel: cutsAfterRotation ? 1 : 0,
  };
}

/**
 * Values are triples, so i % 3 picks the axis. With a rest position of 6 and an own translation of
 * 1 on X, each X key moves by 5.
 */
function addOffset(keys: ImportKeyframes, offset: Vector3): ImportKeyframes {
  return {
    ...keys,
    values: Float64Array.from(keys.values, (value, i) => value + offset.getComponent(i % 3)),
  };
}

function leaves({ values, size }: ImportKeyframes, rest: readonly number[]): boolean {
  // The rest value repeats for every key, so its length must equal the size of a key.
  for (let i = 0; i < values.length; i++) if (!equalsFloat(values[i], rest[i % size])) return true;
  return false;
}

/** Null unless every morph target has a curve. */
function joinWeights(weights: FbxTracks["weights"], size: number): ImportKeyframes | null {
  // The check for -1 matters: such an entry could make the count fit although a target has no
  // curve.
  if (size === 0 || weights.size !== size || weights.has(-1)) return null;
  // Each key must list its values in the order of the morph targets.
  const curves = [...weights].sort(([a], [b]) => a - b).map(([, curve]) => curve);
  // A curve that starts later than the others holds its own first value until then.
  const { times, values } = joinCurves(
    curves,
    curves.map((curve) => curve.values[0]),
  );
  return { times, values: values.map((percent) => percent / 100), size };
}
