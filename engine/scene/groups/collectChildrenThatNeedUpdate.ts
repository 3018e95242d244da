import { type Box3, Matrix4 } from "../../core/math";
import type { BakedShape, GeometryBake } from "../../core/model/geometryBake";
import type { LibraryObject } from "../../core/model/libraryObject";
import { ObjectNode } from "../../core/model/objectNode";
import { MeshObject } from "../meshes/meshObject";
import type { Plugin, PluginChange } from "../plugin/plugin";
import type { BakeSettings } from "../plugin/pluginBakes";
import { PluginChangeType } from "../plugin/pluginEnums";
import { getMatrixBelow } from "../plugin/pluginMatrices";
import type { PluginSettings } from "../plugin/pluginSettings";
import { getSelectionBelow } from "../reflections";
import type { ReflectionSelection, RenderCollector } from "../sceneServices";

/** Changes that leave the geometry of an object as it is. */
const IGNORED_CHANGES: ReadonlySet<PluginChangeType | null> = new Set([
  PluginChangeType.NAME,
  PluginChangeType.LOCKED,
  PluginChangeType.EXPAND,
  PluginChangeType.MATERIAL,
  PluginChangeType.RENDERING_TYPE,
  PluginChangeType.ROTATION_TYPE,
  PluginChangeType.CAMERA_SAFE_FRAME,
  PluginChangeType.COMMENT_ADD,
  PluginChangeType.COMMENT_UPDATE,
  PluginChangeType.COMMENT_REMOVE,
]);

/**
 * The base of operators: objects that draw, measure and bake a result computed from their children.
 *
 * Changes only queue the child they happened in. The result is computed when it is next needed and the operator is visible,
 * in two steps that each kind supplies: taking the geometry of the queued children, and computing from what was taken.
 * An operator that is turned off passes its children through unchanged.
 */
export abstract class CollectChildrenThatNeedUpdate<
  Settings extends PluginSettings | null = PluginSettings | null,
> extends MeshObject<Settings> {
  /** The direct children whose geometry has to be taken again. */
  readonly childrenThatNeedUpdate = new Set<Plugin>();
  firstShowBakeComplete = false;

  // What each kind supplies

  /**
   * Takes the baked geometry of the queued children and empties the queue. When hidden geometry is taken too, the queue
   * stays, so that the next result leaves it out again. Baking a child can queue it: the queue is emptied last.
   */
  abstract updateOrigGeometries(ignoreVisibility?: boolean): void;
  /** Recomputes the result when its inputs have changed. */
  abstract updateOperationResult(): void;
  abstract override createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[];
  abstract collectRenderTasksInternal(
    scene: RenderCollector,
    parentMatrix: Matrix4,
    ssr: ReflectionSelection | null,
  ): void;
  abstract collectGeometryInstanceIdsInternal(ids: Set<string>): void;
  abstract getBBoxInternal(bbox: Box3, matrix: Matrix4): Box3;

  /** Whether there is a result that can be kept. */
  hasStoredBake(): boolean {
    return true;
  }

  /** Whether the result replaces the children's geometry in statistics. */
  canModifyChildren(): boolean {
    return false;
  }

  // Children

  override canHaveChildren(): boolean {
    return true;
  }

  override unsetChildren(children: readonly Plugin[] = this.children): void {
    for (const child of children) this.childrenThatNeedUpdate.delete(child);
    super.unsetChildren(children);
  }

  override childChangedCallback(change: PluginChange): void {
    super.childChangedCallback(change);
    if (this.ignoreChange(change)) return;
    const child = change.self.findParentAndThis(({ parent }) => parent === this);
    if (child !== null) this.childrenThatNeedUpdate.add(child);
  }

  ignoreChange({ self, type }: PluginChange): boolean {
    if (type === PluginChangeType.TEXTURE_PROJECTION) return self.hasAnyUVProjection();
    return IGNORED_CHANGES.has(type);
  }

  /** Queues the children that bake differently when visibility is ignored. */
  queueChildrenWithHiddenDescendants(): void {
    for (const child of this.children) {
      const hidden = child.findChildAndThis((object) => !object.isEffectivelyVisible());
      if (hidden !== null) this.childrenThatNeedUpdate.add(child);
    }
  }

  /** Queues all children when nothing is queued and there is no complete result yet, or always with `force`. */
  seedChildrenForFirstShowBake(force = false): void {
    if (this.childrenThatNeedUpdate.size > 0) return;
    if (!force && this.firstShowBakeComplete && this.hasStoredBake()) return;
    this.firstShowBakeComplete = true;
    for (const child of this.children) this.childrenThatNeedUpdate.add(child);
  }

  // Result

  override async waitTillReady(ignoreVisibility = false): Promise<void> {
    if (ignoreVisibility) {
      this.queueChildrenWithHiddenDescendants();
      this.seedChildrenForFirstShowBake(true);
    }
    this.updateResult(ignoreVisibility);
  }

  updateResult(ignoreVisibility = false): void {
    if (!ignoreVisibility && !this.isEffectivelyVisible()) return;
    this.seedChildrenForFirstShowBake();
    this.updateOrigGeometries(ignoreVisibility);
    this.updateOperationResult();
  }

  override onUpdateUVProjection(): void {
    this.updateResult();
  }

  override getBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    const { ignoreVisibility } = settings;
    if (!ignoreVisibility && !this.isEffectivelyVisible()) return [];
    if (!this.isTurnedOn()) return this.getChildrenBakedGeometries(settings);
    if (ignoreVisibility) this.queueChildrenWithHiddenDescendants();
    this.updateResult(ignoreVisibility);
    return this.createBakedGeometries(settings);
  }

  /** Hidden children count too. */
  override getBBox(bbox: Box3, matrix = new Matrix4()): Box3 {
    if (!this.isVisible()) return bbox;
    if (!this.isTurnedOn()) return this.getChildrenBBox(bbox, matrix);
    this.updateResult();
    return this.getBBoxInternal(bbox, matrix);
  }

  protected getChildrenBBox(bbox: Box3, matrix: Matrix4): Box3 {
    for (const child of this.children) child.getBBox(bbox, child.getLocalMatrix().premultiply(matrix));
    return bbox;
  }

  // Drawing

  /** If the operator is visible, runs `passThrough` when it is turned off, else `collect` on an updated result. */
  whenReadyToCollect(passThrough: () => void, collect: () => void): void {
    if (!this.isEffectivelyVisible()) return;
    if (!this.isTurnedOn()) {
      passThrough();
      return;
    }
    this.updateResult();
    collect();
  }

  override collectRenderTasks(
    scene: RenderCollector,
    parentMatrix: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    this.whenReadyToCollect(
      () => this.passThroughRenderTasks(scene, parentMatrix, ssr),
      () => this.collectRenderTasksInternal(scene, parentMatrix, ssr),
    );
  }

  override collectGeometryInstanceIds(ids: Set<string>): void {
    this.whenReadyToCollect(
      () => this.passThroughGeometryInstanceIds(ids),
      () => this.collectGeometryInstanceIdsInternal(ids),
    );
  }

  /** The children that are drawn as they are. */
  getPassThroughChildren(): Plugin[] {
    return this.children;
  }

  passThroughRenderTasks(
    scene: RenderCollector,
    parentMatrix: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    const worldMatrix = getMatrixBelow(parentMatrix, this);
    const childrenSsr = getSelectionBelow(this, ssr);
    for (const child of this.getPassThroughChildren()) {
      child.collectRenderTasks(scene, worldMatrix, childrenSsr);
    }
  }

  protected passThroughGeometryInstanceIds(ids: Set<string>): void {
    for (const child of this.getPassThroughChildren()) child.collectGeometryInstanceIds(ids);
  }

  /** Whose view type, materials and ids count for what the operator draws of its children. */
  asUvProjectedChildRenderHost(): MeshObject {
    return this;
  }

  /** Whether the selection holds the object or one of its ancestors below `end`. */
  isSsrEnabled(object: LibraryObject, end: LibraryObject, ssr: ReflectionSelection): boolean {
    let node: LibraryObject | null = object;
    while (node !== null && node !== end) {
      if (ssr.contains(node)) return true;
      node = node instanceof ObjectNode ? node.parent : null;
    }
    return false;
  }
}
