import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { equalsFloat } from "../../core/math/scalars";
import { Animation } from "../../interactions/animation/animation";
import type { PackedKeyframes } from "../../interactions/animation/keyframeChannel";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { Light } from "../../scene/lights/light";
import { BoneObject } from "../../scene/meshes/boneObject";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { SkinJoint } from "../../scene/meshes/skinJoint";
import type { Plugin } from "../../scene/plugin/plugin";
import { RotationType, setTransformFromMatrix } from "../../scene/plugin/pluginTransform";
import { getLightRotation } from "../../scene/removeScale";
import { ImportResult } from "../importResult";
import { Allowance } from "./allowance";
import { checkNodeTree } from "./checkNodeTree";
import { type ImportAnimation, importedToQeltChannel } from "./importAnimation";
import {
  ImportBoneNode,
  type ImportData,
  ImportLightNode,
  ImportMeshNode,
  type ImportNode,
} from "./importData";

/** Each mesh object has its own, however many share a skin or a geometry. */
const MAX_JOINTS_AND_WEIGHTS = 1_000_000;

export interface BuildOptions {
  /** Moves the rotation of each root into its content, unless the file is animated. */
  readonly bakeRootOrientation?: boolean;
  /** On by default. */
  readonly removeEmptyGroups?: boolean;
}

/** Turns import data into scene objects and animations, which belong to no library yet. */
export function createBGObjects(data: ImportData, options: BuildOptions = {}): ImportResult {
  return new ImportSceneBuilder(data).build(options);
}

class ImportSceneBuilder {
  /** By node index: the first object that took the node's transform, and the first that shows its geometry. */
  private readonly placed = new Map<number, Plugin>();
  private readonly meshes = new Map<number, BufferObject>();
  private readonly skinned: [mesh: BufferObject, skin: number][] = [];
  private readonly lights: [light: Light, local: Matrix4][] = [];
  private readonly joints: ReadonlySet<number>;
  private readonly animated: ReadonlySet<number>;
  private readonly removed = new Set<Plugin>();
  private readonly allowance = new Allowance(MAX_JOINTS_AND_WEIGHTS);

  constructor(private readonly data: ImportData) {
    this.joints = new Set(data.skins.flatMap((skin) => skin.map(({ jointIdx }) => jointIdx)));
    this.animated = new Set(data.animations.flatMap(({ channels }) => [...channels.keys()]));
  }

  build({ bakeRootOrientation = false, removeEmptyGroups = true }: BuildOptions): ImportResult {
    const { objects, animations } = this.data;
    const rootIndices = [...objects.keys()].filter((index) => objects[index].isRootNode);
    checkNodeTree(rootIndices, (index) => objects[index].children);

    let roots = rootIndices.map((index) => this.buildNode(index));
    if (removeEmptyGroups) roots = this.withoutEmptyGroups(roots);
    for (const [light, local] of this.lights) placeLight(light, local);
    for (const [mesh, skin] of this.skinned) this.bindSkin(mesh, skin);
    if (bakeRootOrientation && animations.length === 0) roots.forEach(bakeOrientation);
    return new ImportResult(
      roots,
      animations
        .map((animation) => this.buildAnimation(animation))
        .filter((animation) => !animation.isEmpty()),
    );
  }

  private buildNode(index: number): Plugin {
    const node = this.data.objects[index];
    const leaf = this.createLeaf(node, index);
    const object = this.createHolder(node, index) ?? leaf ?? new EmptyObject();
    setTransformFromMatrix(object, node.transformation);
    if (leaf instanceof Light)
      this.lights.push([leaf, leaf === object ? node.transformation : new Matrix4()]);
    if (node.name) for (const named of [object, leaf]) named?.setName(node.name);
    if (!this.placed.has(index)) this.placed.set(index, object);
    for (const child of node.children) object.setChild(this.buildNode(child));
    if (leaf && leaf !== object) object.setChild(leaf);
    return object;
  }

  /** Where more than a mesh or a light is needed, an object takes its place, and it goes last in there. */
  private createHolder(node: ImportNode, index: number): Plugin | null {
    if (node instanceof ImportBoneNode || this.joints.has(index)) return new BoneObject();
    // The scale of its parents, which a light ignores, counts for its keys.
    const isAnimatedLight = node instanceof ImportLightNode && this.animated.has(index);
    return node.children.length > 0 || isAnimatedLight ? new EmptyObject() : null;
  }

  private createLeaf(node: ImportNode, index: number): Plugin | null {
    if (node instanceof ImportLightNode) return this.placed.has(index) ? node.light.clone() : node.light;
    if (!(node instanceof ImportMeshNode)) return null;
    if (!node.hasMesh()) {
      console.error(`Imported geometry for object with name "${node.name}" is empty`);
      return null;
    }
    this.allowance.spend(node.geometry.morphWeights.length + (this.data.skins[node.skin]?.length ?? 0));
    const mesh = new BufferObject(node.geometry);
    if (node.material) mesh.setActiveMaterial(null, node.material);
    mesh.morphWeights = [...node.geometry.morphWeights];
    if (this.data.skins[node.skin]) this.skinned.push([mesh, node.skin]);
    if (!this.meshes.has(index)) this.meshes.set(index, mesh);
    return mesh;
  }

  private withoutEmptyGroups(roots: readonly Plugin[]): Plugin[] {
    for (const root of roots) {
      if (!(root instanceof EmptyObject)) continue;
      for (const group of root.removeEmptyChildObjects()) this.removed.add(group);
      if (root.children.length === 0) this.removed.add(root);
    }
    return roots.filter((root) => !this.removed.has(root));
  }

  /** After the mesh is placed, which would move the rest pose of a skin. One that lacks a joint can't be drawn. */
  private bindSkin(mesh: BufferObject, skin: number): void {
    const joints: SkinJoint[] = [];
    for (const { jointIdx, inverseBindMatrix } of this.data.skins[skin]) {
      const joint = this.placed.get(jointIdx);
      if (!joint || this.removed.has(joint)) return;
      joints.push(new SkinJoint(this.data.objects[jointIdx].name, joint, inverseBindMatrix.clone()));
    }
    mesh.skinJoints = joints;
  }

  private buildAnimation({ name, start, end, channels }: ImportAnimation): Animation {
    const keysByTarget = new Map<Plugin, Map<string, PackedKeyframes>>();
    for (const [index, paths] of channels) {
      const object = this.placed.get(index);
      if (!object) console.error("No Target for Animation");
      if (!object || this.removed.has(object)) continue;
      object.setOrientationType(RotationType.QUATERNION);
      for (const [path, keyframes] of paths) {
        const target = (path === "weights" && this.meshes.get(index)) || object;
        // In a file, only its joints move a skin.
        if (path !== "weights" && target instanceof BufferObject && target.skinJoints.length > 0) continue;
        const keys = keysByTarget.get(target) ?? new Map<string, PackedKeyframes>();
        for (const [field, channel] of importedToQeltChannel(path, keyframes)) keys.set(field, channel);
        keysByTarget.set(target, keys);
      }
    }
    const animation = new Animation(name);
    animation.start = start;
    animation.end = end;
    // An animation lists its latest object first.
    for (const [target, keys] of [...keysByTarget].reverse()) animation.addKeyframesForPlugin(target, keys);
    return animation;
  }
}

/** A light ignores the scale of its parents, but in the file that moves it. */
function placeLight(light: Light, local: Matrix4): void {
  if (!light.parent) return;
  const matrix = light.parent.getMatrix().multiply(local).premultiply(light.getParentMatrix().invert());
  light.setPosition(new Vector3().setFromMatrixPosition(matrix));
  light.setOrientation(getLightRotation(matrix));
}

/**
 * A rotation only passes through a uniform scale; under any other the root keeps it. So does a bone, whose skins would
 * be left behind.
 */
function bakeOrientation(root: Plugin): void {
  if (root instanceof BoneObject) return;
  const { x, y, z } = root.getScale();
  const orientation = root.getQuaternion();
  if (!equalsFloat(y / x, 1) || !equalsFloat(z / x, 1) || orientation.w === 1) return;
  root.changeWithoutSkin(() => root.setOrientation(new Quaternion()));
  root.applyMatrixOnSubObjects(new Matrix4().makeRotationFromQuaternion(orientation));
}
