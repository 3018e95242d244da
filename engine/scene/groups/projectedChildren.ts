import type { Matrix4 } from "../../core/math";
import type { FlattenedGeometryBake } from "../../core/model/geometryBake";
import type { LibraryObject } from "../../core/model/libraryObject";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { MeshObject } from "../meshes/meshObject";
import { beginMeshTask } from "../meshTask";
import type { Plugin } from "../plugin/plugin";
import type { RenderCollector } from "../sceneServices";

// Operators that draw their children with other UVs or positions keep, for each child, the leaves of its baked trees and
// a changed copy of the geometry of each leaf, in the same order.

export type BakedLeaves = ReadonlyMap<Plugin, readonly FlattenedGeometryBake[]>;
export type ChangedCopies = ReadonlyMap<Plugin, readonly QeltBufferGeometry[]>;

export type ProjectedChildVisitor = (
  child: Plugin,
  copies: readonly QeltBufferGeometry[],
  leaves: readonly FlattenedGeometryBake[],
) => void;

export function forEachUvProjectedChild(
  copies: ChangedCopies,
  leaves: BakedLeaves,
  callback: ProjectedChildVisitor,
): void {
  for (const [child, childCopies] of copies) {
    const childLeaves = leaves.get(child);
    if (childLeaves) callback(child, childCopies, childLeaves);
  }
}

export function collectUvProjectedGeometryInstanceIds(
  copies: ChangedCopies,
  leaves: BakedLeaves,
  child: Plugin,
  ids: Set<string>,
): void {
  if (!copies.has(child)) return;
  for (const { original } of leaves.get(child) ?? []) ids.add(original.getGeometryInstanceId());
}

/** Draws the copies of a child with the materials and ids of the host, in the pose of their source meshes. */
export function addBakedChildMeshTasks(
  host: MeshObject,
  copies: ChangedCopies,
  leaves: BakedLeaves,
  child: Plugin,
  scene: RenderCollector,
  worldMatrix: Matrix4,
  hasReflections: (original: LibraryObject) => boolean,
): void {
  const { options } = scene;
  const childLeaves = leaves.get(child) ?? [];
  copies.get(child)?.forEach((copy, i) => {
    const { original, matrix } = childLeaves[i];
    const mesh = original.originalLo as MeshObject; // nothing else bakes joints and morph targets
    const task = beginMeshTask(worldMatrix.clone().multiply(matrix), copy);
    task.geometryInstanceId = original.getGeometryInstanceId();
    task.facesMaterial = host.getRenderingMaterial(options?.xray, original.getMaterial());
    task.edgesMaterial = host.getEdgeMaterial(options?.xray);
    task.bboxMaterial = host.getBBoxEdgeMaterial();
    task.bakePreview = host.isBakePreviewEnabled();
    task.ssr = hasReflections(original.originalLo);
    task.objectID = host.getSelectID(options, original.originalLo);
    task.active = options?.activeObject === host;
    task.highlight = host.getHighlightColor();
    task.decalLayer = original.originalLo.decalLayer ?? 0;
    if (copy.hasJointData()) task.jointMatrices = mesh.getJointMatrices(options?.sceneTransform);
    if (copy.hasMorphTargets()) task.morphWeights = mesh.morphWeights;
    scene.addMeshTask(task);
  });
}
