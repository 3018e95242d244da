import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { MaterialInterface } from "../../materials/materialInterface";

export const Z_UP_TO_Y_UP = new Quaternion().setFromAxisAngle(new Vector3(-1, 0, 0), Math.PI / 2);

/**
 * What exporters read of one object: a node in a flat list of records, whose `parent` and `children` are indices into that
 * list. The transform is relative to the parent record.
 */
export class ExportObjectData {
  readonly position: Vector3;
  readonly quaternion: Quaternion;
  readonly scale: Vector3;

  constructor(
    readonly boundLoId: string,
    public name: string,
    position = new Vector3(),
    orientation = new Quaternion(),
    scale = new Vector3(1, 1, 1),
    /** -1 for a root. */
    public parent = -1,
    public children: number[] = [],
  ) {
    this.position = position.clone();
    this.quaternion = orientation.clone();
    this.scale = scale.clone();
  }

  static getRootObjectData(records: readonly ExportObjectData[]): ExportObjectData[] {
    return records.filter((record) => record.isRoot());
  }

  isRoot(): boolean {
    return this.parent === -1;
  }

  hasChildren(): boolean {
    return this.children.length > 0;
  }

  hasGeometry(): this is ExportMesh {
    return this instanceof ExportMeshData && this.geometry !== null;
  }

  getMatrix(): Matrix4 {
    return new Matrix4().compose(this.position, this.quaternion, this.scale);
  }

  setMatrix(matrix: Matrix4): void {
    matrix.decompose(this.position, this.quaternion, this.scale);
  }

  protected copyNameAndTransform(source: ExportObjectData): this {
    this.name = source.name;
    this.position.copy(source.position);
    this.quaternion.copy(source.quaternion);
    this.scale.copy(source.scale);
    return this;
  }

  /** Whether the record is empty and can be left out of a file. */
  isEmpty(): boolean {
    return !this.hasChildren();
  }

  /** Turns a root record for formats in which y points up. */
  switchUpVectorToY(): void {
    this.position.applyQuaternion(Z_UP_TO_Y_UP);
    this.quaternion.premultiply(Z_UP_TO_Y_UP);
  }
}

export class ExportBoneData extends ExportObjectData {}

/** The id and name under which a material is exported in place of its own. */
export interface MaterialAlias {
  readonly id: string;
  name: string;
}

export type ExportMesh = ExportMeshData & { geometry: QeltBufferGeometry };

export class ExportMeshData extends ExportObjectData {
  morphWeights: number[] = [];
  /** What the joints of a skin do to the geometry, in its own space. */
  pose: readonly Matrix4[] | null = null;
  materialAlias: MaterialAlias | null = null;

  constructor(
    boundMeshId: string,
    name: string,
    /** Records may share one. */
    public geometry: QeltBufferGeometry | null,
    public material: MaterialInterface | null = null,
    position?: Vector3,
    orientation?: Quaternion,
    scale?: Vector3,
    parent?: number,
    /** The database ids of the bones that move the mesh. */
    readonly jointIDs: readonly string[] | null = null,
    readonly jointInverseBindMatrices: readonly Matrix4[] | null = null,
  ) {
    super(boundMeshId, name, position, orientation, scale, parent);
  }

  static getMeshData(records: readonly ExportObjectData[]): ExportMesh[] {
    return records.filter((record) => record.hasGeometry());
  }

  /** The clone has no skin. */
  clone(): ExportMeshData {
    return new ExportMeshData(this.boundLoId, this.name, null).copy(this);
  }

  /** The geometry and the material are shared with the source. */
  copy(source: ExportMeshData): this {
    this.geometry = source.geometry;
    this.material = source.material;
    this.materialAlias = source.materialAlias;
    this.parent = source.parent;
    this.children = [...source.children];
    this.morphWeights = [...source.morphWeights];
    return this.copyNameAndTransform(source);
  }

  /** The id of the exported material; empty without one. */
  getMaterialId(): string {
    return this.materialAlias?.id ?? this.material?.getDatabaseId() ?? "";
  }

  override isEmpty(): boolean {
    return this.geometry === null && super.isEmpty();
  }
}
