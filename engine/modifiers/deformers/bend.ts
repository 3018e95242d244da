import { Quaternion, Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { copyFields, field, withFields } from "../../core/settings/fields";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { ModifierSettings } from "../modifierSettings";
import { deformPositionsAndNormals } from "./deformCorners";
import { getCenterFrame, getDeformedHeight } from "./deformFrame";
import { SimpleDeform } from "./simpleDeform";
import { SimpleDeformAxis, SimpleDeformLimits } from "./simpleDeformEnums";

export class BendSettings extends withFields(ModifierSettings, {
  limits: field<SimpleDeformLimits>(SimpleDeformLimits.unlimited),
  /** The arc that the cage's length is bent to, in degrees. */
  angle: 20,
  /** Turns the plane of the arc about the axis, in degrees. */
  direction: 0,
  axis: field<SimpleDeformAxis>(SimpleDeformAxis.z),
}) {
  /** Emits even when nothing differs. */
  override copy(other: BendSettings): void {
    copyFields<BendSettings>(this, other);
    this.sigChange.emit(this);
  }
}

/** Bends its children along an axis of the cage onto a circular arc, towards the frame's -x. */
export class Bend extends SimpleDeform<BendSettings> {
  override type: string = sceneObjects.BEND;

  constructor(
    settings = new BendSettings(),
    name: string = sceneObjectsUiNames.BEND,
    id?: string,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  protected deform(geometry: QeltBufferGeometry, limits: SimpleDeformLimits): void {
    const { angle, direction, axis } = this.settings;
    if (angle === 0) return;
    const frame = getCenterFrame(this.helperObject, axis);
    const { origin, orientation, dims } = frame;
    orientation.multiply(new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), toRad(direction)));
    origin.add(new Vector3(0, 0, -dims.z / 2).applyQuaternion(orientation));
    const radius = dims.z / toRad(angle);
    deformPositionsAndNormals(geometry, frame, (point, normal) => {
      const height = getDeformedHeight(point, dims, limits);
      const cos = Math.cos(height / radius);
      const sin = Math.sin(height / radius);
      const arm = point.x + radius;
      const rest = point.z - height; // goes straight on from the end of the arc
      point.set(arm * cos - radius - rest * sin, point.y, arm * sin + rest * cos);
      normal.set(normal.x * cos - normal.z * sin, normal.y, normal.x * sin + normal.z * cos);
    });
  }
}
