import { Signal } from "../../core/signal";
import { getOrAdd } from "../../core/values/getOrAdd";
import { OrderedMap } from "../../core/values/orderedMap";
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
  /** The keys of each map are in the order of a save. */
  private readonly materialMap = new Map<MaterialInterface, OrderedMap<GeometryUV1Data, null>>();
  private readonly geometryInstanceMap = new OrderedMap<string, GeometryUV1Data>();
  private readonly byDatabaseId = new Map<string, GeometryUV1Data>();

  constructor(private readonly library: { getById(id: string): Plugin | null }) {}

  /** Former data of the same geometry instance stays listed under its material. */
  add(data: GeometryUV1Data): void {
    this.insert(data, null, null);
  }

  /** Returns a step that adds the data again where it is. */
  rememberPlace(data: GeometryUV1Data): () => void {
    const next = this.geometryInstanceMap.getNext(data.getGeometryInstanceId());
    const nextOfMaterial = this.materialMap.get(data.material)?.getNext(data) ?? null;
    return () => this.insert(data, next, nextOfMaterial);
  }

  private insert(data: GeometryUV1Data, next: string | null, nextOfMaterial: GeometryUV1Data | null): void {
    getOrAdd(this.materialMap, data.material, () => new OrderedMap()).insert(data, null, nextOfMaterial);
    this.geometryInstanceMap.insert(data.getGeometryInstanceId(), data, next);
    this.byDatabaseId.set(data.databaseId, data);
    this.sigGeometryUV1DataAdded.emit(data);
  }

  remove(data: GeometryUV1Data): void {
    this.sigGeometryUV1DataRemoved.emit(data);
    this.materialMap.get(data.material)?.delete(data);
    this.geometryInstanceMap.delete(data.getGeometryInstanceId());
    this.byDatabaseId.delete(data.databaseId);
  }

  /** Gives the material data for exactly these geometry instances. New data has no UVs until `setUV1`. */
  prepareNewUV1s(material: MaterialInterface, geometryInstanceIds: ReadonlySet<string>): void {
    for (const data of this.getAllUV1Data(material).reverse()) {
      if (!geometryInstanceIds.has(data.getGeometryInstanceId())) this.remove(data);
    }
    for (const id of geometryInstanceIds) {
      const former = this.geometryInstanceMap.get(id);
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
    this.materialMap.delete(material);
  }

  getAllUV1Data(material: MaterialInterface): GeometryUV1Data[] {
    return [...(this.materialMap.get(material)?.keys() ?? [])];
  }

  getAll(): GeometryUV1Data[] {
    return [...this.geometryInstanceMap.values()];
  }

  getById(id: string): GeometryUV1Data | null {
    const data = this.byDatabaseId.get(id);
    return data && this.geometryInstanceMap.get(data.getGeometryInstanceId()) === data ? data : null;
  }

  setUV1(geometryInstanceId: string, uvs: Float32Array): void {
    this.geometryInstanceMap.get(geometryInstanceId)?.setUVs(uvs);
  }

  /** With `tryBaseId`, a copy that an operator made finds the data of its original. */
  getUV1Data(geometryInstanceId: string, tryBaseId = false): FilledUV1Data | null {
    if (this.geometryInstanceMap.size === 0) return null; // asked for every mesh of every frame
    let data = this.geometryInstanceMap.get(geometryInstanceId);
    if (!data && tryBaseId) {
      const end = geometryInstanceId.indexOf(":");
      if (end >= 0) data = this.geometryInstanceMap.get(geometryInstanceId.slice(0, end));
    }
    return data?.getUVs()?.length ? (data as FilledUV1Data) : null;
  }

  /** Hands all data of one object over to another. */
  replaceObjectId(oldObject: { readonly databaseId: string }, newObject: Plugin): void {
    for (const [id, data] of [...this.geometryInstanceMap]) {
      if (!id.startsWith(oldObject.databaseId)) continue;
      this.geometryInstanceMap.delete(id);
      data.originalPlugin = newObject;
      this.geometryInstanceMap.set(data.getGeometryInstanceId(), data);
    }
  }

  clear(): void {
    for (const data of this.getAll()) this.sigGeometryUV1DataRemoved.emit(data);
    this.materialMap.clear();
    this.geometryInstanceMap.clear();
    this.byDatabaseId.clear();
  }

  geometryInstanceIdToPluginAndExt(id: string): [plugin: Plugin | null, extension: string] {
    return [this.library.getById(id.slice(0, OBJECT_ID_LENGTH)), id.slice(OBJECT_ID_LENGTH)];
  }
}
