import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { alwaysNew, field, storeFields, withFields } from "../../core/settings/fields";
import type { RenderCollector } from "../../scene/sceneServices";
import { decomposeTransform } from "../decomposeTransform";
import { attachHandle, beginHandleTask, copyHandle, isHandleShown, setHandleMatrix } from "../handles";
import { Cloner } from "./cloner";
import { ClonerSettings, convertStep, ParameterMode } from "./clonerSettings";
import { SelectableHelperAxis } from "./selectableHelperAxis";

export type RadialPlane = "XY" | "YZ" | "XZ";

const [X, Y, Z] = [new Vector3(1, 0, 0), new Vector3(0, 1, 0), new Vector3(0, 0, 1)];

/** The axis of each plane, and the direction in which its angles start. */
const PLANES = new Map([
  ["YZ", { axis: X, start: Y }],
  ["XZ", { axis: Y, start: Z }],
]);
/** Unknown planes count as this one. */
const XY_PLANE = { axis: Z, start: X };

export class RadialClonerSettings extends withFields(ClonerSettings, {
  parameterMode: alwaysNew<ParameterMode>(ParameterMode.endPoint),
  count: 3,
  /** In degrees. */
  angle: 360,
  /** Whether the clones turn with their place. */
  align: true,
  /** Whether each child circles the axis from where it is. Otherwise `radius` and `startOffset` place the clones. */
  keepPositions: true,
  radius: 100,
  /** In degrees. */
  startOffset: 0,
  plane: field<RadialPlane>("XY"),
}) {
  /** A total is shared among all clones, so that the last one of a full turn doesn't fall on the first. */
  protected updateSettings(isPerStep: boolean): void {
    const stepCount = isPerStep ? this.count - 1 : this.count;
    storeFields<RadialClonerSettings>(this, { angle: convertStep(this.angle, stepCount, isPerStep) });
  }
}

/** Repeats its children around an axis, which its handle moves and tilts. */
export class RadialCloner extends Cloner<RadialClonerSettings> {
  override type: string = sceneObjects.RADIAL_CLONER;
  readonly helperObject = attachHandle(this, new SelectableHelperAxis());

  constructor(
    settings = new RadialClonerSettings(),
    name: string = sceneObjectsUiNames.RADIAL_CLONER,
    id?: string,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  override copy(other: RadialCloner): void {
    super.copy(other);
    copyHandle(this.helperObject, other.helperObject);
  }

  override canResetPivot(): boolean {
    return false;
  }

  override initWithBakingPosition(): boolean {
    return false;
  }

  protected *getCloneMatrices(origMatrix: Matrix4): Iterable<Matrix4> {
    const { count, angle, align, keepPositions, radius, startOffset } =
      this.settings.convertToPerStepSettings();
    const { position: center, orientation: tilt } = this.helperObject;
    const { position, orientation, scale } = decomposeTransform(origMatrix);
    const plane = this.getPlane();
    const axis = plane.axis.clone().applyQuaternion(tilt);
    const arm = keepPositions
      ? position.sub(center)
      : plane.start.clone().multiplyScalar(radius).applyQuaternion(tilt);
    const startAngle = keepPositions ? 0 : toRad(startOffset);
    for (let i = 0; i < count; i++) {
      const turn = new Quaternion().setFromAxisAngle(axis, startAngle + toRad(angle) * i);
      const place = arm.clone().applyQuaternion(turn).add(center);
      yield new Matrix4().compose(place, align ? turn.multiply(orientation) : orientation, scale);
    }
  }

  private getPlane(): typeof XY_PLANE {
    return PLANES.get(this.settings.plane) ?? XY_PLANE;
  }

  // The handle

  override getModificator(): SelectableHelperAxis {
    return this.helperObject;
  }

  getHelperLocalMatrix(): Matrix4 {
    return this.helperObject.getLocalMatrix();
  }

  setHelperLocalMatrix(matrix: Matrix4): void {
    setHandleMatrix(this.helperObject, matrix);
  }

  /** The handle keeps its scale. */
  resetHelper(): void {
    this.updateOrigGeometries();
    this.helperObject.setPosition(new Vector3());
    this.helperObject.setOrientation(new Quaternion());
  }

  /** Turns the handle's rod onto the axis of the plane. */
  planeToRotation(): Matrix4 {
    return new Matrix4().makeRotationFromQuaternion(
      new Quaternion().setFromUnitVectors(Z, this.getPlane().axis),
    );
  }

  protected override drawHandles(scene: RenderCollector, worldMatrix: Matrix4): void {
    if (!isHandleShown(this, scene)) return;
    const task = beginHandleTask(this, scene, {
      worldMatrix: this.getHelperLocalMatrix().multiply(this.planeToRotation()).premultiply(worldMatrix),
      geometry: this.helperObject.getGeometry(),
      material: this.helperObject.edgesMaterial,
    });
    task.bakePreview = this.isBakePreviewEnabled();
    scene.addMeshTask(task);
  }
}
