import { ColoredMaterial } from "./coloredMaterial";
import { MaterialType } from "./materialEnums";

/** One colour without light. It can fade out with the distance from the origin of the geometry, which emits nothing. */
export class MaterialFlatColor extends ColoredMaterial {
  readonly type = MaterialType.FLAT_COLOR;
  fading = false;
  /** Opaque up to here. */
  fadingFrom = 100;
  /** Transparent from here on. */
  fadingTo = 400;

  clone(): MaterialFlatColor {
    const clone = new MaterialFlatColor();
    clone.copy(this);
    return clone;
  }

  override copyProperSettings(other: MaterialFlatColor): void {
    super.copyProperSettings(other);
    this.fading = other.fading;
    this.fadingFrom = other.fadingFrom;
    this.fadingTo = other.fadingTo;
  }
}
