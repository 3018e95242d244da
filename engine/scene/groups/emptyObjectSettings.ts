/*
 * Keeps the choice of mark that stands for a group, along with the parameters of that mark, and
 * makes its geometry on request. One table, keyed by type, supplies the default parameters and the
 * geometry factories. The settings class consults it when the type changes, when data is missing
 * and when the geometry is first asked for. Its public setters compare, then store, then emit, so
 * listeners find the new state in place and hear nothing when nothing differs.
 */
import { differsInKeys } from "../../core/values/plainValues";
import { structuredGeometryToBuffer } from "../../geometry/conversions";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { Vertex } from "../../geometry/polygonMesh/vertex";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { PluginSettings } from "../plugin/pluginSettings";

/** The marker of a group in edit mode. */
export const EmptyObjectType = { GROUP: "GROUP", AXES: "AXES", BOX: "BOX" } as const;
export type EmptyObjectType = (typeof EmptyObjectType)[keyof typeof EmptyObjectType];

/** The parameters of a mark; `size` scales it. */
export type VisualData = Readonly<Record<string, number>>;

interface Visual {
  readonly data: VisualData;
  createGeometry(): QeltBufferGeometry | null;
}

/** By type; stored projects may name others. */
const VISUALS = new Map<string, Visual>([
  [EmptyObjectType.GROUP, { data: {}, createGeometry: () => null }],
  [EmptyObjectType.AXES, { data: { size: 100 }, createGeometry: getAxesGeometry }],
  [EmptyObjectType.BOX, { data: { size: 100 }, createGeometry: createBoxGeometry }],
]);

export function getDefautaultVisualaDataByType(type: string): VisualData | null {
  const visual = VISUALS.get(type);
  // The copy keeps callers away from the table's shared data. GROUP gives an empty object and an
  // unknown type gives null, a difference that the visualType setter relies on.
  return visual ? { ...visual.data } : null;
}

export function getDefautaultGeomatryByType(type: string): QeltBufferGeometry | null {
  // Null stands both for a known type without a mark, such as GROUP, and for an unknown type.
  return VISUALS.get(type)?.createGeometry() ?? null;
}

/** Three lines of length 1 that cross in the origin, as the edges of flat triangles. */
export function getAxesGeometry(): QeltBufferGeometry {
  // The third point of each triangle is the midpoint of the other two, so the triangle has no
  // area. The origin is listed three times to give each triangle a corner of its own.
  return createGeometry(
    [
      [0.5, 0, 0],
      [-0.5, 0, 0],
      [0, 0, 0],
      [0, 0.5, 0],
      [0, -0.5, 0],
      [0, 0, 0],
      [0, 0, 0.5],
      [0, 0, -0.5],
      [0, 0, 0],
    ],
    [
      [0, 1, 2],
      [3, 4, 5],
      [6, 7, 8],
    ],
  );
}

/** The unit cube around the origin. */
function createBoxGeometry(): QeltBufferGeometry {
  // Bits 0, 1 and 2 of the index choose the side in x, y and z: corner 5 is binary 101, hence
  // (0.5, -0.5, 0.5). Each face lists its corners counterclockwise as seen from outside; reversing
  // one would turn its normal inwards.
  return createGeometry(
    Array.from({ length: 8 }, (_, i) => [(i & 1) - 0.5, ((i >> 1) & 1) - 0.5, (i >> 2) - 0.5] as const),
    [
      [0, 2, 3, 1],
      [4, 5, 7, 6],
      [0, 1, 5, 4],
      [2, 6, 7, 3],
      [0, 4, 6, 2],
      [1, 3, 7, 5],
    ],
  );
}

function createGeometry(
  points: readonly (readonly [x: number, y: number, z: number])[],
  faces: readonly (readonly number[])[],
): QeltBufferGeometry {
  // Made once per point, so faces that name the same index share the vertex.
  const vertices = points.map((point) => new Vertex(...point));
  const mesh = new StructuredGeometry();
  for (const face of faces) {
    mesh.addFaceFromVertices(
      null,
      face.map((i) => vertices[i]),
    );
  }
  return structuredGeometryToBuffer(mesh);
}

export interface EmptyObjectSettingsChange {
  readonly self: EmptyObjectSettings;
  /**
   * VISUAL_TYPE implies that the data was reset too; DEFAULT comes from copying, where either may
   * have changed.
   */
  readonly type: "VISUAL_TYPE" | "DATA" | "DEFAULT";
}

export class EmptyObjectSettings extends PluginSettings<EmptyObjectSettingsChange> {
  private pVisualData: VisualData;
  private geometry: QeltBufferGeometry | null = null;

  constructor(
    private pVisualType: EmptyObjectType = EmptyObjectType.GROUP,
    visualData?: VisualData | null,
    id?: string | null,
  ) {
    super(id);
    // Without data the defaults of the type apply, and spreading null for an unknown type gives an
    // empty object.
    this.pVisualData = { ...(visualData ?? getDefautaultVisualaDataByType(pVisualType)) };
  }

  get visualType(): EmptyObjectType {
    return this.pVisualType;
  }

  /** Resets the data. Unknown types are ignored. */
  set visualType(visualType: EmptyObjectType) {
    const data = getDefautaultVisualaDataByType(visualType);
    // Choosing the current type again must not reset its data: a box of size 50 stays at 50.
    if (visualType === this.pVisualType || data === null) return;
    this.setVisual(visualType, data);
    this.emitChange("VISUAL_TYPE");
  }

  /** A copy. */
  get visualData(): VisualData {
    return { ...this.pVisualData };
  }

  /** Null restores the default of the type. */
  set visualData(visualData: VisualData | null) {
    const data = visualData ?? getDefautaultVisualaDataByType(this.pVisualType);
    if (differsInKeys(this.pVisualData, data).length === 0) return;
    // The cached geometry stays, because it doesn't depend on the data.
    this.setVisualDataAtomic(data);
    this.emitChange("DATA");
  }

  /** Emits nothing. */
  setVisualDataAtomic(visualData: VisualData | null): void {
    // Null empties the data here; only the visualData setter replaces it with defaults.
    this.pVisualData = { ...visualData };
  }

  /** The mark at size 1, made when it is first drawn. */
  getGeometry(): QeltBufferGeometry | null {
    this.geometry ??= getDefautaultGeomatryByType(this.pVisualType);
    return this.geometry;
  }

  clone(): EmptyObjectSettings {
    // The constructor copies the data, so the two don't share it, and the id isn't passed on.
    return new EmptyObjectSettings(this.pVisualType, this.pVisualData);
  }

  copy(other: EmptyObjectSettings): void {
    if (this.equals(other)) return;
    this.setVisual(other.pVisualType, other.pVisualData);
    this.emitChange("DEFAULT");
  }

  equals(other: EmptyObjectSettings): boolean {
    return (
      this.pVisualType === other.pVisualType &&
      differsInKeys(this.pVisualData, other.pVisualData).length === 0
    );
  }

  /**
   * Drops the geometry, which belongs to the old type, and leaves emitting to the caller, so that
   * one update of type and data is one change.
   */
  private setVisual(visualType: EmptyObjectType, visualData: VisualData): void {
    this.pVisualType = visualType;
    this.geometry = null;
    this.setVisualDataAtomic(visualData);
  }

  private emitChange(type: EmptyObjectSettingsChange["type"]): void {
    this.sigChange.emit({ self: this, type });
  }
}
