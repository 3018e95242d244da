import { Matrix4, Vector3 } from "../../core/math";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { copied, storeFields, withFields } from "../../core/settings/fields";
import { Cloner } from "./cloner";
import { ClonerSettings, convertStep } from "./clonerSettings";

export class GridClonerSettings extends withFields(ClonerSettings, {
  /** The layers along each axis. */
  count: copied(new Vector3(3, 3, 3)),
  stepOffset: copied(new Vector3(200, 200, 200)),
}) {
  protected updateSettings(isPerStep: boolean): void {
    const counts = this.count.toArray();
    const offsets = this.stepOffset.toArray().map((value, i) => convertStep(value, counts[i] - 1, isPerStep));
    storeFields<GridClonerSettings>(this, { stepOffset: new Vector3().fromArray(offsets) });
  }
}

/** Repeats its children on a lattice along its own axes, which starts where each child is. */
export class GridCloner extends Cloner<GridClonerSettings> {
  override type: string = sceneObjects.GRID_CLONER;

  constructor(
    settings = new GridClonerSettings(),
    name: string = sceneObjectsUiNames.GRID_CLONER,
    id?: string,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  protected *getCloneMatrices(origMatrix: Matrix4): Iterable<Matrix4> {
    const { count, stepOffset: step } = this.settings.convertToPerStepSettings();
    if (!(count.y > 0 && count.z > 0)) return; // no limit on clones would end a loop that makes none
    for (let i = 0; i < count.x; i++) {
      for (let j = 0; j < count.y; j++) {
        for (let k = 0; k < count.z; k++) {
          yield new Matrix4().makeTranslation(step.x * i, step.y * j, step.z * k).multiply(origMatrix);
        }
      }
    }
  }
}
