import { Vector3 } from "../../core/math";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { field, withFields } from "../../core/settings/fields";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { ModifierSettings } from "../modifierSettings";
import { deformPositionsAndNormals } from "./deformCorners";
import { getCenterFrame } from "./deformFrame";
import { SimpleDeform } from "./simpleDeform";
import { SimpleDeformAxis, SimpleDeformLimits } from "./simpleDeformEnums";

const UNIT_CUBE_RADIUS = Math.sqrt(3) / 2;

const scratch = new Vector3();
const direction = new Vector3();

export class SpherifySettings extends withFields(ModifierSettings, {
  /** From the undeformed shape at 0 to the sphere at 1. */
  strength: 1,
  /** Any other than "unlimited" keeps to the cage. */
  limits: field<SimpleDeformLimits>(SimpleDeformLimits.unlimited),
}) {}

/** Pulls its children towards the sphere through the corners of the cage. */
export class SpherifyPlugin extends SimpleDeform<SpherifySettings> {
  override type: string = sceneObjects.SPHERIFY;

  constructor(
    settings = new SpherifySettings(),
    name: string = sceneObjectsUiNames.SPHERIFY,
    id?: string,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  protected deform(geometry: QeltBufferGeometry, limits: SimpleDeformLimits): void {
    const { strength } = this.settings;
    const frame = getCenterFrame(this.helperObject, SimpleDeformAxis.z);
    const { dims } = frame;
    const radius = dims.length() / 2;
    const isUnlimited = limits === SimpleDeformLimits.unlimited;
    deformPositionsAndNormals(geometry, frame, (point, normal) => {
      if (!isUnlimited && !isInsideHelperBox(scratch.copy(point).divide(dims), strength)) return;
      if (point.lengthSq() > 0) direction.copy(point).normalize();
      else direction.copy(normal);
      point.lerp(scratch.copy(direction).multiplyScalar(radius), strength);
      if (scratch.lerpVectors(normal, direction, strength).lengthSq() > 0) normal.copy(scratch).normalize();
    });
  }
}

/** Whether a point is inside the unit cube, as far as that is spherified itself. Its centre is not. */
function isInsideHelperBox(point: Vector3, strength: number): boolean {
  const distance = point.length();
  const toCube = distance / (2 * Math.max(Math.abs(point.x), Math.abs(point.y), Math.abs(point.z)));
  return distance < (1 - strength) * toCube + strength * UNIT_CUBE_RADIUS;
}
