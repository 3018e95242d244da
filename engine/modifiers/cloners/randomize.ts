import { Matrix4, Vector3 } from "../../core/math";
import { MersenneTwister } from "../../core/math/mersenneTwister";
import type { BakedShape, GeometryBake } from "../../core/model/geometryBake";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { copied, field, withFields } from "../../core/settings/fields";
import type { Plugin } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { decomposeTransform, type Transform } from "../decomposeTransform";
import { Modifier } from "../modifier";
import { ModifierSettings } from "../modifierSettings";
import { createPiece, getLeafGeometry, type Piece } from "../piece";
import { getRotationFromDegrees } from "./getRotationFromDegrees";

export const RandomizeDistribution = {
  /** Between -1 and 1 times the interval. */
  uniform: "uniform",
  /** With a standard deviation of half the interval. Unknown distributions count as this one. */
  gaussian: "gaussian",
} as const;
export type RandomizeDistribution = (typeof RandomizeDistribution)[keyof typeof RandomizeDistribution];

export class RandomizeSettings extends withFields(ModifierSettings, {
  positionIntervals: copied(new Vector3(100, 100, 100)),
  scaleIntervals: copied(new Vector3(1, 1, 1)),
  /** In degrees. */
  rotationIntervals: copied(new Vector3(90, 90, 90)),
  distributionType: field<RandomizeDistribution>(RandomizeDistribution.uniform),
  seed: 1000,
}) {}

/** Moves, turns and scales each mesh of its children by random amounts, which depend on the seed and the meshes' order. */
export class Randomize extends Modifier<RandomizeSettings> {
  override type: string = sceneObjects.RANDOMIZE;
  constructor(
    settings = new RandomizeSettings(),
    name: string = sceneObjectsUiNames.RANDOMIZE,
    id?: string,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  override isGenerative(): boolean {
    return true;
  }

  protected bakeChild(child: Plugin, ignoreVisibility: boolean): GeometryBake<BakedShape>[] {
    return child.getBakedGeometries({ ignoreVisibility, ignoreHiddenTransformation: true });
  }

  /** The numbers are drawn in the order of the children, which may differ from the order in which they were read. */
  protected computePieces(): readonly Piece[] {
    const draw = this.createDraw();
    const leaves = this.children.flatMap((child) => this.childToFlattenedBakedGeometries.get(child) ?? []);
    const matrices = new Map(leaves.map((leaf) => [leaf, this.placeAtRandom(leaf.original, draw)]));
    return this.getLeaves().map((leaf) =>
      createPiece(leaf.original, getLeafGeometry(leaf), matrices.get(leaf)),
    );
  }

  private createDraw(): () => number {
    const generator = new MersenneTwister(this.settings.seed);
    return this.settings.distributionType === RandomizeDistribution.uniform
      ? () => generator.randomCoef()
      : () => generator.randomBoxMullerGaussian(0, 0.5);
  }

  /** A mesh moves in the space of its parent. */
  private placeAtRandom({ matrix, parent }: GeometryBake<BakedShape>, draw: () => number): Matrix4 {
    const transform = decomposeTransform(matrix);
    this.randomizePosRotScale(draw, transform);
    const placement = new Matrix4().compose(transform.position, transform.orientation, transform.scale);
    return parent ? placement.premultiply(parent.getMatrixWorld()) : placement;
  }

  /** Draws seven numbers: three for the position, three for the rotation and one for the scale. */
  private randomizePosRotScale(draw: () => number, { position, orientation, scale }: Transform): void {
    const { positionIntervals, rotationIntervals, scaleIntervals } = this.settings;
    const drawVector = () => new Vector3(draw(), draw(), draw());
    position.add(drawVector().multiply(positionIntervals));
    orientation.premultiply(getRotationFromDegrees(drawVector().multiply(rotationIntervals)));
    const { x, y, z } = scaleIntervals.multiplyScalar(draw()).addScalar(1);
    scale.multiply(new Vector3(x || 1, y || 1, z || 1));
  }

  protected override projectPieces(): void {
    if (!this.canCopy(this.pieces)) return;
    this.pieces = this.pieces.map((piece) => ({ ...piece, geometry: piece.geometry.clone() }));
    super.projectPieces();
  }

  /** The placements stay matrices, whatever the caller asks for. */
  override createBakedGeometries({ enforceClone }: BakeSettings): GeometryBake<BakedShape>[] {
    return super.createBakedGeometries({ enforceClone });
  }
}
