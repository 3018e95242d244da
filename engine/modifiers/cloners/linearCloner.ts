import { Matrix4, Vector3 } from "../../core/math";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { copied, storeFields, withFields } from "../../core/settings/fields";
import { decomposeTransform } from "../decomposeTransform";
import { Cloner, MAX_CLONED_PIECES } from "./cloner";
import { ClonerSettings, convertStep } from "./clonerSettings";
import { getRotationFromDegrees } from "./getRotationFromDegrees";

export class LinearClonerSettings extends withFields(ClonerSettings, {
  count: 3,
  stepOffset: copied(new Vector3(200, 0, 0)),
  /** The factor after one step. It grows by the same amount with each further one. */
  stepScale: copied(new Vector3(1, 1, 1)),
  /** Turns each clone about its own origin, in degrees. */
  stepRotate: copied(new Vector3()),
  /** Turns the offset, which bends the row, in degrees. */
  stepRotatePosition: copied(new Vector3()),
  /** How many steps come before the first clone. */
  startOffset: 0,
}) {
  protected updateSettings(isPerStep: boolean): void {
    const convert = (vector: Vector3) =>
      vector.fromArray(vector.toArray().map((value) => convertStep(value, this.count - 1, isPerStep)));
    storeFields<LinearClonerSettings>(this, {
      stepOffset: convert(this.stepOffset),
      stepScale: convert(this.stepScale.subScalar(1)).addScalar(1),
      stepRotate: convert(this.stepRotate),
      stepRotatePosition: convert(this.stepRotatePosition),
    });
  }
}

/** Repeats its children along a row, each clone shifted, turned and scaled a step further than the one before. */
export class LinearCloner extends Cloner<LinearClonerSettings> {
  override type: string = sceneObjects.LINEAR_CLONER;

  constructor(
    settings = new LinearClonerSettings(),
    name: string = sceneObjectsUiNames.LINEAR_CLONER,
    id?: string,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  protected *getCloneMatrices(origMatrix: Matrix4): Iterable<Matrix4> {
    const settings = this.settings.convertToPerStepSettings();
    const { count, stepOffset, stepRotate, stepRotatePosition } = settings;
    const startOffset = Math.min(settings.startOffset, MAX_CLONED_PIECES); // skipped steps take time too
    const growth = settings.stepScale.subScalar(1);
    const { position, orientation, scale } = decomposeTransform(origMatrix);
    for (let i = 0; i < startOffset + count; i++) {
      if (i >= startOffset) {
        yield new Matrix4().compose(
          position,
          getRotationFromDegrees(stepRotate, i).multiply(orientation),
          growth.clone().multiplyScalar(i).addScalar(1).multiply(scale),
        );
      }
      position.add(stepOffset.clone().applyQuaternion(getRotationFromDegrees(stepRotatePosition, i + 1)));
    }
  }
}
