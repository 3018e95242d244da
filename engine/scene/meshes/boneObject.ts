import { type Box3, type Matrix4, Vector3 } from "../../core/math";
import type { BakedShape, GeometryBake } from "../../core/model/geometryBake";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { createContainerBake } from "../plugin/createContainerBake";
import { Plugin } from "../plugin/plugin";
import type { BakeSettings } from "../plugin/pluginBakes";
import { getMatrixBelow } from "../plugin/pluginMatrices";
import { PluginSettings } from "../plugin/pluginSettings";
import type { ReflectionSelection, RenderCollector } from "../sceneServices";

/** Bones have no settings, so all of these are equal. */
export class BoneSettings extends PluginSettings {
  clone(): BoneSettings {
    return new BoneSettings();
  }

  copy(_other: BoneSettings): void {}

  equals(_other: BoneSettings): boolean {
    return true;
  }
}

/** A joint of a skeleton. It shows nothing itself: skinned meshes, wherever they are in the tree, follow its moves. */
export class BoneObject extends Plugin<BoneSettings> {
  override type: string = sceneObjects.BONE;

  constructor(
    name: string = sceneObjectsUiNames.BONE,
    id?: string | null,
    settings = new BoneSettings(),
    instanceId?: string | null,
  ) {
    super(id, name, settings, instanceId);
  }

  clone(): BoneObject {
    const clone = new BoneObject();
    clone.copy(this);
    return clone;
  }

  override canHaveMaterial(): boolean {
    return false;
  }

  override canHaveChildren(): boolean {
    return true;
  }

  // The skins that follow a bone would be left behind by its pivot.

  override canResetPivot(): boolean {
    return false;
  }

  override bakeScale(): void {}

  override bakePosition(): void {}

  override bakeOrientation(): void {}

  // Edits of many objects treat bones like meshes.

  setSmoothNormals(): void {}

  setSmoothThreshold(_value: number): void {}

  /** Only the bone's position. */
  getBBox(bbox: Box3, matrix?: Matrix4): Box3 {
    const origin = new Vector3();
    return bbox.expandByPoint(matrix ? origin.applyMatrix4(matrix) : origin);
  }

  override collectRenderTasks(
    scene: RenderCollector,
    parentTransformation: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    if (this.children.length === 0) return;
    const worldMatrix = getMatrixBelow(parentTransformation, this);
    for (const child of this.children) child.collectRenderTasks(scene, worldMatrix, ssr);
  }

  override createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    return createContainerBake(this, this.children, settings);
  }
}
