/*
 * Hands a clipping plane to the renderer while it is visible, together with the material of its
 * cap and the ids of the geometry it cuts. The matrix comes from the object and its parent, the
 * rest from the settings. It adds nothing to a bounding box.
 */
import type { Box3, Matrix4 } from "../../core/math";
import { sceneObjects } from "../../core/model/sceneObjects";
import { MaterialPBR } from "../../materials/materialPbr";
import { Plugin } from "../../scene/plugin/plugin";
import type { RenderCollector } from "../../scene/sceneServices";
import { ClippingPlaneSettings } from "./clippingPlaneSettings";

/** Cuts away what lies on its +z side, and caps the cut. It has no geometry of its own. */
export class ClippingPlane extends Plugin<ClippingPlaneSettings> {
  override type: string = sceneObjects.CLIPPING_PLANE;

  constructor(
    settings = new ClippingPlaneSettings(),
    name = "Clipping Plane",
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(id, name, settings, instanceId);
  }

  /** The clone shares the settings. */
  clone(): ClippingPlane {
    const clone = new ClippingPlane(this.settings);
    clone.copy(this);
    return clone;
  }

  override collectRenderTasks(scene: RenderCollector, parentTransformation: Matrix4): void {
    if (!this.isEffectivelyVisible()) return;
    let cap: MaterialPBR | null = null;
    if (!this.settings.useTargetMaterial) {
      const material = this.getActiveMaterial();
      // Without a PBR material of its own the plane is left out altogether, so it doesn't cut
      // either.
      if (!(material instanceof MaterialPBR)) return;
      cap = material;
    }
    scene.addClippingPlane(this.getLocalMatrix().premultiply(parentTransformation), cap, this.getTargetIds());
  }

  getTargetSelection(): ClippingPlaneSettings["targetSelection"] {
    return this.settings.targetSelection;
  }

  getBBox(box: Box3): Box3 {
    return box;
  }

  /**
   * Null means that everything is cut, while an empty list means that the targets gave no ids. The
   * set drops an id that several targets report.
   */
  private getTargetIds(): string[] | null {
    const target = this.getTargetSelection();
    if (target === null) return null;
    const ids = new Set<string>();
    for (const object of target instanceof Plugin ? [target] : target.getObjects())
      object.collectGeometryInstanceIds(ids);
    return [...ids];
  }
}
