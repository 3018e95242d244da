import { Matrix4, Vector3 } from "../../core/math";
import { PluginTarget } from "../handles/pluginTarget";
import { TARGET_LINE_GEOMETRY } from "../outlines/outlineShapes";
import type { Selection } from "../selection/selection";
import { Light, type LightShape, type LightType } from "./light";
import type { LightSettings } from "./lightSettings";

/** A light's position and orientation in the world. The vectors are of unit length. */
export interface LightViewData {
  readonly target: Vector3;
  readonly position: Vector3;
  readonly lookAtVector: Vector3;
  /** From the target to the light. */
  readonly directionVector: Vector3;
  readonly distance: number;
}

/** A light that shines along its negative z axis, at a target there. */
export abstract class LightWithTarget<
  Settings extends LightSettings = LightSettings,
> extends Light<Settings> {
  readonly targetPoint = new PluginTarget(this);

  constructor(
    lightType: LightType,
    name: string,
    settings: Settings,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(lightType, name, settings, id, instanceId);
    this.targetPoint.setDistance(200);
  }

  override copy(other: this): void {
    super.copy(other);
    this.targetPoint.setDistance(other.targetPoint.getDistance());
  }

  getTargetPoint(): PluginTarget {
    return this.targetPoint;
  }

  getTargetViewData(): LightViewData {
    const matrix = this.getMatrix();
    const position = new Vector3().setFromMatrixPosition(matrix);
    const target = this.targetPoint.getPosition().applyMatrix4(matrix);
    const lookAtVector = target.clone().sub(position).normalize();
    return {
      target,
      position,
      lookAtVector,
      directionVector: lookAtVector.clone().negate(),
      distance: target.distanceTo(position),
    };
  }

  /** In the space of the parent, as is the target's. */
  getLocalLightPosition(): Vector3 {
    return this.getPosition();
  }

  getLocalTargetPosition(): Vector3 {
    return this.targetPoint.getPosition().applyMatrix4(this.getLocalMatrix());
  }

  protected override isSelected(selection: Selection): boolean {
    return super.isSelected(selection) || this.targetPoint.isSelected(selection);
  }

  protected getTargetLine(): LightShape {
    return [TARGET_LINE_GEOMETRY, new Matrix4().makeScale(1, 1, this.targetPoint.getDistance())];
  }
}
