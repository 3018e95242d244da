import type { Vector3 } from "../core/math";
import { copyFields, field, storeFields, withFields } from "../core/settings/fields";
import { ColoredMaterial } from "./coloredMaterial";
import { MaterialType } from "./materialEnums";

/** Setting such a field emits even when the value stays the same. */
const ALWAYS_NEW = { isCurrent: () => false };

/** The material of edges, boxes and helper lines. */
export class MaterialLine extends withFields(ColoredMaterial, {
  /** How far lines are drawn in front of the faces that they lie on, in 1024ths. */
  offset: field(1, ALWAYS_NEW),
  dashed: field(false, ALWAYS_NEW),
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
