import type { Matrix4 } from "../../core/math";
import { MaterialPBR } from "../../materials/materialPbr";
import { Allowance } from "../model/allowance";
import { checkNodeTree } from "../model/checkNodeTree";
import type { ImportContext } from "../model/importerBase";
import { showBothSides } from "../model/openSurfaces";
import { FbxAnimationParser, type FbxClip } from "./fbxAnimationParser";
import { type FbxCluster, parseDeformers } from "./fbxDeformers";
import type { FbxDocument, FbxObject } from "./fbxDocument";
import { FbxGeometryParser } from "./fbxGeometryParser";
import { FbxMaterials } from "./fbxMaterials";
import { FbxBoneNode, FbxGroupNode, FbxMeshNode, type FbxNode } from "./fbxNodes";
import { generateFbxTransform, getSceneOrientation, getTransformData, multiplyFactors } from "./fbxTransform";

export interface FbxScene {
  readonly roots: readonly FbxNode[];
  /** Takes the roots to the scene's axes. */
  readonly matrix: Matrix4;
  readonly animations: readonly FbxClip[];
}

const SKIPPED_MODELS = ["Camera", "Light", "NurbsCurve"];
const BONE_MODELS = ["LimbNode", "Root"];
const BIND_POSES = ["BindPose", "RestPose"];
/** Models can share a geometry, and each gets a mesh for every material of it. */
const MAX_MESHES = 200_000;
const MAX_JOINTS = 1_000_000;

/** Turns the models of a document into a tree of groups, bones and meshes. */
export class FbxTreeParser {
  private readonly materials: FbxMaterials;
  private readonly geometries: FbxGeometryParser;
  private readonly clusters: ReadonlySet<FbxObject>;
  private readonly bonesByCluster = new Map<FbxObject, FbxBoneNode>();
  private readonly skinned: [model: FbxObject, FbxMeshNode, readonly FbxCluster[]][] = [];
  private readonly allowances = { meshes: new Allowance(MAX_MESHES), joints: new Allowance(MAX_JOINTS) };

  constructor(
    private readonly document: FbxDocument,
    context: ImportContext,
  ) {
    const deformers = parseDeformers(document);
    this.materials = new FbxMaterials(document, context);
    this.geometries = new FbxGeometryParser(deformers);
    this.clusters = new Set([...deformers.skeletons.values()].flat().map(({ object }) => object));
  }

  parse(): FbxScene {
    const matrix = getSceneOrientation(this.document.globalSettings);
    const nodes = this.parseModels();
    const roots = linkNodes(nodes);
    this.bindSkeletons();
    const animations = new FbxAnimationParser(this.document, nodes).parse();
    // A lone group only wraps the content; its matrix goes into the root's.
    const [first] = roots;
    if (roots.length === 1 && first instanceof FbxGroupNode && animations.length === 0)
      return { roots: [...first.children], matrix: matrix.multiply(first.matrix), animations };
    return { roots, matrix, animations };
  }

  private parseModels(): Map<FbxObject, FbxNode> {
    const nodes = new Map<FbxObject, FbxNode>();
    for (const model of this.document.getAll("Model")) {
      const node = model.isConnected() ? (this.buildSkeleton(model) ?? this.createNode(model)) : null;
      if (node === null) continue;
      node.transformData = getTransformData(model);
      node.matrix = multiplyFactors(generateFbxTransform(node.transformData));
      nodes.set(model, node);
    }
    return nodes;
  }

  /** A model under the clusters of several skins gives each its own bone; the earlier ones rest in the last. */
  private buildSkeleton(model: FbxObject): FbxBoneNode | null {
    const bones: FbxBoneNode[] = [];
    for (const { object } of model.parents) {
      if (!this.clusters.has(object)) continue;
      const bone = new FbxBoneNode(model.attrName);
      this.bonesByCluster.set(object, bone);
      bones.push(bone);
    }
    const last = bones.pop();
    for (const bone of bones) last?.children.add(bone);
    return last ?? null;
  }

  private createNode(model: FbxObject): FbxNode | null {
    const { attrType, attrName } = model;
    if (attrType === "Mesh") return this.createMesh(model);
    if (SKIPPED_MODELS.includes(attrType)) return null;
    return BONE_MODELS.includes(attrType) ? new FbxBoneNode(attrName) : new FbxGroupNode(attrName);
  }

  private createMesh(model: FbxObject): FbxMeshNode | null {
    const source = model.getChildren("Geometry").findLast(({ attrType }) => attrType === "Mesh");
    const result = source && this.geometries.parse(source);
    if (!result?.parts.length) return null;
    this.allowances.meshes.spend(result.parts.length);
    this.allowances.joints.spend(result.skin?.length ?? 0);
    const materials = model.getChildren("Material");
    let fallback: MaterialPBR | undefined;
    const parts = result.parts.map(({ materialIndex, geometry }) => {
      if (materials[materialIndex])
        return { geometry, material: this.materials.get(materials[materialIndex]) };
      fallback ??= new MaterialPBR();
      return { geometry, material: fallback };
    });
    // Nearly every program writes "CullingOff".
    if (!model.getString("Culling")?.startsWith("CullingOn"))
      showBothSides(parts.filter(({ geometry }) => result.openSurfaces.has(geometry)));
    const node = new FbxMeshNode(model.attrName, parts, result.morphNames);
    if (result.skin) this.skinned.push([model, node, result.skin]);
    return node;
  }

  /** Meshes that share a skin share its matrices, into which the bind matrix of each is multiplied. */
  private bindSkeletons(): void {
    if (this.skinned.length === 0) return;
    const poseNodes = this.document
      .getAll("Pose")
      .filter(({ attrType }) => BIND_POSES.includes(attrType))
      .flatMap((pose) => pose.getAll("PoseNode"));
    const poses = new Map(poseNodes.map((poseNode) => [poseNode.getValues("Node")[0], poseNode]));
    for (const [model, mesh, clusters] of this.skinned) {
      const bindMatrix = poses.get(model.id)?.getMatrix("Matrix");
      for (const { object, boneInverse } of clusters) {
        if (bindMatrix) boneInverse.multiply(bindMatrix);
        // Some programs write no pose. A cluster's own matrix is the same product.
        else if (object.getArray("Transform")?.length === 16) boneInverse.copy(object.getMatrix("Transform"));
      }
      mesh.skeleton = clusters.map(({ object, boneInverse }) => ({
        bone: this.bonesByCluster.get(object),
        boneInverse,
      }));
    }
  }
}

/** Returns the roots. A model whose parent gave no node becomes one. */
function linkNodes(nodes: ReadonlyMap<FbxObject, FbxNode>): FbxNode[] {
  const roots: FbxNode[] = [];
  for (const [model, node] of nodes) {
    // A link to a property, as that of a camera's target, is no parenthood.
    const parents = model.parents.flatMap(
      ({ object, relationship }) => (!relationship && nodes.get(object)) || [],
    );
    for (const parent of parents) parent.children.add(node);
    if (parents.length === 0) roots.push(node);
  }
  checkNodeTree(roots, (node) => [...node.children]);
  return roots;
}
