/*
 * Turns the nodes of a glTF file into import nodes, with their meshes, lights, skins and
 * animations. Materials and geometries are made first, then each node becomes one object at the
 * same index as in the file, and additional objects are appended behind them. Thanks to this
 * layout, children, joints and animation targets can go on using the node numbers of the file. A
 * file without usable objects fails, whereas unreadable skins or animations are dropped with a
 * console warning.
 */
import { ErrorImport } from "../../core/errors";
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { avoidZeroScale } from "../../core/math/mathHelpers";
import type { GltfNode } from "../../formats/gltf/gltfJson";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { MaterialPBR } from "../../materials/materialPbr";
import { type ImportAnimation, type ImportPath, LEAST_SCALE } from "../model/importAnimation";
import {
  ImportData,
  ImportGroupNode,
  ImportLightNode,
  ImportMeshNode,
  type ImportNode,
  type ImportSkin,
} from "../model/importData";
import type { ImportContext } from "../model/importerBase";
import { getItem } from "./gltfAccessors";
import { convertGltfAnimation } from "./gltfAnimation";
import { FAILED, type GltfFile } from "./gltfFile";
import { createGeometries } from "./gltfGeometries";
import { createLight } from "./gltfLights";
import { GltfMaterials } from "./gltfMaterials";

/** About what a scene object weighs. */
const NUMBERS_PER_OBJECT = 1000;

interface Primitive {
  readonly geometry: QeltBufferGeometry;
  /**
   * Null when the primitive names no material, or one that the file doesn't have.
   */
  readonly material: MaterialPBR | null;
}

/** Returns the import data, and the roots of the file's first scene in it. */
export async function createImportData(
  file: GltfFile,
  context: ImportContext,
): Promise<[ImportData, roots: number[]]> {
  const { nodes = [], meshes = [], scenes } = file.json;
  const { warnings, progress } = context;
  const meshPrimitives = await createPrimitives(file, context);
  const getPrimitives = ({ mesh }: GltfNode) => getItem(meshPrimitives, mesh, "mesh");
  // The name of the mesh goes before that of the node, and an empty one counts as missing.
  const getName = ({ mesh, name }: GltfNode) => String(meshes[mesh ?? -1]?.name || name || "");

  // A node whose primitives were all skipped stays as a group, for its children and for skins.
  const skipped = new Set(
    nodes.filter((node) => node.mesh !== undefined && getPrimitives(node).length === 0),
  );
  for (const node of skipped) progress?.(FAILED.NO_GEOMETRY.text(getName(node)), true);
  // Drops references to nodes that don't exist: with 3 nodes, [1, 7] becomes [1]. The result is a
  // new array, so it can be extended without changing the JSON.
  const getKnown = (indices: readonly number[] = []) => indices.filter((index) => nodes[index]);

  const sceneNodes = scenes?.[0]?.nodes;
  if (!sceneNodes?.length) throw new ErrorImport(FAILED.NO_SCENE_NODES.text());
  const roots = getKnown(sceneNodes);
  // Fails when none of the roots exists, or when every node is a mesh without usable primitives. A
  // single other node is enough to go on.
  if (roots.length === 0 || skipped.size === nodes.length) throw new ErrorImport(FAILED.NO_OBJECTS.text());

  /** What a node can't hold itself, such as the meshes of several primitives, goes behind all other nodes. */
  const parts: ImportNode[] = [];
  // push returns the new length, so with 10 nodes the first part gets 10 + 1 - 1 = 10, its index
  // once the parts stand behind the objects.
  const addPart = (part: ImportNode) => nodes.length + parts.push(part) - 1;
  const partsByNode = new Map<number, number[]>();
  const objects = nodes.map((node, index): ImportNode => {
    const name = getName(node);
    const fields = {
      name,
      transformation: getMatrixForNode(node),
      children: getKnown(node.children),
      warnings,
    };
    const light = createLight(file.json, node);
    if (node.mesh === undefined || skipped.has(node)) {
      return light ? new ImportLightNode(light, fields) : new ImportGroupNode(fields);
    }
    // An object is either a mesh or a light, so the light becomes a child of the mesh and moves
    // along with it.
    if (light) fields.children.push(addPart(new ImportLightNode(light, { warnings })));
    const primitives = getPrimitives(node);
    const { skin } = node;
    if (primitives.length === 1) return new ImportMeshNode({ ...fields, ...primitives[0], skin });
    // Every primitive of every node makes an object, so 3 primitives reserve 3000 numbers. Many
    // nodes can refer to one mesh, which takes hardly any space in the file but costs objects each
    // time.
    file.accessors.reserve(NUMBERS_PER_OBJECT * primitives.length);
    const partIndices = primitives.map((primitive) =>
      addPart(new ImportMeshNode({ ...primitive, name, skin, warnings })),
    );
    // Kept for the animation of weights, which has to reach the meshes and not the group that
    // stands for the node.
    partsByNode.set(index, partIndices);
    return new ImportGroupNode({ ...fields, children: fields.children.concat(partIndices) });
  });

  // If node 2 of 5 was split into parts 5 and 6, its weights go to [5, 6], but its movement goes
  // to [2], the group. An unknown node gives an empty list.
  const animations = createAnimations(
    file,
    (node, path) => (path === "weights" && partsByNode.get(node)) || getKnown([node]),
  );
  // The parts must come directly behind the objects, since addPart computed their indices that
  // way.
  return [new ImportData(objects.concat(parts), animations, createSkins(file)), roots];
}

async function createPrimitives(file: GltfFile, context: ImportContext): Promise<Primitive[][]> {
  // The materials come first, so that their images are decoded while the geometry is read.
  const library = new GltfMaterials(file, context);
  const materials = (file.json.meshes ?? []).map(({ primitives }) =>
    primitives.map(({ material }) => library.get(material)),
  );
  // A skipped primitive leaves a gap in the list, which is removed only after the pairing. So when
  // primitive 0 is skipped, primitive 1 still gets its own material.
  return (await createGeometries(file, context)).map((geometries, mesh) =>
    geometries.flatMap((geometry, i) => (geometry ? [{ geometry, material: materials[mesh][i] }] : [])),
  );
}

function getMatrixForNode({
  matrix,
  translation = [0, 0, 0],
  rotation = [0, 0, 0, 1],
  scale = [1, 1, 1],
}: GltfNode): Matrix4 {
  if (matrix) return new Matrix4().fromArray(matrix);
  // A scale of 0 would make a matrix that can't be inverted, hence the lower limit.
  return new Matrix4().compose(
    new Vector3().fromArray(translation),
    new Quaternion().fromArray(rotation),
    avoidZeroScale(new Vector3().fromArray(scale), LEAST_SCALE),
  );
}

/** When one skin can't be read, the file imports without any. */
function createSkins({ json, accessors }: GltfFile): ImportSkin[] {
  try {
    return (json.skins ?? []).map(({ joints, inverseBindMatrices }) => {
      const matrices = inverseBindMatrices === undefined ? null : accessors.readFloats(inverseBindMatrices);
      // Each joint takes 16 numbers, so 3 joints need at least 48. Surplus ones are ignored, and
      // without any matrices each joint gets the identity.
      if (matrices && matrices.length < 16 * joints.length)
        throw new ErrorImport("A skin has fewer matrices than joints.");
      return joints.map((jointIdx, i) => {
        const inverseBindMatrix = new Matrix4();
        if (matrices) inverseBindMatrix.fromArray(matrices, 16 * i);
        return { jointIdx, inverseBindMatrix };
      });
    });
  } catch (error) {
    console.warn("The skins of the file are left out:", error);
    // Dropping only the broken skin would shift the indices by which the nodes refer to the
    // others.
    return [];
  }
}

/** Likewise with animations. */
function createAnimations(
  { json, accessors }: GltfFile,
  getTargets: (node: number, path: ImportPath) => number[],
): ImportAnimation[] {
  try {
    return (json.animations ?? []).map((animation) => convertGltfAnimation(animation, accessors, getTargets));
  } catch (error) {
    console.warn("The animations of the file are left out:", error);
    return [];
  }
}
