import type { Vector3 } from "../../../core/math";
import { clamp01 } from "../../../core/math/scalars";
import type { MaterialPBR } from "../../../materials/materialPbr";
import { gammaToLinear } from "../../gl/uniformHelpers";

/** The colours of a material as its shaders take them. */
export interface LinearColors {
  readonly revision: number;
  readonly base: Vector3;
  readonly emission: Vector3;
  readonly absorption: Vector3;
  /** White as far as there is no coat. */
  readonly clearcoatTint: Vector3;
}

const cache = new WeakMap<MaterialPBR, LinearColors>();

/** Cached, because a material returns copies of its colours and this runs in every frame. */
export function getLinearColors(material: MaterialPBR): LinearColors {
  let colors = cache.get(material);
  if (colors === undefined || colors.revision !== material.revision) {
    const coat = clamp01(material.clearcoat);
    colors = {
      revision: material.revision,
      base: toLinear(material.colorConfig.getOverlayColor(material.baseColor)),
      emission: toLinear(material.emissionConfig.getOverlayColor(material.emissionColor)).multiplyScalar(
        material.emissionMultiplier,
      ),
      absorption: toLinear(material.refractAbsorptionColor),
      clearcoatTint: toLinear(material.clearcoatTint)
        .multiplyScalar(coat)
        .addScalar(1 - coat),
    };
    cache.set(material, colors);
  }
  return colors;
}

function toLinear(color: Vector3): Vector3 {
  return color.set(gammaToLinear(color.x), gammaToLinear(color.y), gammaToLinear(color.z));
}
