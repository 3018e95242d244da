import { Vector3 } from "../core/math";
import { MaterialType } from "./materialEnums";
import { MaterialInterface } from "./materialInterface";

/** One colour without light. It can fade out with the distance from the origin of the geometry; changes of that are not announced. */
export class MaterialFlatColor extends MaterialInterface {
  readonly type = MaterialType.FLAT_COLOR;
  fading = false;
  /** Opaque up to here. */
  fadingFrom = 100;
  /** Transparent from here on. */
  fadingTo = 400;

  /** Holds on to the given vector. */
  constructor(
    private readonly pColorValue = new Vector3(1, 1, 1),
    opacity?: number,
  ) {
    super(null, "", opacity);
  }

  get colorValue(): Vector3 {
    return this.pColorValue.clone();
  }

  set colorValue(color: Readonly<Vector3>) {
    if (this.pColorValue.equals(color)) return;
    this.pColorValue.copy(color);
    this.announceSettings();
  }

  clone(): MaterialFlatColor {
    const clone = new MaterialFlatColor();
    clone.copy(this);
    return clone;
  }

  copyProperSettings(other: MaterialFlatColor): void {
    this.pColorValue.copy(other.pColorValue);
    this.fading = other.fading;
    this.fadingFrom = other.fadingFrom;
    this.fadingTo = other.fadingTo;
  }
}
