import { Signal } from "../../core/signal";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { Plugin } from "../../scene/plugin/plugin";
import type { UV1Library } from "../../scene/sceneServices";
import { GeometryUV1Data } from "./geometryUV1Data";

export type FilledUV1Data = { getUVs(): Float32Array } & GeometryUV1Data;

/** A geometry instance id starts with the id of its object. */
const OBJECT_ID_LENGTH = 36;

/** The baked second UV sets of a scene, by geometry instance and by material. */
export class UV1DataLibrary implements UV1Library {
  readonly sigGeometryUV1DataAdded = new Signal<GeometryUV1Data>();
  /** Emits while the data is still in the library. */
  readonly sigGeometryUV1DataRemoved = new Signal<GeometryUV1Data>();
  private readonly byMaterial = new Map<MaterialInterface, Set<GeometryUV1Data>>();
  private readonly byGeometry = new Map<string, GeometryUV1Data>();
  private readonly byDatabaseId = new Map<string, GeometryUV1Data>();

  constructor(private readonly library: { getById(id: string): Plugin | null }) {}

  /** Former data of the same geometry instance stays listed under its material. */
  add(data: GeometryUV1Data): void {
    this.byMaterial.set(data.material, (this.byMaterial.get(data.material) ?? new Set()).add(data));
    this.byGeometry.set(data.getGeometryInstanceId(), data);
    this.byDatabaseId.set(data.databaseId, data);
    this.sigGeometryUV1DataAdded.emit(data);
  }

  remove(data: GeometryUV1Data): void {
    this.sigGeometryUV1DataRemoved.emit(data);
    this.byMaterial.get(data.material)?.delete(data);
    this.byGeometry.delete(data.getGeometryInstanceId());
    this.byDatabaseId.delete(data.databaseId);
  }

  /** Gives the material data for exactly these geometry instances. New data has no UVs until `setUV1`. */
  prepareNewUV1s(material: MaterialInterface, geometryInstanceIds: ReadonlySet<string>): void {
    for (const data of this.getAllUV1Data(material).reverse()) {
      if (!geometryInstanceIds.has(data.getGeometryInstanceId())) this.remove(data);
    }
    for (const id of geometryInstanceIds) {
      const former = this.byGeometry.get(id);
      if (former?.material === material) continue;
      if (former) this.remove(former);
      const [plugin, extension] = former
        ? [former.originalPlugin, former.instanceIdExtension]
        : this.geometryInstanceIdToPluginAndExt(id);
      if (plugin) this.add(new GeometryUV1Data(material, plugin, extension, null));
    }
  }

  removeUV1s(material: MaterialInterface): void {
    for (const data of this.getAllUV1Data(material)) this.remove(data);
    this.byMaterial.delete(material);
  }

  getAllUV1Data(material: MaterialInterface): GeometryUV1Data[] {
    return [...(this.byMaterial.get(material) ?? [])];
  }

  getAll(): GeometryUV1Data[] {
    return [...this.byGeometry.values()];
  }

  hasDatabaseId(id: string): boolean {
    const data = this.byDatabaseId.get(id);
    return data !== undefined && this.byGeometry.get(data.getGeometryInstanceId()) === data;
  }

  setUV1(geometryInstanceId: string, uvs: Float32Array): void {
    this.byGeometry.get(geometryInstanceId)?.setUVs(uvs);
  }

  /** With `tryBaseId`, a copy that an operator made finds the data of its original. */
  getUV1Data(geometryInstanceId: string, tryBaseId = false): FilledUV1Data | null {
    if (this.byGeometry.size === 0) return null; // asked for every mesh of every frame
    let data = this.byGeometry.get(geometryInstanceId);
    if (!data && tryBaseId) {
      const end = geometryInstanceId.indexOf(":");
      if (end >= 0) data = this.byGeometry.get(geometryInstanceId.slice(0, end));
    }
    return data?.getUVs()?.length ? (data as FilledUV1Data) : null;
  }

  /** Hands all data of one object over to another. */
  replaceObjectId(oldObject: { readonly databaseId: string }, newObject: Plugin): void {
    for (const [id, data] of [...this.byGeometry]) {
      if (!id.startsWith(oldObject.databaseId)) continue;
      this.byGeometry.delete(id);
      data.originalPlugin = newObject;
      this.byGeometry.set(data.getGeometryInstanceId(), data);
    }
  }

  clear(): void {
    for (const data of this.getAll()) this.sigGeometryUV1DataRemoved.emit(data);
    this.byMaterial.clear();
    this.byGeometry.clear();
    this.byDatabaseId.clear();
  }

  geometryInstanceIdToPluginAndExt(id: string): [plugin: Plugin | null, extension: string] {
    return [this.library.getById(id.slice(0, OBJECT_ID_LENGTH)), id.slice(OBJECT_ID_LENGTH)];
  }
}
