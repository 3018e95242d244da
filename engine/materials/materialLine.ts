import type { Vector3 } from "../core/math";
import { alwaysNew, copyFields, storeFields, withFields } from "../core/settings/fields";
import { ColoredMaterial } from "./coloredMaterial";
import { MaterialType } from "./materialEnums";

/** The material of edges, boxes and helper lines. */
export class MaterialLine extends withFields(ColoredMaterial, {
  /** How far lines are drawn in front of the faces that they lie on, in 1024ths. */
  offset: alwaysNew(1),
  dashed: alwaysNew(false),
}) {
  readonly type = MaterialType.LINE;

  constructor(color?: Vector3, opacity = 1, dashed = false) {
    super(color, opacity);
    storeFields<MaterialLine>(this, { dashed });
  }

  clone(): MaterialLine {
    const clone = new MaterialLine();
    clone.copy(this);
    return clone;
  }

  override copyProperSettings(other: MaterialLine): void {
    super.copyProperSettings(other);
    copyFields<MaterialLine>(this, other);
  }
}
