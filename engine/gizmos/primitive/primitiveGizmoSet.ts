import { type Matrix4, Vector3 } from "../../core/math";
import type { PrimitivePluginBaseClass } from "../../objects/primitives/primitivePluginBaseClass";
import type { CameraViewData } from "../../scene/cameras/cameraProjection";
import type { GizmoSet } from "../gizmoSet";
import { type GizmoHandleModel, GizmoHandleModelTranslate, roundModelValue } from "../handles/labelModels";
import { SizeControlArcHandle, SizeControlArrowHandle, type SizeControlHandle } from "./sizeControlHandles";

export interface CameraProvider {
  getTargetViewData(): Pick<CameraViewData, "lookAtVector" | "rightVector" | "upVector">;
}

/** Where handles are shown, and from where they are seen. */
export interface HandleHost {
  readonly gizmoSet: GizmoSet;
  readonly cameraProvider: CameraProvider;
}

/** The name of a handle in lower case. "r" is the roundness. */
export type SizeKey = "x" | "x2" | "y" | "z" | "r";
/** 0 for what a kind doesn't have. */
export type PrimitiveSize = Record<SizeKey, number>;

/** How a kind's handles edit its settings. */
export interface SizeRules {
  /** By key, the name of a number among the settings. Each gets a handle. */
  readonly settings: Readonly<Partial<Record<SizeKey, string>>>;
  /** Of dragged values; 1 by default. */
  readonly decimals?: number;
  /** For a kind whose z is a height. It then stops there, while other lengths grow again beyond 0. */
  readonly minHeight?: number;
  /** Whether Shift scales all values in proportion. */
  readonly scalesWithShift?: boolean;
  /** The largest roundness up to `r` that the other values allow. */
  clampRoundness?(size: PrimitiveSize): number;
}

export const ORIGIN = new Vector3();
export const MIN_HEIGHT = 0.1;
export const X_AXIS = new Vector3(1, 0, 0);
export const Y_AXIS = new Vector3(0, 1, 0);
export const Z_AXIS = new Vector3(0, 0, 1);
const PARALLEL = 1e-5;

/**
 * The handles of one primitive. Kinds place them in the frame of the generated mesh, whose origin is its base point.
 * The gizmo set itself stays at the world's origin.
 */
export abstract class PrimitiveGizmoSet<
  Primitive extends PrimitivePluginBaseClass = PrimitivePluginBaseClass,
> {
  readonly handles = new Map<SizeKey, SizeControlHandle>();
  /** From the primitive's frame to the world, as of the placement that is running. */
  private frame: Matrix4;
  protected view: ReturnType<CameraProvider["getTargetViewData"]>;

  constructor(
    protected readonly plugin: Primitive,
    private readonly host: HandleHost,
    private readonly rules: SizeRules,
  ) {
    this.frame = this.readFrame();
    this.view = host.cameraProvider.getTargetViewData();
    for (const key of Object.keys(rules.settings) as SizeKey[]) this.addHandle(key);
  }

  updateHandlesPositions(): void {
    this.frame = this.readFrame();
    this.view = this.host.cameraProvider.getTargetViewData();
    this.placeHandles(this.getSize());
  }

  protected abstract placeHandles(size: PrimitiveSize): void;

  // Settings

  getSize(): PrimitiveSize {
    const size = { x: 0, x2: 0, y: 0, z: 0, r: 0 };
    for (const key of this.handles.keys()) size[key] = this.readValue(key);
    return size;
  }

  /** Writes only what differs, so that the other values keep their formulas. */
  setSize(size: PrimitiveSize): void {
    for (const key of this.handles.keys())
      if (size[key] !== this.readValue(key)) this.writeValue(key, size[key]);
  }

  protected readValue(key: SizeKey): number {
    return Reflect.get(this.plugin.settings, this.rules.settings[key] as string);
  }

  protected writeValue(key: SizeKey, value: number): void {
    Reflect.set(this.plugin.settings, this.rules.settings[key] as string, value);
  }

  protected clampRoundness(size: PrimitiveSize): number {
    return this.rules.clampRoundness?.(size) ?? size.r;
  }

  // Drags

  private addHandle(key: SizeKey): void {
    const handle = new (key === "r" ? SizeControlArcHandle : SizeControlArrowHandle)(key.toUpperCase());
    let start: PrimitiveSize;
    handle.sigDragStart.connect((model: GizmoHandleModel) => {
      start = this.getSize();
      if (model instanceof GizmoHandleModelTranslate && model.isFromZero) model.value = start[key];
    });
    handle.sigDragMove.connect((model) => {
      if (model instanceof GizmoHandleModelTranslate) this.setSize(this.getDraggedSize(start, key, model));
    });
    this.handles.set(key, handle);
  }

  private getDraggedSize(
    start: PrimitiveSize,
    key: SizeKey,
    model: GizmoHandleModelTranslate,
  ): PrimitiveSize {
    const { decimals = 1, scalesWithShift = true } = this.rules;
    // The arc's direction is outwards, where the edge gets sharper.
    const dragged =
      key === "r"
        ? this.clampRoundness({ ...start, r: this.clampRoundness(start) - model.value })
        : start[key] + model.value;
    const value = this.limit(
      key,
      model.isFromZero ? roundModelValue(model.value, 1) : roundModelValue(dragged, decimals),
    );

    const size = { ...start, [key]: value };
    if (key === "r" || !scalesWithShift || !model.event?.shiftKey) return size;
    const factor = start[key] === 0 ? 0 : value / start[key];
    for (const other of this.handles.keys()) if (other !== key) size[other] *= factor;
    return size;
  }

  private limit(key: SizeKey, value: number): number {
    const min = key === "r" ? 0 : key === "z" ? this.rules.minHeight : undefined;
    return min === undefined ? Math.abs(value) : Math.max(value, min);
  }

  // Placement. Arguments are in the primitive's frame, and stay unchanged.

  private readFrame(): Matrix4 {
    const { plugin } = this;
    return plugin.getParentMatrix().multiply(plugin.getLocalMatrix()).multiply(plugin.additionalMatrix);
  }

  private toWorldPoint(point: Vector3): Vector3 {
    return point.clone().applyMatrix4(this.frame);
  }

  protected toWorldDirection(direction: Vector3): Vector3 {
    return direction.clone().transformDirection(this.frame);
  }

  /** Takes a direction of the world, and returns the nearest unit vector in the primitive's xy plane. */
  protected flatten(direction: Vector3): Vector3 {
    return direction.clone().transformDirection(this.frame.clone().invert()).setZ(0).normalize();
  }

  /** 1 when the direction points towards the camera's side, else -1. */
  protected getFacingSign(direction: Vector3): 1 | -1 {
    return this.view.lookAtVector.dot(this.toWorldDirection(direction)) > 0 ? -1 : 1;
  }

  /** In the world, to the right of the z axis on screen. Null when the camera looks along that axis. */
  protected getRightOfAxis(): Vector3 | null {
    return this.isSeenAtAngle(Z_AXIS)
      ? this.view.lookAtVector.clone().cross(this.toWorldDirection(Z_AXIS))
      : null;
  }

  /** In the xy plane: where a round primitive has its right outline. */
  protected getRightDirection(): Vector3 {
    return this.flatten(this.getRightOfAxis() ?? this.view.rightVector);
  }

  /** The signs of x and y of the corner that is outermost on the left of the screen. */
  protected getLeftCorner(): [x: number, y: number] {
    const left = this.getRightOfAxis()?.negate() ?? this.view.upVector.clone().sub(this.view.rightVector);
    const [x, y] = [X_AXIS, Y_AXIS].map((axis) => this.toWorldDirection(axis).dot(left));
    return Math.abs(x + y) > Math.abs(x - y)
      ? [Math.sign(x + y), Math.sign(x + y)]
      : [Math.sign(x - y), Math.sign(y - x)];
  }

  protected isSeenAtAngle(direction: Vector3): boolean {
    return this.toWorldDirection(direction).cross(this.view.lookAtVector).length() > PARALLEL;
  }

  /** Puts a handle at the end of the length that it sets, or hides it while the camera looks along that length. */
  protected placeArrow(key: SizeKey, start: Vector3, direction: Vector3, length: number): void {
    const handle = this.handles.get(key);
    if (!(handle instanceof SizeControlArrowHandle) || !this.isSeenAtAngle(direction)) {
      this.hide(key);
      return;
    }
    const end = this.toWorldPoint(start.clone().addScaledVector(direction, length));
    handle.setDirection(this.toWorldDirection(direction)).setPosition(end);
    handle.setLineLength(end.distanceTo(this.toWorldPoint(start)));
    this.host.gizmoSet.addHandle(handle);
  }

  /** For a length that is centred on the z axis: the handle lies at the end that faces the camera. */
  protected placeAcross(key: SizeKey, axis: Vector3, length: number, height: number): void {
    const direction = axis.clone().multiplyScalar(this.getFacingSign(axis));
    this.placeArrow(
      key,
      new Vector3(0, 0, height).addScaledVector(direction, -length / 2),
      direction,
      length,
    );
  }

  /** Puts the roundness handle on the middle of a rounded edge. `along` spans the arc's plane with `outward`. */
  protected placeArc(center: Vector3, radius: number, outward: Vector3, along: Vector3): void {
    const handle = this.handles.get("r");
    if (!(handle instanceof SizeControlArcHandle)) return;
    const position = center.clone().addScaledVector(outward.clone().normalize(), radius);
    handle.setDirections(outward, along).setPosition(position);
    const arcFrame = handle.getMatrix().premultiply(this.frame);
    handle.setDirections(this.toWorldDirection(outward), this.toWorldDirection(along));
    handle.setPosition(this.toWorldPoint(position));
    handle.setArcSizeAndScale(radius, arcFrame);
    this.host.gizmoSet.addHandle(handle);
  }

  protected hide(key: SizeKey): void {
    this.host.gizmoSet.removeHandle(key.toUpperCase());
  }
}
