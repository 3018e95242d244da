import { Matrix4 } from "../core/math";
import type { Plugin } from "./plugin/plugin";
import type { ReflectionSelection, RenderScene, RenderSceneOptions } from "./sceneServices";

type MeshTaskArguments = Parameters<RenderScene["addMeshTask"]>;

/** A mesh task, by the names of what tests look at. */
function nameArguments(args: MeshTaskArguments) {
  const [matrix, geometry, geometryId, faces, edges, vertices, subdivisions, hitable, box] = args;
  // Names arguments 9 to 13, so objectId is argument 11. These positions, and the indices below,
  // must follow the parameter order of addMeshTask; the cast hides a mismatch from the type
  // checker.
  const [bakePreview, ssr, objectId, active, highlight] = args.slice(9) as [
    boolean,
    boolean,
    string,
    boolean,
    unknown,
  ];
  const [isTopologyShown, jointMatrices, morphWeights] = [args[17], args[21], args[22]];
  return {
    ...{ matrix, geometry, geometryId, faces, edges, vertices, subdivisions, hitable, box },
    ...{ bakePreview, ssr, objectId, active, highlight, isTopologyShown, jointMatrices, morphWeights },
  };
}
export type MeshTask = ReturnType<typeof nameArguments>;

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
    addMeshTask: (...args) => tasks.push(nameArguments(args)),
    addLight: () => {},
  };
  object.collectRenderTasks(scene, parentMatrix, ssr);
  return tasks;
}
