/*
 * Gives copies of the children's triangle geometries new normals, smooth or flat depending on an
 * angle. The copies are made when a child is taken, and each computation then writes the normals
 * into them in place. Baked output is built from copied child trees, grouped under the modifier.
 */
import { Matrix4 } from "../../core/math";
import { type BakedShape, GeometryBake, groupGeometryBake } from "../../core/model/geometryBake";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { withFields } from "../../core/settings/fields";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { Plugin } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { Modifier } from "../modifier";
import { ModifierSettings } from "../modifierSettings";
import { getLeafGeometry, leafToPiece, type Piece } from "../piece";

export class SmoothNormalsSettings extends withFields(ModifierSettings, {
  /** In degrees. With NaN, which a node without an angle has, every polygon is flat. */
  angle: 40,
}) {}

/** Shades its children smoothly across the edges whose faces differ by less than an angle. */
export class SmoothNormals extends Modifier<SmoothNormalsSettings, QeltBufferGeometry> {
  override type: string = sceneObjects.SMOOTH_NORMALS;

  constructor(
    settings = new SmoothNormalsSettings(),
    name: string = sceneObjectsUiNames.SMOOTH_NORMALS,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  protected bakeChild(child: Plugin, ignoreVisibility: boolean): GeometryBake[] {
    return child.getBakedBufferGeometries({ ignoreVisibility, ignoreHiddenTransformation: true });
  }

  /**
   * The clone takes the place of the leaf's geometry because `computePieces` overwrites normals,
   * which must not reach the child's own mesh. `limitClones` runs first, so only the leaves it
   * returns are cloned.
   */
  protected override takeChild(child: Plugin, ignoreVisibility: boolean): void {
    const leaves = this.limitClones(GeometryBake.flatten(this.bakeChild(child, ignoreVisibility)));
    for (const leaf of leaves) leaf.original.vGeometry = getLeafGeometry(leaf).clone();
    this.childToFlattenedBakedGeometries.set(child, leaves);
  }

  /**
   * Changes the geometries themselves, then wraps the same leaves as pieces. At the default of 40,
   * faces that differ by 30 degrees are shaded smoothly, while those that differ by 60 keep a hard
   * edge.
   */
  protected computePieces(): Piece[] {
    const leaves = this.getLeaves();
    for (const leaf of leaves) getLeafGeometry(leaf).computeSmoothNormals(this.settings.angle);
    return leaves.map(leafToPiece);
  }

  /** Each copy is projected in its own space. */
  protected override projectPieces(): void {
    this.applyUVProjection(this.pieces.map(({ geometry, id }) => ({ g: geometry, id, m: new Matrix4() })));
  }

  override createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    return groupGeometryBake(this.copyChildTrees(settings), this);
  }
}
