import type { BakedShape, GeometryBake } from "../../core/model/geometryBake";
import { sceneObjects } from "../../core/model/sceneObjects";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialPBR } from "../../materials/materialPbr";
import type { MeshTask } from "../../scene/meshTask";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import type { RenderCollector } from "../../scene/sceneServices";
import type { QeltTexture } from "../../textures/qeltTexture";
import { PrimitiveSquarePlane } from "./primitiveSquarePlane";
import { SquarePlaneSettings } from "./squarePlaneSettings";

export function defaultShadowPlaneSettings(): SquarePlaneSettings {
  const settings = new SquarePlaneSettings();
  settings.width *= 8;
  settings.depth *= 8;
  settings.widthSegments = settings.depthSegments = 10;
  settings.roundnessEnabled = false;
  return settings;
}

/** A plane that shows only the shadows on it: live ones or, once it is baked, those of its light map. */
export class PrimitiveShadowPlane extends PrimitiveSquarePlane {
  override type: string = sceneObjects.SHADOW_PLANE;
  private readonly levels = { blackPoint: 0, whitePoint: 1 };
  private isBaked = false;
  /** The material's light map, while the plane shows live shadows. */
  private storedLightMap: QeltTexture | null = null;

  constructor(
    settings = defaultShadowPlaneSettings(),
    name = "Shadow Plane",
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, name, id, instanceId);
    const material = new MaterialPBR();
    material.setAsDefaultShadowCatcher();
    this.setActiveMaterial(null, material);
  }

  get baked(): boolean {
    return this.isBaked;
  }

  /** Moves the light map into the material, or out of it. */
  set baked(baked: boolean) {
    if (baked === this.isBaked) return;
    this.isBaked = baked;
    const slot = this.getPbrMaterial()?.lightmapConfig;
    if (slot) {
      if (!baked) this.storedLightMap = slot.texture ?? this.storedLightMap;
      slot.texture = baked ? (this.storedLightMap ?? slot.texture) : null;
    }
    this.emitChange(PluginChangeType.SHADOW_PLANE);
  }

  /** The level of the light map that shows as black. */
  get blackPoint(): number {
    return this.levels.blackPoint;
  }

  set blackPoint(level: number) {
    this.setLevel("blackPoint", level);
  }

  get whitePoint(): number {
    return this.levels.whitePoint;
  }

  set whitePoint(level: number) {
    this.setLevel("whitePoint", level);
  }

  /** Marks the plane as baked, but leaves the light map where it is. */
  private setLevel(name: keyof typeof this.levels, level: number): void {
    if (level === this.levels[name]) return;
    this.levels[name] = level;
    this.isBaked = true;
    this.emitChange(PluginChangeType.SHADOW_PLANE);
  }

  private getPbrMaterial(): MaterialPBR | null {
    const material = this.getActiveMaterial();
    return material instanceof MaterialPBR ? material : null;
  }

  override isBakable(): boolean {
    return false;
  }

  /** Never a decal. */
  override getActiveGeometry(): QeltBufferGeometry {
    return this.geometry;
  }

  override createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    return super.createBakedGeometries({ ...settings, enforceClone: true });
  }

  protected override submitTask(scene: RenderCollector, task: MeshTask): void {
    const material = this.getPbrMaterial();
    const hasLightMap = material?.lightmapEnabled && material.lightmapConfig.texture;
    if (!(hasLightMap && scene.addBakedShadowCatcher(task, material, this.levels))) scene.addMeshTask(task);
  }
}
