import { constants } from "../../core/constants";
import { Matrix4, Vector3 } from "../../core/math";
import { getLookQuaternion, getPerpendicularUnitVector, toRad } from "../../core/math/mathHelpers";
import { Signal } from "../../core/signal";
import { getOrAdd } from "../../core/values/getOrAdd";
import { getRayPlaneIntersection } from "../../geometry/tools/lines";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import { MaterialLine } from "../../materials/materialLine";
import type { SnapResult } from "../../render/picking/snapper";
import type { Camera } from "../../scene/cameras/camera";
import { CameraType } from "../../scene/cameras/cameraSettings";
import { Selectable } from "../../scene/handles/selectable";
import { beginMeshTask } from "../../scene/meshTask";
import type { RenderCollector } from "../../scene/sceneServices";
import type { ColorKey, ColorSet } from "../gizmoColors";
import { gizmoParams } from "../gizmoParams";
import { type GizmoPointerEvent, getPointerRay } from "../gizmoPointerEvent";
import type { GizmoSet } from "../gizmoSet";
import type { SnapProvider } from "../snapProvider";
import { GizmoHandleModel, GizmoHandleModelScale, type GizmoLabelProvider } from "./labelModels";

export const { BEHAVIOUR, UPDATE_TYPE } = constants.GIZMO_HANDLE;
export type HandleBehaviour = (typeof BEHAVIOUR)[keyof typeof BEHAVIOUR];

/** One drawn piece of a handle. It isn't drawn in a state for which it has no colour. */
export interface GizmoHandleGeometry {
  readonly geometry: QeltBufferGeometry;
  /** Within the handle. */
  readonly transform?: Matrix4;
  readonly color?: ColorKey;
  readonly highlightColor?: ColorKey;
  /** Fades out with the distance from the handle's origin. */
  readonly fading?: boolean;
  /** Is measured in the world instead of in CSS pixels. */
  readonly worldSize?: boolean;
  readonly linesOnly?: boolean;
}

export interface GizmoHandleConfig {
  readonly labelProvider?: GizmoLabelProvider;
  readonly snapProvider?: SnapProvider;
}

/** Of the x, y and z axes. */
const LABEL_COLORS = ["red", "green", "blue"];
const LINE_SUFFIX = "_line";
const SELECT_PRIORITY = 10;
const handleMatrix = new Matrix4();

/** The base of all handles: it draws its pieces, lights up under the pointer, and turns drags into models. */
export class GizmoHandle extends Selectable {
  readonly sigClick = new Signal<GizmoHandleModel>();
  readonly sigDoubleClick = new Signal<GizmoHandleModel>();
  readonly sigDragStart = new Signal<GizmoHandleModel>();
  readonly sigDragMove = new Signal<GizmoHandleModel>();
  readonly sigDragEnd = new Signal<GizmoHandleModel>();
  readonly sigHighlighted = new Signal<boolean>();

  parentGizmoSet: GizmoSet | null = null;
  /** The handle's frame; the first is its direction. */
  readonly axes = [new Vector3(1, 0, 0), new Vector3(0, 1, 0), new Vector3(0, 0, 1)] as const;
  /** The object's axes that the handle acts on. */
  protected indices: readonly number[] = [0];
  protected updateType: number = UPDATE_TYPE.STATIC;
  /** Of the last click or move. */
  protected model: GizmoHandleModel | null = null;

  // The drag plane, and where the pointer met it when the drag began
  protected readonly startGizmoPosition = new Vector3();
  protected readonly intersectionPlaneNormal = new Vector3(0, 0, 1);
  protected readonly startIntersectionPoint = new Vector3();

  private geometries: readonly GizmoHandleGeometry[] = [];
  /** Render tasks keep their matrix, so each piece has its own. */
  private worldMatrices: Matrix4[] = [];
  private readonly materialFlatColorMap = new Map<string, MaterialFlatColor>();
  private readonly materialLineMap = new Map<string, MaterialLine>();
  private visible = true;
  private highlighted = false;
  private active = false;
  private hasLabelOnClick = true;
  private hoverTimeOut: ReturnType<typeof setTimeout> | undefined;

  constructor(
    readonly name = "",
    readonly handleBehaviour: HandleBehaviour = BEHAVIOUR.NOT_SET,
    protected readonly config: GizmoHandleConfig = {},
  ) {
    super();
  }

  override isGizmo(): boolean {
    return true;
  }

  // Set-up

  setGeometries(geometries: readonly GizmoHandleGeometry[]): this {
    this.geometries = geometries;
    this.worldMatrices = geometries.map(() => new Matrix4());
    return this;
  }

  setColorMap(colors: ColorSet): this {
    for (const [key, { x, y, z, w }] of Object.entries(colors)) {
      const material = key.endsWith(LINE_SUFFIX)
        ? getOrAdd(this.materialLineMap, key.replace(LINE_SUFFIX, ""), () => new MaterialLine())
        : getOrAdd(this.materialFlatColorMap, key, createFaceMaterial);
      material.colorValue = new Vector3(x, y, z);
      material.opacityExp.setCachedValue(w);
    }
    return this;
  }

  setIndices(indices: readonly number[]): this {
    this.indices = indices;
    return this;
  }

  setLabelOnClick(hasLabel: boolean): void {
    this.hasLabelOnClick = hasLabel;
  }

  setDirection(direction: Vector3): this {
    return this.setDirections(direction, getPerpendicularUnitVector(direction));
  }

  setDirections(direction1: Vector3, direction2: Vector3): this {
    const [first, second, normal] = this.axes;
    first.copy(direction1).normalize();
    second.copy(direction2).normalize();
    normal.crossVectors(first, second).normalize();
    this.euler.setFromQuaternion(this.orientation.copy(getLookQuaternion(first, normal)));
    return this;
  }

  // States

  isVisible(): boolean {
    return this.visible;
  }

  setVisible(visible: boolean): void {
    this.visible = visible;
  }

  /** Whether it is being dragged. */
  isActive(): boolean {
    return this.active;
  }

  isHighlighted(): boolean {
    return this.highlighted;
  }

  /** Lights up after a delay, so that a passing pointer makes nothing flash. */
  override setHighlighted(highlighted: boolean, callback?: () => void): void {
    if (!highlighted) this.onHighlighted(false);
    else if (!this.highlighted)
      this.hoverTimeOut ??= setTimeout(
        () => this.onHighlighted(true, true, callback),
        gizmoParams.hoverDelay,
      );
  }

  onHighlighted(highlighted: boolean, emitSignal = true, callback?: () => void): void {
    this.highlighted = highlighted;
    clearTimeout(this.hoverTimeOut);
    this.hoverTimeOut = undefined;
    callback?.();
    if (emitSignal) this.sigHighlighted.emit(highlighted);
  }

  // Drawing

  isInVisibleAngle(_camera: Camera): boolean {
    return true;
  }

  isGeometryInVisibleAngle(_camera: Camera, _piece: GizmoHandleGeometry): boolean {
    return true;
  }

  /** Turns the handle's xy plane to face the camera. */
  updateBillboard(camera: Camera): void {
    const { directionVector, upVector } = camera.getTargetViewData();
    if (this.parentGizmoSet)
      directionVector.applyQuaternion(this.parentGizmoSet.getOrientation().clone().invert());
    const look = getLookQuaternion(directionVector, upVector);
    this.setDirections(
      new Vector3(0, 1, 0).applyQuaternion(look),
      new Vector3(0, 0, 1).applyQuaternion(look),
    );
  }

  collectRenderTasks(scene: RenderCollector, camera: Camera, pickIndex: number, setMatrix: Matrix4): void {
    if (!this.visible || !this.isInVisibleAngle(camera)) return;
    if (this.updateType === UPDATE_TYPE.BILLBOARD) this.updateBillboard(camera);
    handleMatrix.multiplyMatrices(setMatrix, this.getLocalMatrix());
    for (const [i, piece] of this.geometries.entries()) {
      const key = this.highlighted ? piece.highlightColor : piece.color;
      if (!key || !this.isGeometryInVisibleAngle(camera, piece)) continue;
      const worldMatrix = this.worldMatrices[i].copy(handleMatrix);
      if (piece.transform) worldMatrix.multiply(piece.transform);
      const faces = piece.linesOnly ? undefined : this.materialFlatColorMap.get(key);
      if (faces) faces.fading = piece.fading ?? false;

      const task = beginMeshTask(worldMatrix, piece.geometry);
      task.facesMaterial = faces ?? null;
      task.edgesMaterial = (piece.linesOnly && this.materialLineMap.get(key)) || null;
      task.selectionSubindex = pickIndex;
      task.selectPriority = SELECT_PRIORITY;
      task.constantScreenSize = !piece.worldSize;
      task.isGizmo = true;
      scene.addMeshTask(task);
    }
  }

  // The view

  /** The point that drag planes pass through. */
  protected getAnchor(): Vector3 | undefined {
    return this.parentGizmoSet?.getPosition();
  }

  /** The line of sight, as a unit vector of either sign. */
  getEyeVectorFromCamera(camera: Camera, position = this.getAnchor()): Vector3 {
    const view = camera.getTargetViewData();
    if (camera.cameraType !== CameraType.PERSPECTIVE) return view.lookAtVector;
    return view.position.sub(position?.lengthSq() ? position : this.startGizmoPosition).normalize();
  }

  /** Whether the handle's xy plane is seen from at least this many degrees off edge-on. */
  protected isPlaneSeenFrom(camera: Camera, degrees: number): boolean {
    return Math.abs(this.getEyeVectorFromCamera(camera).dot(this.axes[2])) >= Math.sin(toRad(degrees));
  }

  /** Where the pointer meets the drag plane; where the drag began, if it runs parallel to it. */
  getPlaneIntersectPoint(event: GizmoPointerEvent): Vector3 {
    const { origin, direction } = getPointerRay(event);
    const point = getRayPlaneIntersection(
      origin,
      direction,
      this.startGizmoPosition,
      this.intersectionPlaneNormal,
    );
    return Number.isFinite(point.lengthSq()) ? point : this.startIntersectionPoint.clone();
  }

  // Drags

  getStartGizmoPosition(): Readonly<Vector3> {
    return this.startGizmoPosition;
  }

  requiresSnappedPositionForDragMove(): boolean {
    return false;
  }

  protected getDragPlaneNormal(_camera: Camera): Vector3 {
    return this.axes[2];
  }

  /** The result of a drag to the event's position. */
  protected createDragModel(
    event: GizmoPointerEvent,
    _snap: SnapResult | null,
    _gridResolution: number,
  ): GizmoHandleModel {
    return new GizmoHandleModel(this, event);
  }

  /** A model that changes nothing, for the kinds that have one. */
  protected createNeutralModel(_event: GizmoPointerEvent): GizmoHandleModel | null {
    return null;
  }

  /** @param _startDragObject false for a drag that moves only the gizmo */
  dragStart(event: GizmoPointerEvent, _startDragObject = true): void {
    this.removeLabel();
    this.active = true;
    this.startGizmoPosition.copy(this.getAnchor() ?? this.startGizmoPosition);
    this.intersectionPlaneNormal.copy(this.getDragPlaneNormal(event.viewport.camera));
    this.startIntersectionPoint.copy(this.getPlaneIntersectPoint(event));
    this.sigDragStart.emit(new GizmoHandleModel(this, event));
  }

  dragMove(event: GizmoPointerEvent, snap: SnapResult | null = null, gridResolution = 0): void {
    this.model = this.createDragModel(event, snap, gridResolution);
    this.sigDragMove.emit(this.model);
  }

  dragEnd(): void {
    this.active = false;
    if (this.model) this.sigDragEnd.emit(this.model);
  }

  /** Takes the drag back, then ends it. */
  dragInterrupt(event: GizmoPointerEvent): void {
    const neutral = this.createNeutralModel(event);
    if (neutral) {
      this.model = neutral;
      this.sigDragMove.emit(neutral);
    }
    this.dragEnd();
  }

  protected snapTranslation(value: number, gridResolution: number): number {
    return this.config.snapProvider?.snapTranslation(value, gridResolution) ?? value;
  }

  // Clicks and typed values

  override click(event: GizmoPointerEvent): void {
    this.clickCommon(this.createNeutralModel(event) ?? new GizmoHandleModel(this, event), event);
  }

  override doubleClick(): void {
    this.sigDoubleClick.emit(new GizmoHandleModel(this, this.model?.event ?? null));
  }

  removeLabel(): void {
    this.config.labelProvider?.hideLabel();
  }

  protected clickCommon(model: GizmoHandleModel, event: GizmoPointerEvent): void {
    this.model = model;
    const { labelProvider } = this.config;
    if (labelProvider && this.hasLabelOnClick) this.showLabel(labelProvider, model, event);
    this.sigClick.emit(new GizmoHandleModel(this, event));
  }

  /** Listeners get a typed value as a drag of one step. */
  private showLabel(provider: GizmoLabelProvider, model: GizmoHandleModel, event: GizmoPointerEvent): void {
    this.sigDragStart.emit(model);
    const text = model.getLabelValue();
    const isPerIndex = text.split(",").length === this.indices.length;
    const [x, y] = [event.clientX, event.clientY].map((value) => Math.round(value + constants.SIZES.CURSOR));
    const scale = model instanceof GizmoHandleModelScale ? model : undefined;
    const commit = (typed: string) => {
      model.setFromLabelValue(typed);
      this.sigDragMove.emit(model);
      this.removeLabel();
    };
    provider.showLabel({ x, y }, text, commit, {
      forceTurnedOn: true,
      readOnly: false,
      focus: true,
      operationButton: model.getOperation(),
      labelColors: isPerIndex ? this.indices.map((axis) => LABEL_COLORS[axis]) : LABEL_COLORS,
      onRemoved: () => this.sigDragEnd.emit(model),
      convertScaleToSize: scale?.convertScaleToSize,
      convertSizeToScale: scale?.convertSizeToScale,
    });
  }
}

function createFaceMaterial(): MaterialFlatColor {
  const { fadingFrom, fadingTo } = gizmoParams;
  return Object.assign(new MaterialFlatColor(), { doubleSided: false, fadingFrom, fadingTo });
}
