import type { Vector3 } from "../../core/math";
import { type ExpressionVector3, toExpVec3 } from "../../expressions/expressionVector3";
import type { Plugin } from "../plugin/plugin";
import { PluginChangeType } from "../plugin/pluginEnums";
import type { Selection } from "../selection/selection";
import { SelectableWithoutRotateAndScale } from "./selectable";

/**
 * The point that a camera or a light is aimed at, always on the negative z axis of its parent. It lies in the parent's
 * origin until its distance is set, and at least 1 away from then on.
 */
export class PluginTarget extends SelectableWithoutRotateAndScale {
  constructor(protected override readonly parentObject: Plugin) {
    super();
  }

  /** The parent's type, which lists and menus show for the target. */
  getType(): string {
    return this.parentObject.getType();
  }

  override setParentObject(_parent: Plugin | null): void {}

  /** Whether it is selected as a part of its parent. */
  isSelected(selection: Selection): boolean {
    return selection.object === this.parentObject && selection.getSubObjects().has(this);
  }

  getDistance(): number {
    return this.position.length();
  }

  /** The parent's change is marked "freeze" when `freeze` is set. */
  setDistance(distance: number, freeze = false): void {
    const z = -Math.max(1, distance);
    if (z === this.position.z) return;
    this.position.set(0, 0, z);
    this.sigTransform.emit();
    this.parentObject.emitChange(PluginChangeType.TRANSFORM, freeze ? "freeze" : undefined);
  }

  getPositionExpression(): ExpressionVector3 {
    return toExpVec3(this.position);
  }

  /** Only the length of the vector counts. */
  override setPosition(position: Readonly<Vector3>): void {
    this.setDistance(position.length());
  }

  // A point has no size.

  getLocalSizeExpression(): null {
    return null;
  }

  setDesiredSize(_size: Readonly<Vector3>): void {}
}
