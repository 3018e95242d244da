import type { MeshObject } from "../../scene/meshes/meshObject";

/** The part of their settings that all meshes store alike. */
export interface MeshCommonRecord {
  /** Never read: scenes open textured. */
  readonly viewType?: number;
  readonly smoothThreshold?: number;
}

export function serializeMeshCommon(object: MeshObject): MeshCommonRecord {
  return { viewType: object.getCurrentViewType(), smoothThreshold: object.getSmoothThreshold() };
}

export function deserializeMeshCommon(object: MeshObject, record?: MeshCommonRecord | null): void {
  if (typeof record?.smoothThreshold === "number") object.setSmoothThreshold(record.smoothThreshold);
}
