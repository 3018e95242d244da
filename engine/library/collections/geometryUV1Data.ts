import { Signal } from "../../core/signal";
import { getUuidV4String } from "../../core/uuid";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { Plugin } from "../../scene/plugin/plugin";

export const GeometryUV1DataChangeType = { DEFAULT: 0, ADD: 1, REMOVE: 2, UVS: 3 } as const;
export type GeometryUV1DataChangeType =
  (typeof GeometryUV1DataChangeType)[keyof typeof GeometryUV1DataChangeType];

export interface GeometryUV1DataChange {
  readonly self: GeometryUV1Data;
  readonly type: GeometryUV1DataChangeType;
}

/** The baked second UV set of one geometry instance, for the light map and occlusion map of a material. */
export class GeometryUV1Data {
  readonly databaseId: string;
  readonly instanceId: string;
  readonly sigChange = new Signal<GeometryUV1DataChange>();
  private revision = 1;

  constructor(
    readonly material: MaterialInterface,
    private plugin: Plugin,
    /** Empty for the object's own geometry; operators that multiply geometry append parts that start with ":". */
    readonly instanceIdExtension: string,
    /** Two numbers per triangle corner. */
    private uvs: Float32Array | null,
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    this.databaseId = databaseId || getUuidV4String();
    this.instanceId = instanceId || getUuidV4String();
  }

  /** The object that produced the geometry. */
  get originalPlugin(): Plugin {
    return this.plugin;
  }

  set originalPlugin(plugin: Plugin) {
    if (plugin === this.plugin) return;
    this.plugin = plugin;
    this.sigChange.emit({ self: this, type: GeometryUV1DataChangeType.DEFAULT });
  }

  getGeometryInstanceId(): string {
    return this.plugin.databaseId + this.instanceIdExtension;
  }

  getDatabaseId(): string {
    return this.databaseId;
  }

  getInstanceId(): string {
    return this.instanceId;
  }

  getRevision(): number {
    return this.revision;
  }

  getUVs(): Float32Array | null {
    return this.uvs;
  }

  /** Emits even for the same array, whose content may have changed. */
  setUVs(uvs: Float32Array | null): void {
    this.uvs = uvs;
    this.revision++;
    this.sigChange.emit({ self: this, type: GeometryUV1DataChangeType.UVS });
  }
}
