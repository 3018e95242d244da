import type { Matrix4 } from "../core/math";
import type { Geometry } from "../geometry/geometry";
import type { MeshObject } from "../scene/meshes/meshObject";
import { beginMeshTask, type MeshTask } from "../scene/meshTask";
import type { RenderSceneOptions } from "../scene/sceneServices";

/** Begins the task of a mesh that is drawn as its object says. The caller adds the instance id and `ssr`. */
export function beginObjectTask(
  object: MeshObject,
  options: RenderSceneOptions | null,
  worldMatrix: Matrix4,
  geometry: Geometry,
): MeshTask {
  const task = beginMeshTask(worldMatrix, geometry);
  task.facesMaterial = object.getRenderingMaterial(options?.xray);
  task.edgesMaterial = object.getEdgeMaterial(options?.xray);
  task.bboxMaterial = object.getBBoxEdgeMaterial();
  task.bakePreview = object.isBakePreviewEnabled();
  task.objectID = object.getSelectID(options, object);
  task.active = options?.activeObject === object;
  task.highlight = object.highlightColor;
  return task;
}

/** Render tasks hold on to their matrix, so the one that was last drawn is reused or replaced, but never changed. */
export function reuseMatrix(drawn: Matrix4 | null | undefined, current: Matrix4): Matrix4 {
  return drawn?.equals(current) ? drawn : current.clone();
}
