import { constants } from "../../core/constants";
import { type Box3, type Matrix4, Vector3, Vector4 } from "../../core/math";
import {
  type BakedShape,
  FlattenedGeometryBake,
  GeometryBake,
  groupGeometryBake,
} from "../../core/model/geometryBake";
import type { LibraryObject } from "../../core/model/libraryObject";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { equalArrays } from "../../core/values/sets";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialLine } from "../../materials/materialLine";
import { beginMeshTask } from "../meshTask";
import { createContainerBake } from "../plugin/createContainerBake";
import type { Plugin } from "../plugin/plugin";
import type { BakeSettings } from "../plugin/pluginBakes";
import { getMatrixBelow } from "../plugin/pluginMatrices";
import { getSelectionBelow, hasReflections } from "../reflections";
import type { ReflectionSelection, RenderCollector } from "../sceneServices";
import { mayCopyFaces, ProjectionType, type UVProjectionTarget } from "../uvProjection/uv0Projection";
import { CollectChildrenThatNeedUpdate } from "./collectChildrenThatNeedUpdate";
import { EmptyObjectSettings } from "./emptyObjectSettings";
import * as projected from "./projectedChildren";

const MATERIAL_LINES = new MaterialLine(new Vector3().setFromColor(constants.COLOR.BLACK));
const NO_HIGHLIGHT = new Vector4(0, 0, 0, 0);

/** The inputs of each projected copy. */
const copyInputs = new WeakMap<QeltBufferGeometry, readonly unknown[]>();

/** All that a projected copy depends on, besides the projection. */
function getInputs({ original, matrix }: FlattenedGeometryBake): readonly unknown[] {
  const { vGeometry } = original;
  return [vGeometry, vGeometry?.getRevision(), original.getGeometryInstanceId(), ...matrix.elements];
}

/**
 * A group. It passes its children through as they are, unless it has a UV projection: that spans all of them, so the
 * group draws and bakes projected copies of their geometry.
 */
export class EmptyObject extends CollectChildrenThatNeedUpdate<EmptyObjectSettings> {
  override type: string = sceneObjects.EMPTY_OBJECT;
  /** The leaves of each child's baked trees, and a projected copy of the geometry of each leaf. */
  readonly childToFlattenedBakedGeometries = new Map<Plugin, readonly FlattenedGeometryBake[]>();
  readonly childToDeformedGeometries = new Map<Plugin, readonly QeltBufferGeometry[]>();
  private staleCopies = new Set<QeltBufferGeometry>();
  /** The scene has no room for the copies: until the projection changes, the children show as they are. */
  private isCrowdedOut = false;

  constructor(
    name: string = sceneObjectsUiNames.GROUP_OBJECT,
    id?: string | null,
    settings = new EmptyObjectSettings(),
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  /** The clone has default settings. */
  clone(): EmptyObject {
    const clone = new EmptyObject();
    clone.copy(this);
    return clone;
  }

  override canHaveMaterial(): boolean {
    return false;
  }

  override canHaveTextureProjection(): boolean {
    return true;
  }

  override isBakable(): boolean {
    return true;
  }

  setSmoothThreshold(_value: number): void {}

  // Children

  override unsetChildren(children: readonly Plugin[] = this.children): void {
    for (const child of children) {
      this.childToFlattenedBakedGeometries.delete(child);
      this.childToDeformedGeometries.delete(child);
    }
    super.unsetChildren(children);
  }

  /** Removes the groups below that hold nothing but such groups, and returns them, inner ones first. */
  removeEmptyChildObjects(): EmptyObject[] {
    const removed: EmptyObject[] = [];
    for (const child of [...this.children]) {
      if (child.getType() !== sceneObjects.EMPTY_OBJECT) continue;
      const group = child as EmptyObject;
      removed.push(...group.removeEmptyChildObjects());
      if (group.children.length > 0) continue;
      this.unsetChildren([group]);
      removed.push(group);
    }
    return removed;
  }

  // Projected copies

  override hasAnyUVProjection(): boolean {
    return super.hasAnyUVProjection() && !this.isCrowdedOut;
  }

  override hasStoredBake(): boolean {
    return !this.hasAnyUVProjection() || this.childToDeformedGeometries.size > 0;
  }

  /** Without a projection there is no result, and the queue waits for one. */
  override updateResult(ignoreVisibility = false): void {
    if (this.hasAnyUVProjection()) super.updateResult(ignoreVisibility);
  }

  override onUpdateUVProjection(): void {
    this.isCrowdedOut = false;
    this.updateOrigGeometries();
    this.markAllCopiesStale();
    this.updateOperationResult();
  }

  override applyMatrixOnUvProjection(matrix: Matrix4): void {
    super.applyMatrixOnUvProjection(matrix);
    this.markAllCopiesStale();
  }

  private markAllCopiesStale(): void {
    this.staleCopies = new Set([...this.childToDeformedGeometries.values()].flat());
  }

  /** While the group is hidden, the queue waits: its children would seem to be hidden themselves. */
  override updateOrigGeometries(ignoreVisibility = false): void {
    if (!this.hasAnyUVProjection() || !(ignoreVisibility || this.isEffectivelyVisible())) return;
    for (const child of this.childrenThatNeedUpdate) this.takeGeometries(child, ignoreVisibility);
    this.checkRoom();
    if (!ignoreVisibility) this.childrenThatNeedUpdate.clear();
  }

  private checkRoom(): void {
    let faces = 0;
    for (const leaves of this.childToFlattenedBakedGeometries.values())
      for (const { original } of leaves) faces += original.vGeometry?.getStats().faceCount ?? 0;
    if (mayCopyFaces(this, faces)) return;
    this.isCrowdedOut = true;
    this.childToFlattenedBakedGeometries.clear();
    this.childToDeformedGeometries.clear();
    this.staleCopies.clear();
  }

  /** A hidden child has no geometry to take. */
  private takeGeometries(child: Plugin, ignoreVisibility: boolean): void {
    const leaves = GeometryBake.flatten(child.getBakedBufferGeometries({ ignoreVisibility }));
    const formerCopies = this.childToDeformedGeometries.get(child);
    const copies = leaves.map((leaf, i) => {
      const copy = formerCopies?.[i] ?? new QeltBufferGeometry();
      const inputs = getInputs(leaf);
      if (!equalArrays(inputs, copyInputs.get(copy))) this.staleCopies.add(copy);
      copyInputs.set(copy, inputs);
      return copy;
    });
    this.childToFlattenedBakedGeometries.set(child, leaves);
    this.childToDeformedGeometries.set(child, copies);
  }

  /**
   * Projects the drawn copies whose geometry or placement has changed, or all drawn ones when they are packed into one
   * texture. Variants that aren't drawn take no part, so the layout doesn't depend on which were shown before.
   */
  override updateOperationResult(): void {
    if (this.staleCopies.size === 0 || this.uv0Projection === null) return;
    const stale = this.staleCopies;
    this.staleCopies = new Set(); // before listeners are called and ask for the result
    const isPacked = this.uv0Projection.type === ProjectionType.Packed;
    const targets: UVProjectionTarget[] = [];
    for (const child of this.getPassThroughChildren()) {
      const copies = this.childToDeformedGeometries.get(child) ?? [];
      this.childToFlattenedBakedGeometries.get(child)?.forEach(({ original, matrix }, i) => {
        const copy = copies[i];
        if (!stale.delete(copy) && !isPacked) return;
        copy.copy(original.vGeometry as QeltBufferGeometry); // leaves have one
        targets.push({ g: copy, id: original.getGeometryInstanceId(), m: matrix });
      });
    }
    for (const copy of stale) copyInputs.delete(copy); // stale again when it is next taken
    this.applyUVProjection(targets);
  }

  forEachUvProjectedChild(callback: projected.ProjectedChildVisitor): void {
    const { childToDeformedGeometries: copies, childToFlattenedBakedGeometries: leaves } = this;
    projected.forEachUvProjectedChild(copies, leaves, callback);
  }

  override createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    if (!this.hasAnyUVProjection()) return createContainerBake(this, this.children, settings);
    const trees: GeometryBake[] = [];
    this.forEachUvProjectedChild((_child, copies, leaves) => {
      const childTrees = FlattenedGeometryBake.getOrigTree(leaves).map(cloneWithJoints);
      GeometryBake.flatten(childTrees).forEach(({ original }, i) => {
        original.vGeometry = settings.enforceClone ? copies[i].clone() : copies[i];
      });
      trees.push(...childTrees);
    });
    return groupGeometryBake(trees, this);
  }

  override getBBoxInternal(bbox: Box3, matrix: Matrix4): Box3 {
    return this.getChildrenBBox(bbox, matrix);
  }

  // Drawing

  override collectGeometryInstanceIdsInternal(ids: Set<string>): void {
    if (!this.hasAnyUVProjection()) this.passThroughGeometryInstanceIds(ids);
    else this.forEachUvProjectedChild((child) => this.collectUvProjectedGeometryInstanceIds(child, ids));
  }

  collectUvProjectedGeometryInstanceIds(child: Plugin, ids: Set<string>): void {
    const { childToDeformedGeometries: copies, childToFlattenedBakedGeometries: leaves } = this;
    projected.collectUvProjectedGeometryInstanceIds(copies, leaves, child, ids);
  }

  override collectRenderTasksInternal(
    scene: RenderCollector,
    parentMatrix: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    if (this.hasAnyUVProjection()) this.collectProjectedRenderTasks(scene, parentMatrix, ssr);
    else this.passThroughRenderTasks(scene, parentMatrix, ssr);
    if (!scene.options?.renderModeActive) this.addVisualTask(scene, parentMatrix, ssr);
  }

  private collectProjectedRenderTasks(
    scene: RenderCollector,
    parentMatrix: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    const worldMatrix = getMatrixBelow(parentMatrix, this);
    const childrenSsr = getSelectionBelow(this, ssr);
    this.forEachUvProjectedChild((child) => {
      const innerSsr = getSelectionBelow(child, childrenSsr);
      this.addUvProjectedChildMeshTasks(
        child,
        scene,
        worldMatrix,
        (original) => innerSsr === null || this.isSsrEnabled(original, child, innerSsr),
      );
    });
  }

  addUvProjectedChildMeshTasks(
    child: Plugin,
    scene: RenderCollector,
    worldMatrix: Matrix4,
    reflectionTest: (original: LibraryObject) => boolean,
  ): void {
    projected.addBakedChildMeshTasks(
      this.asUvProjectedChildRenderHost(),
      this.childToDeformedGeometries,
      this.childToFlattenedBakedGeometries,
      child,
      scene,
      worldMatrix,
      reflectionTest,
    );
  }

  private addVisualTask(
    scene: RenderCollector,
    parentMatrix: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    const geometry = this.settings.getGeometry();
    if (geometry === null) return;
    const { size = 1 } = this.settings.visualData;
    const matrix = getMatrixBelow(parentMatrix, this)
      .clone()
      .scale(new Vector3(size, size, size));
    const task = beginMeshTask(matrix, geometry);
    task.edgesMaterial = MATERIAL_LINES;
    task.ssr = hasReflections(this, ssr);
    task.objectID = this.getSelectID(scene.options, this);
    task.active = scene.options?.activeObject === this;
    task.highlight = NO_HIGHLIGHT;
    scene.addMeshTask(task);
  }
}

/** Unlike the node's own `clone`, keeps the joints, without which skinned meshes would be exported stiff. */
function cloneWithJoints(node: GeometryBake): GeometryBake {
  const clone = new GeometryBake(
    node.originalLo,
    node.name,
    node.vGeometry,
    node.instanceIdExtension,
    node.matrix.clone(),
    node.hiddenMatrix?.clone(),
    node.objectWithMaterial,
    node.jointIDs,
    node.jointInverseBindMatrices,
  );
  return clone.adopt(node.children.map(cloneWithJoints));
}
