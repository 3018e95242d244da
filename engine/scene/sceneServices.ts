import type { Matrix4, Vector3 } from "../core/math";
import type { LibraryObject } from "../core/model/libraryObject";
import type { MaterialPBR } from "../materials/materialPbr";
import type { Light } from "./lights/light";
import type { MeshTask } from "./meshTask";
import type { Plugin } from "./plugin/plugin";
import type { GaussianSplatTask, SelectionTask, ShadowLevels, SpriteLine, SpritePoint } from "./renderTasks";
import type { Selection } from "./selection/selection";

// The interfaces that scene objects need from higher layers; callers pass the implementations in.

/** What kind of image a render scene is collected for. Missing flags are off. */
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
  /** Picking returns the innermost object that was hit. */
  readonly deepSelect?: boolean;
  /** The objects that picking may return. */
  readonly selectableObjects?: ReadonlySet<LibraryObject> | null;
}

/** Collects what the objects of a scene draw. */
export interface RenderCollector {
  /** Null for a collection that no option applies to, as that of the gizmos. */
  readonly options: RenderSceneOptions | null;
  /** The task comes from `beginMeshTask` and is valid only during the call. */
  addMeshTask(task: Readonly<MeshTask>): void;
  /**
   * Draws a mesh as the shadow that was baked into a material's light map. Returns false where the scene isn't collected
   * for display, as for picking; the caller then adds an ordinary mesh task.
   */
  addBakedShadowCatcher(task: Readonly<MeshTask>, material: MaterialPBR, levels: ShadowLevels): boolean;
  addSelectionTask(task: SelectionTask): void;
  addLight(light: Light, disableShadows: boolean): void;
  addSpritePoint(sprite: SpritePoint): void;
  addSpriteLine(sprite: SpriteLine): void;
  /** The callback is called some frames later with whether the point was in view and in front of all opaque surfaces. */
  addVisibilityTest(position: Vector3, callback: (isVisible: boolean) => void): void;
  /**
   * Cuts away what lies on the +z side of the matrix, from the given geometry instances or, with null, from all.
   * Without a material, each cut is capped with that of its mesh.
   */
  addClippingPlane(
    worldMatrix: Matrix4,
    material: MaterialPBR | null,
    objectsIds: readonly string[] | null,
  ): void;
  addGaussianSplatTask(task: GaussianSplatTask): void;
}

/** The objects that show screen-space reflections; null means all. */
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
