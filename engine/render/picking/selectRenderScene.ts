import { type Matrix4, Vector4 } from "../../core/math";
import type { Geometry } from "../../geometry/geometry";
import { MaterialPBR } from "../../materials/materialPbr";
import type { MeshTask } from "../../scene/meshTask";
import { setCut } from "../scene/clippingPlanes";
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
  readonly clippingPlanes: Cut[] = [];
}

/** A clipping plane. */
interface Cut {
  readonly plane: Vector4;
  /** The geometry instances to cut; null for all. */
  readonly objectsIds: ReadonlySet<string> | null;
}

export class RenderLinesItemSelector extends RenderMeshItem {
  readonly identity = new SelectIdentity();
  displayEdgeTopologyInfo = false;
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
  private readonly cuts: Cut[] = [];
  private readonly triangleSelectorPool = new Pool(RenderTrianglesItemSelector);
  private readonly lineSelectorPool = new Pool(RenderLinesItemSelector);

  reset(): void {
    this.clear();
    this.triangleSelectorPool.reset();
    this.lineSelectorPool.reset();
    this.selectIndexTriangles.length = this.selectIndexLines.length = 0;
    this.constantScreenSizeTriangleItems.length = this.constantScreenSizeLineItems.length = 0;
    this.cuts.length = 0;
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
      this.addLineItemSelector(task);
  }

  /** Edges win over the faces around them. */
  addLineItemSelector(task: Task): void {
    const item = this.lineSelectorPool.get();
    item.worldMatrix.copy(task.worldMatrix);
    item.geometry = task.geometry;
    item.displayEdgeTopologyInfo = task.displayEdgeTopologyInfo;
    item.identity.set(
      this.addTask(task),
      task,
      task.selectPriority + 1,
      task.isGizmo || task.constantScreenSize,
    );
    this.selectIndexLines.push(item);
    if (task.constantScreenSize) this.constantScreenSizeLineItems.push(item);
  }

  addClippingPlane(worldMatrix: Matrix4, _cap: unknown, objectsIds: readonly string[] | null): void {
    this.cuts.push({
      plane: setCut(new Vector4(), worldMatrix),
      objectsIds: objectsIds && new Set(objectsIds),
    });
  }

  /** Cuts what clipping planes cut when it is drawn. To be called once, after the last item has been added. */
  process(): void {
    if (this.cuts.length === 0) return;
    for (const { material, geometryInstanceId, clippingPlanes } of this.selectIndexTriangles) {
      if (!(material instanceof MaterialPBR) || material.shadowCatcher) continue;
      for (const cut of this.cuts)
        if (cut.objectsIds?.has(geometryInstanceId) ?? true) clippingPlanes.push(cut);
    }
  }

  private addTask(task: Task): number {
    return this.add(task.objectID, task.geometry, task.worldMatrix);
  }
}
