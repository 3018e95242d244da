import { Matrix4 } from "../../core/math";
import type { MeshTask } from "../meshTask";
import type { Plugin } from "../plugin/plugin";
import type { ReflectionSelection, RenderScene, RenderSceneOptions } from "../sceneServices";

/** What an object draws, by default as in a viewer. */
export function collectTasks(
  object: Plugin,
  options: RenderSceneOptions | null = { renderModeActive: true },
  ssr: ReflectionSelection | null = null,
  parentMatrix = new Matrix4(),
): MeshTask[] {
  const tasks: MeshTask[] = [];
  const scene: RenderScene = {
    options,
    addMeshTask: (task) => tasks.push({ ...task }),
    addLight: () => {},
  };
  object.collectRenderTasks(scene, parentMatrix, ssr);
  return tasks;
}
