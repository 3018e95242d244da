import { Vector3 } from "../../core/math";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialLine } from "../../materials/materialLine";
import { Selectable } from "../../scene/handles/selectable";
import type { VectorInput } from "../../scene/plugin/pluginTransform";

/** In a handle smaller than 1, this is a share of its size. */
const MIN_SCALE = 0.01;

/** A handle that is drawn as lines and never becomes flat, so that deformers can divide by its size. */
export abstract class HelperObjectBaseClass extends Selectable {
  readonly edgesMaterial = new MaterialLine(new Vector3(0.406, 0.297, 0.836));

  /** The geometry itself, not a copy. */
  abstract getGeometry(): QeltBufferGeometry;

  override setScale(scale: VectorInput): void {
    const values = ("isVector3" in scale ? scale : scale.toVector3()).toArray();
    const minScale = MIN_SCALE * Math.min(1, Math.max(...values.map(Math.abs)) || 1);
    const isTiny = (value: number) => Math.abs(value) < minScale;
    const limited = values.map((value) => (isTiny(value) ? minScale : value));
    super.setScale(values.some(isTiny) ? new Vector3().fromArray(limited) : scale);
  }
}
