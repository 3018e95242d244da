import type { Vector3 } from "../core/math";
import { ColoredMaterial } from "./coloredMaterial";
import { MaterialType } from "./materialEnums";

/** The look of edges, boxes and helper lines. */
export class MaterialLine extends ColoredMaterial {
  readonly type = MaterialType.LINE;
  private pOffset = 1;

  constructor(
    color?: Vector3,
    opacity = 1,
    private pDashed = false,
  ) {
    super(color, opacity);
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

  override copyProperSettings(other: MaterialLine): void {
    super.copyProperSettings(other);
    this.pOffset = other.pOffset;
    this.pDashed = other.pDashed;
  }
}
