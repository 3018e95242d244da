import { Vector3 } from "../core/math";
import { MaterialInterface } from "./materialInterface";

/** What the materials of one colour have in common. */
export abstract class ColoredMaterial extends MaterialInterface {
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
    this.emitSettingsChange();
  }

  copyProperSettings(other: ColoredMaterial): void {
    this.pColorValue.copy(other.pColorValue);
  }
}
