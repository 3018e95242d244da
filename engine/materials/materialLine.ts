import { Vector3 } from "../core/math";
import { MaterialType } from "./materialEnums";
import { MaterialInterface } from "./materialInterface";

/** The look of edges, boxes and helper lines. */
export class MaterialLine extends MaterialInterface {
  readonly type = MaterialType.LINE;
  private pOffset = 1;

  /** Holds on to the given vector. */
  constructor(
    private readonly pColorValue = new Vector3(1, 1, 1),
    opacity = 1,
    private pDashed = false,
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

  /** How far lines are drawn in front of the faces that they lie on, in 1024ths. Setting it is always announced. */
  get offset(): number {
    return this.pOffset;
  }

  set offset(offset: number) {
    this.pOffset = offset;
    this.announceSettings();
  }

  /** Setting it is always announced. */
  get dashed(): boolean {
    return this.pDashed;
  }

  set dashed(dashed: boolean) {
    this.pDashed = dashed;
    this.announceSettings();
  }

  clone(): MaterialLine {
    const clone = new MaterialLine();
    clone.copy(this);
    return clone;
  }

  copyProperSettings(other: MaterialLine): void {
    this.pColorValue.copy(other.pColorValue);
    this.pOffset = other.pOffset;
    this.pDashed = other.pDashed;
  }
}
