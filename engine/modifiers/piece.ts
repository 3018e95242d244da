import { Matrix4 } from "../core/math";
import { type BakedShape, GeometryBake } from "../core/model/geometryBake";
import type { BakeSettings } from "../scene/plugin/pluginBakes";

/** One mesh of a modifier's result. */
export interface Piece {
  /** The leaf that it was made of, which supplies the originating object, the name and the material. */
  readonly source: GeometryBake<BakedShape>;
  readonly geometry: BakedShape;
  /** Places the geometry in the modifier's space. */
  readonly matrix: Matrix4;
  readonly instanceIdExtension: string;
  /** The geometry instance id: that of the originating object, then the extension. */
  readonly id: string;
}

const IDENTITY = new Matrix4();

/** The piece keeps the matrix by reference. Its id is that of the source, followed by the suffix. */
export function createPiece(
  source: GeometryBake<BakedShape>,
  geometry: BakedShape,
  matrix = IDENTITY,
  idSuffix = "",
): Piece {
  return {
    source,
    geometry,
    matrix,
    instanceIdExtension: source.instanceIdExtension + idSuffix,
    id: source.getGeometryInstanceId() + idSuffix,
  };
}

interface Leaf<Shape extends BakedShape> {
  readonly original: GeometryBake<Shape>;
  readonly matrix: Matrix4;
}

/** The geometry of a leaf of flattened trees, which always has one. */
export function getLeafGeometry<Shape extends BakedShape>({ original }: Leaf<Shape>): Shape {
  return original.vGeometry as Shape;
}

/** Whether a piece shows a child's own mesh, which nothing may write to. */
export function showsOwnMesh({ source, geometry }: Piece): boolean {
  return geometry === source.vGeometry;
}

/** Shows a leaf as it is. */
export function leafToPiece(leaf: Leaf<BakedShape>): Piece {
  return createPiece(leaf.original, getLeafGeometry(leaf), leaf.matrix);
}

/** A baked node without children. It keeps the source's material, also when it is made for another object. */
export function bakePiece(
  { source, geometry, matrix, instanceIdExtension }: Piece,
  { enforceClone, bakeSubobjectTransformation }: BakeSettings,
  originalLo = source.originalLo,
): GeometryBake<BakedShape> {
  const isMoved = bakeSubobjectTransformation && !matrix.equals(IDENTITY);
  const baked = enforceClone || isMoved ? geometry.clone() : geometry;
  if (isMoved) baked.applyMatrix(matrix);
  return new GeometryBake<BakedShape>(
    originalLo,
    source.name,
    baked,
    instanceIdExtension,
    (isMoved ? IDENTITY : matrix).clone(),
    source.hiddenMatrix,
    source.objectWithMaterial,
  );
}
