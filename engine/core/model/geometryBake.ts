import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { MaterialInterface } from "../../materials/materialInterface";
import { Matrix4 } from "../math";
import { getUuidV4String } from "../uuid";
import type { LibraryObject } from "./libraryObject";

/** What a bake reads of the object whose materials it is drawn with. */
export interface MaterialSource {
  getActiveMaterial(): MaterialInterface | null;
  getMaterialList(): MaterialInterface[];
}

/** The object a bake is made for: a scene object or a selectable part of one. */
export interface BakedObject extends LibraryObject, MaterialSource {
  /** That of its mesh tasks. */
  readonly decalLayer?: number;
}

/** A scene object that can be the root of other objects' bakes. */
export interface BakedGroup extends BakedObject {
  getName(): string;
  getLocalMatrix(): Matrix4;
  getHiddenLocalMatrix(): Matrix4 | null;
}

/** The forms of a baked mesh. Objects bake either; most callers have them converted to triangle arrays. */
export type BakedShape = QeltBufferGeometry | StructuredGeometry;

/**
 * One node of the tree of ready geometry that a scene object hands to renderers, operators and exporters.
 * Geometry is shared with the object that made it: clone the tree before modifying it in place.
 */
export class GeometryBake<Shape extends BakedShape = QeltBufferGeometry> {
  children: GeometryBake<Shape>[] = [];
  parent: GeometryBake<Shape> | null = null;

  constructor(
    readonly originalLo: BakedObject,
    readonly name: string,
    public vGeometry: NoInfer<Shape> | null, // a missing geometry doesn't determine the form of the others
    public instanceIdExtension: string,
    public matrix = new Matrix4(),
    readonly hiddenMatrix: Matrix4 | null = null,
    readonly objectWithMaterial: MaterialSource = originalLo,
    readonly jointIDs: readonly string[] | null = null,
    readonly jointInverseBindMatrices: readonly Matrix4[] | null = null,
  ) {}

  /** Copies of the trees with each node's geometry replaced; joint data is not carried. */
  static convert<From extends BakedShape, To extends BakedShape>(
    roots: readonly GeometryBake<From>[],
    processGeometry: (geometry: From | null) => To | null,
  ): GeometryBake<To>[] {
    return roots.map((root) => {
      const copy = new GeometryBake<To>(
        root.originalLo,
        root.name,
        processGeometry(root.vGeometry),
        root.instanceIdExtension,
        root.matrix.clone(),
        root.hiddenMatrix?.clone() ?? null,
        root.objectWithMaterial,
      );
      return copy.adopt(GeometryBake.convert(root.children, processGeometry));
    });
  }

  /** The leaves with geometry, depth first, each with the product of the matrices from its root down. */
  static flatten<Shape extends BakedShape>(
    roots: readonly GeometryBake<Shape>[],
  ): FlattenedGeometryBake<Shape>[] {
    const leaves: FlattenedGeometryBake<Shape>[] = [];
    const visit = (node: GeometryBake<Shape>, matrix: Matrix4) => {
      if (node.children.length === 0) {
        if (node.vGeometry) leaves.push(new FlattenedGeometryBake(node, matrix));
        return;
      }
      for (const child of node.children) visit(child, matrix.clone().multiply(child.matrix));
    };
    for (const root of roots) visit(root, root.matrix.clone());
    return leaves;
  }

  clone(cloneGeometry = false): GeometryBake<Shape> {
    const [copy] = GeometryBake.convert<Shape, Shape>([this], (geometry) =>
      cloneGeometry && geometry ? (geometry.clone() as Shape) : geometry,
    );
    return copy;
  }

  /** Makes the nodes this node's children. */
  adopt(children: GeometryBake<Shape>[]): this {
    this.children = children;
    for (const child of children) child.parent = this;
    return this;
  }

  getMaterial(): MaterialInterface | null {
    return this.objectWithMaterial.getActiveMaterial();
  }

  getMaterialList(): MaterialInterface[] {
    return this.objectWithMaterial.getMaterialList();
  }

  getMatrixWorld(): Matrix4 {
    const world = this.matrix.clone();
    for (let node = this.parent; node !== null; node = node.parent) world.premultiply(node.matrix);
    return world;
  }

  setGeometry(geometry: Shape | null, matrix = new Matrix4()): this {
    this.vGeometry = geometry;
    this.matrix = matrix;
    return this;
  }

  setInstanceIdExtension(instanceIdExtension: string): this {
    this.instanceIdExtension = instanceIdExtension;
    return this;
  }

  /** The key of data that outlives one bake. */
  getGeometryInstanceId(): string {
    return this.originalLo.getDatabaseId() + this.instanceIdExtension;
  }

  getRootParent(): GeometryBake<Shape> {
    let root: GeometryBake<Shape> = this;
    while (root.parent !== null) root = root.parent;
    return root;
  }

  forEachChildAndThis(cb: (node: GeometryBake<Shape>) => void): void {
    cb(this);
    for (const child of this.children) child.forEachChildAndThis(cb);
  }
}

/** A leaf of a baked tree, placed in the space of the tree's root. */
export class FlattenedGeometryBake<Shape extends BakedShape = QeltBufferGeometry> {
  constructor(
    readonly original: GeometryBake<Shape>,
    readonly matrix = new Matrix4(),
  ) {}

  /** The roots of the leaves, each once. */
  static getOrigTree<Shape extends BakedShape>(
    flattenedGeometryBakes: readonly FlattenedGeometryBake<Shape>[],
  ): GeometryBake<Shape>[] {
    return [...new Set(flattenedGeometryBakes.map(({ original }) => original.getRootParent()))];
  }
}

/** Groups trees under one root for an object, as operators do with their results. */
export function groupGeometryBake<Shape extends BakedShape>(
  trees: GeometryBake<Shape>[],
  lo: BakedGroup,
): GeometryBake<Shape>[] {
  const root = new GeometryBake<Shape>(
    lo,
    lo.getName(),
    null,
    getUuidV4String(),
    lo.getLocalMatrix(),
    lo.getHiddenLocalMatrix(),
  );
  return [root.adopt(trees)];
}
