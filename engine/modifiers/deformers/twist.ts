/*
 * Turns points about the z axis of a frame on the cage's start face, in proportion to the height
 * that `getDeformedHeight` gives them under the current limits. The settings are read anew in each
 * call of `deform`, and nothing is kept between calls. The callback gets positions only, so
 * normals aren't turned along here.
 */
import { toRad } from "../../core/math/mathHelpers";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { field, withFields } from "../../core/settings/fields";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { ModifierSettings } from "../modifierSettings";
import { deformPositions } from "./deformCorners";
import { getDeformedHeight, getStartFaceFrame } from "./deformFrame";
import { SimpleDeform } from "./simpleDeform";
import { SimpleDeformAxis, SimpleDeformLimits } from "./simpleDeformEnums";

export class TwistSettings extends withFields(ModifierSettings, {
  limits: field<SimpleDeformLimits>(SimpleDeformLimits.unlimited),
  /** The turn of the far face, in degrees. */
  angle: 20,
  axis: field<SimpleDeformAxis>(SimpleDeformAxis.z),
}) {}

/** Turns its children about an axis of the cage, by an angle that grows with the distance from the start face. */
export class Twist extends SimpleDeform<TwistSettings> {
  override type: string = sceneObjects.TWIST;
  protected override readonly smoothsNormals = true;

  constructor(
    settings = new TwistSettings(),
    name: string = sceneObjectsUiNames.TWIST,
    id?: string,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  protected deform(geometry: QeltBufferGeometry, limits: SimpleDeformLimits): void {
    const { angle, axis } = this.settings;
    if (angle === 0) return;
    const frame = getStartFaceFrame(this.helperObject, axis);
    const { dims } = frame;
    // In radians per unit of height. 20 degrees over a cage 200 long give 0.349 / 200 = 0.00175,
    // so a point at height 100 turns by 10 degrees.
    const anglePerUnit = toRad(angle) / dims.z;
    deformPositions(geometry, frame, (point) => {
      const turn = anglePerUnit * getDeformedHeight(point, dims, limits);
      const cos = Math.cos(turn);
      const sin = Math.sin(turn);
      // Both sums are evaluated before `set` stores them. Assigning x first would feed the turned
      // x into y.
      point.set(point.x * cos - point.y * sin, point.x * sin + point.y * cos, point.z);
    });
  }
}
