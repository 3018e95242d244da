import { Matrix4 } from "../core/math";
import type { Geometry } from "./geometry";

const IDENTITY = new Matrix4();

/**
 * Keeps one transformed copy of a geometry for an object that hands its geometry out with a transform baked in. The
 * copy lasts while the same geometry, unchanged, is requested with the same matrix.
 */
export class GeometryWithAdditionalTransformCache<T extends Geometry = Geometry> {
  matrix = new Matrix4();
  geometry: T | null = null;
  id = "";
  revision = 0;

  reset(): void {
    this.matrix.identity();
    this.geometry = null;
    this.id = "";
    this.revision = 0;
  }

  /** The transformed geometry, which is not to be changed: the copy held here or, for the identity, the original. */
  getGeometry(geometry: T, additionalMatrix: Matrix4): T {
    const isCurrent =
      this.matrix.equals(additionalMatrix) &&
      this.revision === geometry.getRevision() &&
      this.id === geometry.getDatabaseId();
    if (this.geometry && isCurrent) return this.geometry;
    this.reset();
    if (additionalMatrix.equals(IDENTITY)) return geometry;
    this.geometry = geometry.clone() as T;
    this.revision = geometry.getRevision();
    this.id = geometry.getDatabaseId();
    this.matrix.copy(additionalMatrix);
    this.geometry.applyMatrix(additionalMatrix);
    return this.geometry;
  }
}
