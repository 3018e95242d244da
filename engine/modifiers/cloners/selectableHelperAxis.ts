/*
 * Holds what drawing the rod takes: a material made along with the handle and a mesh built on
 * first demand.
 */
import { Matrix4, Vector3 } from "../../core/math";
import { createStructuredCylinder } from "../../geometry/builders/structuredPrimitives";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { MaterialLine } from "../../materials/materialLine";
import { Selectable } from "../../scene/handles/selectable";

const LENGTH = 250;

/** The handle of a radial cloner: a thin rod along its z axis, centred on its origin. */
export class SelectableHelperAxis extends Selectable {
  readonly edgesMaterial = new MaterialLine(new Vector3(0.196, 0.663, 0.816));
  private geometry: StructuredGeometry | null = null;

  getGeometry(): StructuredGeometry {
    // Later calls return this same mesh, so a change to it would show in all of them. The shift by
    // half of 250 makes the rod run from -125 to 125.
    this.geometry ??= createStructuredCylinder({
      radiusTop: 1,
      radiusBottom: 1,
      height: LENGTH,
      radiusSegments: 8,
      closeEnds: true,
    }).applyMatrix(new Matrix4().makeTranslation(0, 0, -LENGTH / 2));
    return this.geometry;
  }
}
