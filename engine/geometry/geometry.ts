import { Box3, type Matrix4 } from "../core/math";
import { Signal } from "../core/signal";
import { getUuidV4String } from "../core/uuid";

/** The UV sets of a mesh, by the keys of every map that holds something per set. */
export const UV_TYPE = {
  TEXCOORD0: "texCoords",
  TEXCOORD1: "texCoords1",
  /** Not a UV set: the polygon mesh itself, as seen from the faces of its UV meshes. */
  STRUCTURED: "structured",
} as const;
export type UV_TYPE = (typeof UV_TYPE)[keyof typeof UV_TYPE];

/** The placement of a texture on a mesh, as a material's texture slot gives it; the rotation is in radians. */
export interface UVMapping {
  readonly repeatX: number;
  readonly repeatY: number;
  readonly offsetX: number;
  readonly offsetY: number;
  readonly rotation: number;
}

export interface GeometryStats {
  vertexCount: number;
  edgeCount: number;
  faceCount: number;
}

/**
 * What the editable polygon mesh and the triangle-array form have in common, so that scene objects, modifiers
 * and the renderer can hold either. The revision grows with every change: whatever is derived from a geometry is
 * kept with the revision it was made from.
 */
export abstract class Geometry {
  /** Emits the new revision. */
  readonly sigChange = new Signal<number>();
  /** The id under which the geometry is stored; objects that name the same id share one geometry. */
  databaseId: string;
  instanceId: string;
  revision = 0;
  protected readonly bbox = new Box3();
  protected bboxRevision: number | null = null;

  constructor(databaseId?: string | null, instanceId?: string | null) {
    this.databaseId = databaseId || getUuidV4String();
    this.instanceId = instanceId || getUuidV4String();
  }

  getDatabaseId(): string {
    return this.databaseId;
  }

  setDatabaseId(id: string): void {
    this.databaseId = id;
  }

  getInstanceId(): string {
    return this.instanceId;
  }

  setInstanceId(id: string): void {
    this.instanceId = id;
  }

  getRevision(): number {
    return this.revision;
  }

  /** Increments the revision and emits, even when nothing changed. */
  markTransformed(): void {
    this.revision++;
    this.sigChange.emit(this.revision);
  }

  /** The box of the untransformed geometry, shared with every caller of the same revision. */
  getBBox(): Box3 {
    if (this.bboxRevision !== this.revision) {
      this.getBoundaryBox(this.bbox.makeEmpty());
      this.bboxRevision = this.revision;
    }
    return this.bbox;
  }

  /** An independent geometry with the same content and ids of its own. */
  abstract clone(): Geometry;
  abstract isEmpty(): boolean;
  /** Expands the box by every transformed position, or by the origin when there is none. */
  abstract getBoundaryBox(box?: Box3, matrix?: Matrix4, jointMatrices?: readonly Matrix4[] | null): Box3;
  abstract applyMatrix(matrix: Matrix4): unknown;
  abstract clear(): void;
  abstract hasJointData(): boolean;
  /** Whether the geometry has the UV set or, without a type, any. */
  abstract hasUVs(type?: UV_TYPE): boolean;
  /** Bakes the placement of a texture into a UV set. */
  abstract applyUVTransform(mapping: UVMapping, uvType: UV_TYPE): void;
  abstract getStats(): GeometryStats;
}
