import type { LibraryObject } from "../core/libraryObject";
import type { Matrix4 } from "../core/math";
import type { MeshTask } from "./meshTask";
import type { Plugin } from "./plugin/plugin";
import type { Selection } from "./selection/selection";

// What scene objects use of the folders above this one, which know them; callers hand it in.

/** What kind of picture a render scene is collected for. What is missing is off. */
export interface RenderSceneOptions {
  /** The scene is shown, not edited: objects draw no editing aids. */
  readonly renderModeActive?: boolean;
  readonly xray?: boolean;
  readonly vertices?: boolean;
  readonly forceLightGeometry?: boolean;
  readonly disableShadows?: boolean;
  /** What the user has selected in the scene that is edited. */
  readonly selection?: Selection;
  readonly activeObject?: Plugin | null;
  readonly activeCamera?: Plugin | null;
  /** Places the whole scene. */
  readonly sceneTransform?: Matrix4 | null;
  /** Picking answers the innermost object that was hit. */
  readonly deepSelect?: boolean;
  /** The objects that picking may answer. */
  readonly selectableObjects?: ReadonlySet<LibraryObject> | null;
}

/** Collects what the objects of a scene draw. */
export interface RenderScene {
  /** Null for a collection that no option applies to, as that of the gizmos. */
  readonly options: RenderSceneOptions | null;
  /** The task comes from `beginMeshTask` and is valid only during the call. */
  addMeshTask(task: Readonly<MeshTask>): void;
  addLight(light: Plugin, disableShadows: boolean): void;
}

/** The objects that show screen-space reflections; in place of a selection, null stands for all. */
export interface ReflectionSelection {
  contains(object: LibraryObject): boolean;
}

/** The light-map UVs of a scene. */
export interface UV1Library {
  /** With `tryBaseId`, a copy of a geometry finds the UVs of what it was copied from. */
  getUV1Data(geometryInstanceId: string, tryBaseId?: boolean): UV1Data | null | undefined;
}

export interface UV1Data {
  /** Two numbers per triangle corner. */
  getUVs(): ArrayLike<number>;
}
