import { type Matrix4, Vector4 } from "../../core/math";
import type { Geometry } from "../../geometry/geometry";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { MeshTask } from "../../scene/meshTask";
import { SUB_INDEX_NONE } from "../../scene/plugin/pluginEnums";
import type { SelectionTask } from "../../scene/renderTasks";
import type { Selection } from "../../scene/selection/selection";

const DEFAULT_OUTLINE_WEIGHT = 0.1;
/** Edges without faces win over faces in picking. */
const EDGE_PRIORITY = 1;

/** A mesh of the current collection, for those who work on whole objects: outlines, framing, statistics. */
export class RenderMeshTask {
  /** The producer's matrix, not a copy. */
  worldMatrix!: Matrix4;
  geometry!: Geometry;
  sourceObjectActive = false;
  vertices = false;
  edgesMaterial: MaterialInterface | null = null;
  facesMaterial: MaterialInterface | null = null;
  bboxMaterial: MaterialInterface | null = null;
  planarReflections = false;
  displayEdgeTopologyInfo = false;
  castShadow = true;
  constantScreenSize = false;
  subdivisions = 0;
  hitable = true;
  subIndex: number = SUB_INDEX_NONE;
  selectPriority = 0;
  objectID = "";
  geometryInstanceId = "";
  jointMatrices: readonly Matrix4[] | null = null;
  morphWeights: readonly number[] | null = null;

  get worldMatrixDeterminant(): number {
    return this.worldMatrix.determinant();
  }

  get luxcoreBakeID(): string {
    return this.geometry.databaseId;
  }

  init(task: Readonly<MeshTask>): this {
    this.worldMatrix = task.worldMatrix;
    this.geometry = task.geometry;
    this.sourceObjectActive = task.active;
    this.vertices = task.vertices;
    this.edgesMaterial = task.edgesMaterial;
    this.facesMaterial = task.facesMaterial;
    this.bboxMaterial = task.bboxMaterial;
    this.planarReflections = task.planarReflections;
    this.displayEdgeTopologyInfo = task.displayEdgeTopologyInfo;
    this.castShadow = task.castShadow;
    this.constantScreenSize = task.constantScreenSize;
    this.subdivisions = task.subdivisions;
    this.hitable = task.hitable;
    this.subIndex = task.selectionSubindex;
    this.selectPriority = task.edgesMaterial && !task.facesMaterial ? EDGE_PRIORITY : task.selectPriority;
    this.objectID = task.objectID;
    this.geometryInstanceId = task.geometryInstanceId;
    this.jointMatrices = task.jointMatrices;
    this.morphWeights = task.morphWeights;
    return this;
  }
}

/** A highlighted selection of the current collection. */
export class RenderSelectionTask {
  selection!: Selection;
  readonly color = new Vector4(1, 1, 1, 0.7);
  weight = DEFAULT_OUTLINE_WEIGHT;
  overlay = false;
  parentGeometry: Geometry | null = null;
  parentTransform: Matrix4 | null = null;

  init(task: SelectionTask): this {
    this.selection = task.selection;
    this.color.copy(task.color);
    this.weight = task.weight ?? DEFAULT_OUTLINE_WEIGHT;
    this.overlay = task.overlay ?? false;
    this.parentGeometry = task.parentGeometry ?? null;
    this.parentTransform = task.parentTransform ?? null;
    return this;
  }
}
