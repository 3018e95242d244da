import type { Matrix4 } from "../../core/math";
import type { BakedShape, GeometryBake } from "../../core/model/geometryBake";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { STATE_OBJECT_SWITCHER_FIELDS } from "../../core/model/stateFields";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { Camera } from "../cameras/camera";
import { createContainerBake } from "../plugin/createContainerBake";
import type { Plugin } from "../plugin/plugin";
import type { BakeSettings } from "../plugin/pluginBakes";
import { PluginChangeType } from "../plugin/pluginEnums";
import { getMatrixBelow } from "../plugin/pluginMatrices";
import type { StatePair } from "../plugin/pluginStates";
import type { StateValue } from "../plugin/state";
import { hasReflections } from "../reflections";
import type { ReflectionSelection, RenderCollector } from "../sceneServices";
import { EmptyObject } from "./emptyObject";

const { ACTIVE_CHILD_ID } = STATE_OBJECT_SWITCHER_FIELDS;
const { OBJECT_SWITCHER } = PluginChangeType;

/** A group of variants, of which only the active one is visible. */
export class ObjectSwitcher extends EmptyObject {
  override type: string = sceneObjects.OBJECT_SWITCHER;
  /** May match no child; then no variant is visible. */
  private activeChildId: string | null = "";

  constructor(
    name: string = sceneObjectsUiNames.OBJECT_SWITCHER,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(name, id, undefined, instanceId);
  }

  /** The first variant of the clone is active. */
  override clone(): ObjectSwitcher {
    const clone = new ObjectSwitcher();
    clone.copy(this);
    return clone;
  }

  override isBakable(): boolean {
    return false;
  }

  /** Inactive variants are invisible, regardless of their own flag. */
  override isEffectivelyVisible(queryingChild: Plugin | null = null): boolean {
    const isActive = queryingChild === null || queryingChild.databaseId === this.activeChildId;
    return isActive && super.isEffectivelyVisible();
  }

  // The active child

  getActiveChildId(): string | null {
    return this.activeChildId;
  }

  getActiveChild(): Plugin | null {
    return this.children.find(({ databaseId }) => databaseId === this.activeChildId) ?? null;
  }

  setActiveChildId(childId: string | null): void {
    const isChanged = childId !== this.activeChildId;
    this.activeChildId = childId;
    this.ensureActiveSubtreeBaked();
    if (isChanged) this.emitChange(OBJECT_SWITCHER, { activeObjectChanged: true });
  }

  /** Has everything in the active variant computed, so that it can be shown at once. */
  ensureActiveSubtreeBaked(): void {
    const child = this.getActiveChild();
    if (child === null) return;
    this.childrenThatNeedUpdate.add(child);
    // What can't be built, such as a damaged drawing, reports that itself.
    void Promise.allSettled(child.getChildrenAndThisRecursive().map((object) => object.waitTillReady(true)));
    this.updateOrigGeometries();
    this.updateOperationResult();
  }

  /** The last camera in the active variant, which viewers look through. */
  getCameraForActiveChild(): Camera | null {
    const objects = this.getActiveChild()?.getChildrenAndThisRecursive() ?? [];
    return (objects.findLast((object) => object.getType() === sceneObjects.CAMERA) ?? null) as Camera | null;
  }

  /** The child is visible whenever it is active; the first child becomes active at once. */
  override setChild(child: Plugin, insertBefore: Plugin | null = null): void {
    super.setChild(child, insertBefore);
    child.setVisible(true);
    if (this.activeChildId) this.updateOrigGeometries();
    else this.setActiveChildId(child.databaseId);
    this.emitChange(OBJECT_SWITCHER);
  }

  /** When the active child is removed, the first remaining one becomes active. */
  override unsetChildren(children: readonly Plugin[] = this.children): void {
    super.unsetChildren(children);
    if (this.getActiveChild() === null) this.setActiveChildId(this.children[0]?.databaseId ?? null);
    this.emitChange(OBJECT_SWITCHER);
  }

  override rememberRole(): () => void {
    const { activeChildId } = this;
    return () => {
      if (activeChildId !== this.activeChildId) this.setActiveChildId(activeChildId);
    };
  }

  // State fields

  override getCurrentStatePairs(isAnimationMode: boolean): StatePair[] {
    const pairs = super.getCurrentStatePairs(isAnimationMode);
    return isAnimationMode ? pairs : [...pairs, [ACTIVE_CHILD_ID, this.activeChildId]];
  }

  override setStateField(key: string, value: StateValue): void {
    if (key === ACTIVE_CHILD_ID) this.setActiveChildId(value as string | null);
    else super.setStateField(key, value);
  }

  override getStateField(key: string, getValue?: boolean): StateValue {
    return key === ACTIVE_CHILD_ID ? this.activeChildId : super.getStateField(key, getValue);
  }

  // The visible children

  override getAllMaterialsRecursive(onlyEffectivelyVisible = false): MaterialInterface[] {
    if (!onlyEffectivelyVisible) return super.getAllMaterialsRecursive();
    if (!this.isEffectivelyVisible()) return [];
    return this.getActiveChild()?.getAllMaterialsRecursive(true) ?? [];
  }

  /** The UV projection applies to drawing only, not to bakes. */
  override createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    return createContainerBake(
      this,
      settings.exportAll ? this.children : this.getPassThroughChildren(),
      settings,
    );
  }

  override getPassThroughChildren(): Plugin[] {
    const child = this.getActiveChild();
    return child === null ? [] : [child];
  }

  override collectRenderTasksInternal(
    scene: RenderCollector,
    parentMatrix: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    if (!this.hasAnyUVProjection()) {
      this.passThroughRenderTasks(scene, parentMatrix, ssr);
      return;
    }
    const worldMatrix = getMatrixBelow(parentMatrix, this);
    for (const child of this.getPassThroughChildren()) {
      this.addUvProjectedChildMeshTasks(child, scene, worldMatrix, () => hasReflections(this, ssr));
    }
  }

  override collectGeometryInstanceIdsInternal(ids: Set<string>): void {
    if (!this.hasAnyUVProjection()) {
      this.passThroughGeometryInstanceIds(ids);
      return;
    }
    for (const child of this.getPassThroughChildren()) this.collectUvProjectedGeometryInstanceIds(child, ids);
  }
}
