/*
 * Keeps a position in the scene and reports whether it is hidden. While the object is visible,
 * each collection of render tasks submits its world position for a visibility test, whose answer
 * comes back through a callback and leaves as a signal. Rotation and scale are fixed: their
 * setters do nothing, and their getters return identity values.
 */
import { type Box3, Euler, type Matrix4, Quaternion, Vector3 } from "../../core/math";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { Signal } from "../../core/signal";
import { Plugin } from "../../scene/plugin/plugin";
import type { ObjectStats } from "../../scene/plugin/pluginBakes";
import { readLocalMatrix } from "../../scene/plugin/pluginMatrices";
import type { RenderCollector } from "../../scene/sceneServices";
import { HotspotSettings } from "./hotspotSettings";

export interface BehindReport {
  readonly self: Hotspot;
  readonly behind: boolean;
  /** Overrides the opacity of the settings. */
  readonly fade?: number;
}

/** A point that the viewer marks with a flat image over the canvas. It has a position, but no rotation or scale. */
export class Hotspot extends Plugin<HotspotSettings> {
  override type: string = sceneObjects.HOTSPOT;
  /** Emits once per rendered frame, a little later, whether geometry hides the point. */
  readonly sigBehindObject = new Signal<BehindReport>();

  constructor(
    settings = new HotspotSettings(),
    name: string = sceneObjectsUiNames.HOTSPOT,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(id, name, settings, instanceId);
  }

  /**
   * Ignoring the call keeps stored or copied scales from having an effect. The rotation setters
   * below do the same.
   */
  override setScale(): void {}

  /**
   * A new vector for each call, so a caller may change the result without affecting the hotspot.
   */
  override getScale(): Vector3 {
    return new Vector3(1, 1, 1);
  }

  override setOrientation(): void {}

  override setQuaternion(): void {}

  override getQuaternion(): Quaternion {
    return new Quaternion();
  }

  override setEuler(): void {}

  override getEuler(): Euler {
    return new Euler();
  }

  override copy(other: Hotspot): void {
    super.copy(other);
    this.settings.copy(other.settings);
  }

  /** The clone shares the settings. */
  clone(): Hotspot {
    const clone = new Hotspot(this.settings);
    clone.copy(this);
    return clone;
  }

  override canHaveMaterial(): boolean {
    return false;
  }

  override getStats(): ObjectStats {
    return [0, 0, 0, 0];
  }

  /**
   * The point doesn't extend the bounds, so the box comes back as it was given.
   */
  getBBox(box: Box3): Box3 {
    return box;
  }

  override collectRenderTasks(scene: RenderCollector, parentTransformation: Matrix4): void {
    if (!this.isEffectivelyVisible()) return;
    // Only the translation of the local matrix counts. The parent's matrix then takes the point to
    // world space, so a parent's rotation and scale do move it.
    const point = new Vector3().setFromMatrixPosition(readLocalMatrix(this));
    scene.addVisibilityTest(point.applyMatrix4(parentTransformation), this.reportVisibility);
  }

  override initWithBakingPosition(): boolean {
    return false;
  }

  /**
   * An arrow function, because it is passed on as a bare callback and must keep its `this`. It
   * sets no `fade`, so the opacity of the settings applies.
   */
  private readonly reportVisibility = (isVisible: boolean): void => {
    this.sigBehindObject.emit({ self: this, behind: !isVisible });
  };
}
