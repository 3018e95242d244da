import type { Matrix4 } from "../../core/math";
import type { Geometry } from "../../geometry/geometry";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { MeshTask } from "../../scene/meshTask";
import {
  CapGeometries,
  cutTargets,
  type NonMaterialClippingPlane,
  RenderClippingPlane,
} from "../scene/clippingPlanes";
import { Pool } from "../scene/pool";
import { BaseRenderTrianglesItem, RenderMeshItem } from "../scene/renderItems";
import type { ItemScene } from "../scene/renderScene";

type Task = Readonly<MeshTask>;

/** What an object index stands for. A mesh with faces and edges has two indices. */
export class SelectTargets {
  readonly selectObjects: string[] = [];
  readonly selectGeometries: Geometry[] = [];
  /** The producers' matrices, without any scaling to a constant size on screen. */
  readonly selectMatrices: Matrix4[] = [];

  /** Returns the new index. */
  add(objectId: string, geometry: Geometry, matrix: Matrix4): number {
    this.selectGeometries.push(geometry);
    this.selectMatrices.push(matrix);
    return this.selectObjects.push(objectId) - 1;
  }

  copy({ selectObjects, selectGeometries, selectMatrices }: SelectTargets): this {
    this.clear();
    for (let i = 0; i < selectObjects.length; i++)
      this.add(selectObjects[i], selectGeometries[i], selectMatrices[i]);
    return this;
  }

  clear(): void {
    this.selectObjects.length = this.selectGeometries.length = this.selectMatrices.length = 0;
  }
}

/** What an item writes into the index textures. */
export class SelectIdentity {
  objectIndex = 0;
  selectSubIndex = 0;
  /** Of two pixels near the pointer, the higher priority wins. */
  selectPriority = 0;
  /** A handle writes its sub-index even where meshes write the indices of their faces and edges. */
  isHandle = false;

  set(objectIndex: number, task: Task, priority: number, isHandle: boolean): void {
    this.objectIndex = objectIndex;
    this.selectSubIndex = task.selectionSubindex;
    this.selectPriority = priority;
    this.isHandle = isHandle;
  }
}

export class RenderTrianglesItemSelector extends BaseRenderTrianglesItem {
  readonly identity = new SelectIdentity();
  isGizmo = false;
  geometryInstanceId = "";
  readonly clippingPlanes: SelectClippingPlane[] = [];
}

export class SelectClippingPlane extends RenderClippingPlane<RenderTrianglesItemSelector> {}

const UNCUT: readonly SelectClippingPlane[] = [];

export class RenderLinesItemSelector extends RenderMeshItem {
  readonly identity = new SelectIdentity();
  displayEdgeTopologyInfo = false;
  clippingPlanes = UNCUT;
}

/** The items of a scene that is collected for picking: faces and edges, each with an index. */
export class SelectRenderScene extends SelectTargets implements ItemScene {
  readonly selectIndexTriangles: RenderTrianglesItemSelector[] = [];
  readonly selectIndexLines: RenderLinesItemSelector[] = [];
  // Also in the lists above. The viewer rescales their world matrices before they are drawn.
  readonly constantScreenSizeTriangleItems: RenderTrianglesItemSelector[] = [];
  readonly constantScreenSizeLineItems: RenderLinesItemSelector[] = [];
  /** Also meshes that show no edges get them, for queries that snap to edges and vertices. */
  includesAllEdges = false;
  readonly clippingPlanes: SelectClippingPlane[] = [];
  private readonly nonMaterialClippingPlanes: NonMaterialClippingPlane[] = [];
  private readonly capGeometries = new CapGeometries();
  private readonly clippingPlanePool = new Pool(SelectClippingPlane);
  private readonly triangleSelectorPool = new Pool(RenderTrianglesItemSelector);
  private readonly lineSelectorPool = new Pool(RenderLinesItemSelector);

  reset(): void {
    this.clear();
    this.triangleSelectorPool.reset();
    this.lineSelectorPool.reset();
    this.selectIndexTriangles.length = this.selectIndexLines.length = 0;
    this.constantScreenSizeTriangleItems.length = this.constantScreenSizeLineItems.length = 0;
    this.clippingPlanes.length = this.nonMaterialClippingPlanes.length = 0;
    this.clippingPlanePool.reset();
    this.capGeometries.age();
  }

  /** The task has a faces material. */
  addTriangleItemSelector(task: Task): void {
    const item = this.triangleSelectorPool.get().init(task, task.facesMaterial!);
    item.isGizmo = task.isGizmo;
    item.geometryInstanceId = task.geometryInstanceId;
    item.clippingPlanes.length = 0;
    item.identity.set(this.addTask(task), task, task.selectPriority, task.isGizmo);
    this.selectIndexTriangles.push(item);
    if (task.constantScreenSize) this.constantScreenSizeTriangleItems.push(item);
    // Lines aren't skinned, so those of a skinned mesh would lie in its rest pose.
    if (this.includesAllEdges && !task.edgesMaterial && !task.isGizmo && !task.jointMatrices?.length)
      this.addLineItemSelector(task, item.clippingPlanes);
  }

  /** Edges win over the faces around them. Those that are drawn are never cut. */
  addLineItemSelector(task: Task, clippingPlanes = UNCUT): void {
    const item = this.lineSelectorPool.get();
    item.worldMatrix.copy(task.worldMatrix);
    item.geometry = task.geometry;
    item.displayEdgeTopologyInfo = task.displayEdgeTopologyInfo;
    item.clippingPlanes = clippingPlanes;
    item.identity.set(
      this.addTask(task),
      task,
      task.selectPriority + 1,
      task.isGizmo || task.constantScreenSize,
    );
    this.selectIndexLines.push(item);
    if (task.constantScreenSize) this.constantScreenSizeLineItems.push(item);
  }

  addClippingPlane(worldMatrix: Matrix4, material: MaterialPBR | null, objectsIds: readonly string[] | null) {
    if (material === null) this.nonMaterialClippingPlanes.push({ worldMatrix, objectsIds });
    else this.addPlane(worldMatrix, material).objectsIds = objectsIds;
  }

  /** Cuts what clipping planes cut when it is drawn. To be called once, after the last item has been added. */
  process(): void {
    cutTargets(
      this.selectIndexTriangles,
      [...this.clippingPlanes],
      this.nonMaterialClippingPlanes,
      (worldMatrix, material) => this.addPlane(worldMatrix, material),
    );
  }

  private addPlane(worldMatrix: Matrix4, material: MaterialPBR): SelectClippingPlane {
    const plane = this.clippingPlanePool.get().init(worldMatrix, material, this.capGeometries);
    plane.objectsIds = null;
    this.clippingPlanes.push(plane);
    return plane;
  }

  private addTask(task: Task): number {
    return this.add(task.objectID, task.geometry, task.worldMatrix);
  }
}
