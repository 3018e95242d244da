import { type Matrix4, Quaternion, Vector3 } from "../../core/math";
import { equals } from "../../core/values/plainValues";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { Plugin } from "../plugin/plugin";
import { PluginChangeType } from "../plugin/pluginEnums";
import { applyPackedUVs } from "./uv0Packing";
import { projectUVs } from "./uv0Projectors";

export const ProjectionType = {
  Plane: "plane",
  Box: "box",
  Sphere: "sphere",
  Cylinder: "cylinder",
  /** All geometries side by side, so that one texture can cover them without overlap. */
  Packed: "packed",
} as const;
export type ProjectionType = (typeof ProjectionType)[keyof typeof ProjectionType];

/** Only kept for editors: projecting needs nothing but the placement. */
export const ProjectionAxis = { x: "x", y: "-y", z: "z", zBox: "zBox" } as const;
export type ProjectionAxis = (typeof ProjectionAxis)[keyof typeof ProjectionAxis];

/** Where a projection is in its object's space, and how large. */
export interface ProjectionTransform {
  readonly position: Vector3;
  readonly orientation: Quaternion;
  readonly scale: Vector3;
}

export interface UnwrappingAndPacking {
  /** The UVs have to be computed again. */
  readonly requestedUpdate?: boolean;
  /** Whether the UVs come from the unwrapping module instead of a packed box projection. */
  readonly newUnwrapper?: boolean;
  /** The size of the texture in pixels. */
  readonly resolution?: number;
}

/** How an object writes the first UV set of its geometries. */
export interface UV0Projection {
  readonly type: ProjectionType;
  readonly align: ProjectionAxis;
  /** May be empty, as in some stored projects. */
  transform?: Partial<ProjectionTransform> | null;
  unwrappingAndPacking?: UnwrappingAndPacking | null;
}

export interface UVProjectionTarget {
  /** Changed in place. */
  readonly g: StructuredGeometry | QeltBufferGeometry;
  /** From the geometry's space to that of the projecting object. */
  readonly m: Matrix4;
  /** The key of the geometry among unwrapped UVs. */
  readonly id: string;
}

// The record

/** The copy has both sub-records, empty where there was none. */
export function copyProjection(projection: UV0Projection): UV0Projection {
  const { position, orientation, scale } = projection.transform ?? {};
  return {
    type: projection.type,
    align: projection.align,
    transform:
      position && orientation && scale
        ? { position: position.clone(), orientation: orientation.clone(), scale: scale.clone() }
        : {},
    unwrappingAndPacking: { ...projection.unwrappingAndPacking },
  };
}

export function getPlacement({ transform }: UV0Projection): ProjectionTransform {
  return {
    position: new Vector3(),
    orientation: new Quaternion(),
    scale: new Vector3(1, 1, 1),
    ...transform,
  };
}

/** Returns whether the projection changed. Fields that only the new one has are not compared. */
export function setUV0Projection(plugin: Plugin, uv0Projection: UV0Projection | null): boolean {
  const projection = uv0Projection && copyProjection(uv0Projection);
  if (equals(plugin.uv0Projection, projection)) return false;
  plugin.uv0Projection = projection;
  if (projection === null) plugin.copiedFaces?.release(plugin);
  plugin.onUpdateUVProjection();
  plugin.emitChange(PluginChangeType.TEXTURE_PROJECTION);
  return true;
}

/** Marks a change that isn't an edit: the project stays as it was saved. */
const BOOKKEEPING = { internalPackingFlip: true } as const;

export function setTextureProjectionPackingToUpdated(plugin: Plugin): void {
  const { uv0Projection } = plugin;
  if (uv0Projection === null) return;
  uv0Projection.unwrappingAndPacking = { ...uv0Projection.unwrappingAndPacking, requestedUpdate: false };
  plugin.emitChange(PluginChangeType.TEXTURE_PROJECTION, BOOKKEEPING);
}

/** An ancestor that has yet to pack keeps its request: it packs after its children have projected. */
export function setTexturePackingToDone(plugin: Plugin): void {
  plugin.setTextureProjectionPackingToUpdated();
  plugin.forEachParent((parent) => {
    const { type, unwrappingAndPacking } = parent.uv0Projection ?? {};
    if (type === ProjectionType.Packed && unwrappingAndPacking?.requestedUpdate) return;
    parent.setTextureProjectionPackingToUpdated();
  });
}

// Projecting

/** Call before meshes are copied to project UVs onto. Returns for how many of their faces the scene has room. */
export function claimCopiedFaces(plugin: Plugin, count: number): number {
  const { copiedFaces } = plugin;
  copiedFaces?.hold(plugin, 0);
  return copiedFaces?.claim(plugin, count) ?? count;
}

/** As `claimCopiedFaces`, for meshes that are projected together or stay as they are. */
export function mayCopyFaces(plugin: Plugin, count: number): boolean {
  if (claimCopiedFaces(plugin, count) >= count) return true;
  plugin.copiedFaces?.release(plugin);
  return false;
}

export function applyUVProjection(plugin: Plugin, data: readonly UVProjectionTarget[]): void {
  const { uv0Projection } = plugin;
  if (data.length === 0 || uv0Projection === null) return;
  const { type } = uv0Projection;
  if (type === ProjectionType.Packed) {
    applyPackedUVs(plugin, uv0Projection.unwrappingAndPacking ?? {}, getPlacement(uv0Projection), data);
  } else {
    for (const { g, m } of data) {
      if (m.determinant() === 0) continue; // a mesh that is scaled to nothing couldn't be moved back
      g.applyMatrix(m);
      projectUVs(type, g, getPlacement(uv0Projection));
      g.applyMatrix(m.clone().invert());
    }
  }
  plugin.setTexturePackingToDone();
  plugin.emitChange(PluginChangeType.GEOMETRY, BOOKKEEPING);
}
