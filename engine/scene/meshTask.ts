import type { Matrix4, Vector4 } from "../core/math";
import type { Geometry } from "../geometry/geometry";
import type { MaterialInterface } from "../materials/materialInterface";
import { SUB_INDEX_NONE } from "./plugin/pluginEnums";

/** A mesh that an object wants drawn: the argument of `addMeshTask`. */
export interface MeshTask {
  /** Kept by reference until the next collection starts. */
  worldMatrix: Matrix4;
  geometry: Geometry;
  /** The key of the mesh's light-map UVs, and of the clipping planes that cut it. */
  geometryInstanceId: string;
  facesMaterial: MaterialInterface | null;
  edgesMaterial: MaterialInterface | null;
  bboxMaterial: MaterialInterface | null;
  /** Draws the vertices as points. */
  vertices: boolean;
  subdivisions: number;
  /** From 1 for the lowest decal on a surface; 0 for all other meshes. Each layer hides those below, also from afar. */
  decalLayer: number;
  hitable: boolean;
  bakePreview: boolean;
  /** Shows screen-space reflections. */
  ssr: boolean;
  /** What picking reports for this mesh. */
  objectID: string;
  active: boolean;
  highlight: Vector4 | null;
  castShadow: boolean;
  selectionSubindex: number;
  selectPriority: number;
  displayEdgeTopologyInfo: boolean;
  constantScreenSize: boolean;
  planarReflections: boolean;
  isGizmo: boolean;
  /** A mesh with joint matrices is placed by them alone. */
  jointMatrices: readonly Matrix4[] | null;
  morphWeights: readonly number[] | null;
}

const task = {} as MeshTask;

/**
 * Returns a task with default values, to be filled in and passed to `addMeshTask` at once. It is the same object for every
 * call, so that collecting a frame allocates nothing: receivers copy what they keep.
 */
export function beginMeshTask(worldMatrix: Matrix4, geometry: Geometry): MeshTask {
  task.worldMatrix = worldMatrix;
  task.geometry = geometry;
  task.geometryInstanceId = task.objectID = "";
  task.facesMaterial = task.edgesMaterial = task.bboxMaterial = null;
  task.highlight = task.jointMatrices = task.morphWeights = null;
  task.hitable = task.castShadow = true;
  task.vertices = task.bakePreview = task.ssr = task.active = task.isGizmo = false;
  task.displayEdgeTopologyInfo = task.constantScreenSize = task.planarReflections = false;
  task.subdivisions = task.decalLayer = task.selectPriority = 0;
  task.selectionSubindex = SUB_INDEX_NONE;
  return task;
}

/** Releases the last mesh, which may be large, once its viewer is gone. */
export function releaseMeshTask(): void {
  Object.assign(task, { geometry: null, facesMaterial: null, edgesMaterial: null, bboxMaterial: null });
}
