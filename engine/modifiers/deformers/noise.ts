import { Vector3 } from "../../core/math";
import { SimplexNoise } from "../../core/math/simplexNoise";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { copied, field, withFields } from "../../core/settings/fields";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { ModifierSettings } from "../modifierSettings";
import { deformPositions } from "./deformCorners";
import { getTurnedDims, isInsideHelperBox } from "./deformFrame";
import { SimpleDeform } from "./simpleDeform";
import { SimpleDeformLimits } from "./simpleDeformEnums";

/** Each octave takes three samples per vertex, and their number comes from files. */
const MAX_LEVELS = 16;

const simplex = new SimplexNoise();
const aboveBase = new Vector3();

export class NoiseSettings extends withFields(ModifierSettings, {
  /** Any other than "withinBox" moves every vertex. */
  limits: field<SimpleDeformLimits>(SimpleDeformLimits.withinBox),
  /** How far the first octave moves along each axis of the cage. */
  amount: copied(new Vector3(10, 10, 10)),
  /** The size of the bumps that move along each axis. */
  scale: copied(new Vector3(100, 100, 100)),
  /** The number of octaves; a fraction counts as one more. */
  levels: 1,
  /** The exponent of the noise: larger values flatten it and sharpen its peaks. */
  curve: 1,
}) {}

/** Roughens its children: each coordinate moves by simplex noise over the other two. The pattern moves with the cage. */
export class Noise extends SimpleDeform<NoiseSettings> {
  override type: string = sceneObjects.NOISE;
  protected override readonly smoothsNormals = true;

  constructor(
    settings = new NoiseSettings(),
    name: string = sceneObjectsUiNames.NOISE,
    id?: string,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  protected deform(geometry: QeltBufferGeometry, limits: SimpleDeformLimits): void {
    const { amount, scale, levels, curve } = this.settings;
    const { position: origin, orientation } = this.helperObject;
    const size = this.helperObject.getScale();
    const dims = getTurnedDims(size, orientation);
    const octaves = Array.from({ length: Math.ceil(Math.min(levels, MAX_LEVELS)) }, (_, level) => ({
      period: scale
        .clone()
        .addScalar(1)
        .divideScalar(level + 1)
        .addScalar(1),
      amplitude: amount.clone().divideScalar(level + 1),
    }));
    const isWithinBox = limits === SimpleDeformLimits.withinBox;
    deformPositions(geometry, { origin, orientation, dims }, (point) => {
      if (isWithinBox && !isInsideHelperBox(aboveBase.copy(point).setZ(point.z + size.z / 2), dims)) return;
      for (const { period, amplitude } of octaves) {
        const { x, y, z } = point;
        point.x += amplitude.x * sample(y / period.x, z / period.x, curve);
        point.y += amplitude.y * sample(z / period.y, x / period.y, curve);
        point.z += amplitude.z * sample(x / period.z, y / period.z, curve);
      }
    });
  }
}

function sample(u: number, v: number, curve: number): number {
  const value = simplex.noise2D(u, v);
  return value === 0 || curve === 1 ? value : Math.sign(value) * Math.abs(value) ** curve;
}
