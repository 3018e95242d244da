/*
 * Collects the mesh tasks an object adds to a scene whose addMeshTask is replaced by a recorder.
 */
import { Matrix4 } from "../../core/math";
import type { MeshTask } from "../meshTask";
import { NullRenderScene } from "../nullRenderScene";
import type { Plugin } from "../plugin/plugin";
import type { ReflectionSelection, RenderSceneOptions } from "../sceneServices";

/** What an object draws, by default as in a viewer. */
export function collectTasks(
  object: Plugin,
  options: RenderSceneOptions | null = { renderModeActive: true },
  ssr: ReflectionSelection | null = null,
  parentMatrix = new Matrix4(),
): MeshTask[] {
  const tasks: MeshTask[] = [];
  const scene = new NullRenderScene(options);
  // Replaced before collecting starts. The shallow copy keeps a record's fields as they were if
  // the caller reuses the task object.
  scene.addMeshTask = (task) => tasks.push({ ...task });
  object.collectRenderTasks(scene, parentMatrix, ssr);
  return tasks;
}
