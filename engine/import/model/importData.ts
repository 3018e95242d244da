import { Matrix4 } from "../../core/math";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { Plugin } from "../../scene/plugin/plugin";
import type { ImportAnimation } from "./importAnimation";

const INVALID_MATRIX =
  "Imported object has invalid transformation matrix.</br>The basis vectors have to be linearly independent.";

// biome-ignore format: rows of a matrix
const Y_UP_TO_Z_UP = new Matrix4(
  1, 0, 0, 0,
  0, 0, -1, 0,
  0, 1, 0, 0,
  0, 0, 0, 1,
);

export interface ImportNodeFields {
  readonly name?: string;
  readonly isRootNode?: boolean;
  readonly transformation?: Matrix4;
  readonly children?: number[];
  /** Collects the warnings of one import. */
  readonly warnings?: Set<string>;
}

/** A future scene object. Nodes refer to each other by their index in `ImportData.objects`. */
export abstract class ImportNode {
  name: string;
  isRootNode: boolean;
  /** Relative to the parent. */
  transformation: Matrix4;
  children: number[];

  constructor({
    name = "",
    isRootNode = false,
    transformation = new Matrix4(),
    children = [],
    warnings,
  }: ImportNodeFields = {}) {
    const isValid = transformation.determinant() !== 0 && transformation.elements.every(Number.isFinite);
    if (!isValid) warnings?.add(INVALID_MATRIX);
    this.name = name;
    this.isRootNode = isRootNode;
    this.transformation = isValid ? transformation : new Matrix4();
    this.children = children;
  }

  switchUpvectorToZ(): void {
    this.transformation.premultiply(Y_UP_TO_Z_UP);
  }
}

export class ImportGroupNode extends ImportNode {}

export class ImportBoneNode extends ImportNode {}

export class ImportLightNode extends ImportNode {
  constructor(
    readonly light: Plugin,
    fields: ImportNodeFields,
  ) {
    super(fields);
  }
}

export interface ImportMeshFields extends ImportNodeFields {
  readonly geometry: QeltBufferGeometry | null;
  readonly material?: MaterialPBR | null;
  /** An index into `ImportData.skins`. */
  readonly skin?: number;
}

/** Many nodes may show one geometry. */
const checkedGeometries = new WeakSet<QeltBufferGeometry>();

/** Repairs its geometry, and throws when that can't be done. */
export class ImportMeshNode extends ImportNode {
  readonly geometry: QeltBufferGeometry | null;
  material: MaterialPBR | null;
  readonly skin: number;

  constructor(fields: ImportMeshFields) {
    super(fields);
    const { geometry, material = null, skin = -1, warnings } = fields;
    if (geometry && !checkedGeometries.has(geometry))
      checkedGeometries.add(geometry.checkValues("Import", [], warnings));
    this.geometry = geometry;
    this.material = material;
    this.skin = skin;
  }

  hasMesh(): this is { geometry: QeltBufferGeometry } {
    return this.geometry !== null && !this.geometry.isEmpty();
  }
}

/** The joints of a skin, in the order in which its geometries count them. */
export type ImportSkin = readonly { readonly jointIdx: number; readonly inverseBindMatrix: Matrix4 }[];

/** What every model importer parses its file into. */
export class ImportData {
  constructor(
    readonly objects: ImportNode[],
    readonly animations: readonly ImportAnimation[] = [],
    readonly skins: readonly ImportSkin[] = [],
  ) {}

  /**
   * Gives the data one root, which takes the file's units and axes to the scene's. Keys would overwrite that matrix, so
   * an animated file always gets a group for it.
   */
  placeInScene(rootIndices: number[], toScene: Matrix4, warnings: Set<string>): ImportNode {
    if (rootIndices.length !== 1 || this.animations.length > 0) {
      const group = new ImportGroupNode({
        children: rootIndices,
        isRootNode: true,
        transformation: toScene,
        warnings,
      });
      this.objects.push(group);
      return group;
    }
    const root = this.objects[rootIndices[0]];
    root.transformation.premultiply(toScene);
    root.isRootNode = true;
    return root;
  }
}

/** Leaves the data with exactly one root, named after the file unless it has a name. */
export function nameImportRoot(data: ImportData, fileName: string): ImportData {
  const { objects } = data;
  const roots = [...objects.keys()].filter((index) => objects[index].isRootNode);
  if (roots.length === 1) {
    objects[roots[0]].name ||= fileName;
    return data;
  }
  for (const node of objects) node.isRootNode = false;
  objects.push(new ImportGroupNode({ name: fileName, children: roots, isRootNode: true }));
  return data;
}
