// Longer operations are functions of the neighbouring files, which take the camera and import it as a type only. The
// fields are public for those; other code uses the operations.

import {
  type Box3,
  type Matrix4,
  OrthographicCamera,
  PerspectiveCamera,
  type Vector2,
  type Vector2Like,
  type Vector3,
} from "../../core/math";
import { InterpolationType } from "../../core/math/interpolation";
import { equalsFloatQuaternion, equalsFloatVec3 } from "../../core/math/mathHelpers";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import type { Expression } from "../../expressions/expression";
import { PluginTarget } from "../handles/pluginTarget";
import { Plugin } from "../plugin/plugin";
import type { ObjectStats } from "../plugin/pluginBakes";
import { PluginChangeType } from "../plugin/pluginEnums";
import type { RenderCollector } from "../sceneServices";
import { findSample, isSampleInShape } from "./aperture";
import { SelectableHelperCameraTriangle } from "./cameraHandle";
import { mixCameras } from "./cameraMix";
import {
  CameraSettingsAspectRatio,
  CameraSettingsPreview,
  CameraSettingsTurntable,
} from "./cameraNavigationSettings";
import * as projection from "./cameraProjection";
import { collectRenderTasks } from "./cameraRenderTasks";
import { CameraSettings, CameraType } from "./cameraSettings";
import type { CameraSettingsChange } from "./cameraSettingsGroup";
import {
  CameraSettingsCommon,
  CameraSettingsDepthOfField,
  CameraSettingsOrthographic,
  CameraSettingsPerspective,
  SafeFrameSettings,
} from "./cameraSettingsGroups";
import { createExportCameraData, type ExportCameraData } from "./exportCameraData";
import type { FieldOfViewSettings } from "./fieldOfViewSettings";

const { SETTINGS, DEFAULT, CAMERA_SAFE_FRAME } = PluginChangeType;

/**
 * A scene camera. It looks along its negative z axis, with y up, at a target on that axis, and is never
 * scaled.
 *
 * Its settings are groups of its own, which emit their changes through the camera. Getters return copies, and setters
 * copy values in.
 */
export class Camera extends Plugin<CameraSettings | null> {
  override type: string = sceneObjects.CAMERA;
  cameraType: CameraType = CameraType.PERSPECTIVE;
  readonly settingsCommon = new CameraSettingsCommon();
  readonly settingsPerspective = new CameraSettingsPerspective();
  readonly settingsOrthographic = new CameraSettingsOrthographic();
  readonly settingsDepthOfField = new CameraSettingsDepthOfField();
  settingsSafeFrame = new SafeFrameSettings();
  readonly settingsPreviewControls = new CameraSettingsPreview();
  readonly settingsPreviewTurntable = new CameraSettingsTurntable();
  readonly settingsAspectRatio = new CameraSettingsAspectRatio();
  /** The index in the sequence of lens samples. */
  dofSampleIndex = 0;
  /** Shifts the rendered image, in pixels. */
  aaOffset: Vector2 | null = null;
  /** Overrides the projection of the settings while blending between two kinds of camera. */
  mixedProjectionMatrix: Matrix4 | null = null;
  readonly targetPoint = new PluginTarget(this);

  // Transitions make a camera for every frame, which needs none of these.
  private ownPerspective: PerspectiveCamera | null = null;
  private ownOrthographic: OrthographicCamera | null = null;
  private ownTriangle: SelectableHelperCameraTriangle | null = null;

  constructor(id?: string | null, instanceId?: string | null) {
    super(id, sceneObjectsUiNames.CAMERA, null, instanceId);
    this.targetPoint.setDistance(100);
    this.followFieldOfView(this.settingsPerspective);
    this.followFieldOfView(this.settingsAspectRatio);
    this.settingsCommon.sigChange.connect(this.emitSettingsChange, this);
    this.settingsOrthographic.sigChange.connect(this.emitSettingsChange, this);
    this.settingsDepthOfField.sigChange.connect(this.emitSettingsChange, this);
    this.settingsPreviewControls.sigChange.connect(this.emitSettingsChange, this);
    this.settingsPreviewTurntable.sigChange.connect(this.emitSettingsChange, this);
  }

  private emitSettingsChange(): void {
    this.emitChange(SETTINGS);
  }

  private followFieldOfView(group: FieldOfViewSettings): void {
    group.sigChange.connect((change: CameraSettingsChange) => {
      if (change?.copy) for (const expression of group.getExpressions()) expression.interpret();
      this.emitSettingsChange();
    });
  }

  get cachedPerspective(): PerspectiveCamera {
    this.ownPerspective ??= new PerspectiveCamera();
    return this.ownPerspective;
  }

  get cachedOrthographic(): OrthographicCamera {
    this.ownOrthographic ??= new OrthographicCamera();
    return this.ownOrthographic;
  }

  get triangleSelectable(): SelectableHelperCameraTriangle {
    this.ownTriangle ??= new SelectableHelperCameraTriangle(this);
    return this.ownTriangle;
  }

  // Copying

  clone(): Camera {
    const clone = new Camera();
    clone.copy(this);
    return clone;
  }

  /** Copies everything but the offset for anti-aliasing. */
  override copy(other: Camera): void {
    super.copy(other);
    this.cameraType = other.cameraType;
    this.copySettings(other);
    this.setTargetDistance(other.getTargetDistance());
    this.setSafeFrameSettings(other.getSafeFrameSettings());
    this.dofSampleIndex = other.dofSampleIndex;
    this.mixedProjectionMatrix = other.mixedProjectionMatrix?.clone() ?? null;
    this.emitChange(DEFAULT);
  }

  /** Places the camera below the same parent, without notifying it. */
  copyWithParent(other: Camera): void {
    this.copy(other);
    this.setParent(other.parent);
  }

  cloneWithParent(): Camera {
    const clone = new Camera();
    clone.copyWithParent(this);
    return clone;
  }

  /** Whether both cameras show the scene from the same position in the same direction. */
  equalsInView(other: Camera): boolean {
    return (
      this.cameraType === other.cameraType &&
      equalsFloatVec3(this.getPosition(), other.getPosition()) &&
      equalsFloatQuaternion(this.quaternion, other.quaternion)
    );
  }

  equalsInViewSettings(other: Camera): boolean {
    return (
      this.equalsInView(other) &&
      this.settingsCommon.equals(other.settingsCommon) &&
      this.settingsPerspective.equals(other.settingsPerspective) &&
      this.settingsOrthographic.equals(other.settingsOrthographic) &&
      this.settingsDepthOfField.equals(other.settingsDepthOfField) &&
      this.settingsAspectRatio.equals(other.settingsAspectRatio)
    );
  }

  // Settings

  getCommonSettings(): CameraSettingsCommon {
    return this.settingsCommon.clone();
  }

  setCommonSettings(settings: CameraSettingsCommon): void {
    this.settingsCommon.copy(settings);
  }

  getPerspectiveSettings(): CameraSettingsPerspective {
    return this.settingsPerspective.clone();
  }

  setPerspectiveSettings(settings: CameraSettingsPerspective): void {
    this.settingsPerspective.copy(settings);
  }

  getOrthographicSettings(): CameraSettingsOrthographic {
    return this.settingsOrthographic.clone();
  }

  setOrthographicSettings(settings: CameraSettingsOrthographic): void {
    this.settingsOrthographic.copy(settings);
  }

  getDepthOfFieldSettings(): CameraSettingsDepthOfField {
    return this.settingsDepthOfField.clone();
  }

  setDepthOfFieldSettings(settings: CameraSettingsDepthOfField): void {
    this.settingsDepthOfField.copy(settings);
  }

  getSafeFrameSettings(): SafeFrameSettings {
    return this.settingsSafeFrame.clone();
  }

  /** Keeps the given group itself, and emits even when nothing differs. */
  setSafeFrameSettings(settings: SafeFrameSettings): void {
    this.settingsSafeFrame = settings;
    this.emitChange(CAMERA_SAFE_FRAME);
  }

  getPreviewControlsSettings(): CameraSettingsPreview {
    return this.settingsPreviewControls.clone();
  }

  setPreviewControlsSettings(settings: CameraSettingsPreview): void {
    this.settingsPreviewControls.copy(settings);
  }

  getPreviewTurntableSettings(): CameraSettingsTurntable {
    return this.settingsPreviewTurntable.clone();
  }

  setPreviewTurntableSettings(settings: CameraSettingsTurntable): void {
    this.settingsPreviewTurntable.copy(settings);
  }

  getAspectRatioSettings(): CameraSettingsAspectRatio {
    return this.settingsAspectRatio.clone();
  }

  setAspectRatioSettings(settings: CameraSettingsAspectRatio): void {
    this.settingsAspectRatio.copy(settings);
  }

  /** All groups but the safe frame. */
  copySettings(other: Camera): void {
    this.settingsCommon.copy(other.settingsCommon);
    this.settingsPerspective.copy(other.settingsPerspective);
    this.settingsOrthographic.copy(other.settingsOrthographic);
    this.settingsDepthOfField.copy(other.settingsDepthOfField);
    this.settingsPreviewControls.copy(other.settingsPreviewControls);
    this.settingsPreviewTurntable.copy(other.settingsPreviewTurntable);
    this.settingsAspectRatio.copy(other.settingsAspectRatio);
  }

  override getSettings(): CameraSettings {
    const settings = new CameraSettings();
    settings.cameraType = this.cameraType;
    settings.previewControls.copy(this.settingsPreviewControls);
    settings.previewTurntable.copy(this.settingsPreviewTurntable);
    settings.perspective.copy(this.settingsPerspective);
    settings.depthOfField.copy(this.settingsDepthOfField);
    settings.safeFrame.copy(this.settingsSafeFrame);
    settings.aspectRatio.copy(this.settingsAspectRatio);
    return settings;
  }

  override setSettings(settings: CameraSettings): void {
    this.setCameraType(settings.cameraType);
    this.settingsPreviewControls.copy(settings.previewControls);
    this.settingsPreviewTurntable.copy(settings.previewTurntable);
    this.settingsPerspective.copy(settings.perspective);
    this.settingsDepthOfField.copy(settings.depthOfField);
    if (!this.settingsSafeFrame.equals(settings.safeFrame)) {
      this.setSafeFrameSettings(settings.safeFrame.clone());
    }
    this.settingsAspectRatio.copy(settings.aspectRatio);
  }

  getCameraType(): CameraType {
    return this.cameraType;
  }

  setCameraType(type: CameraType): void {
    if (type === this.cameraType) return;
    this.cameraType = type;
    this.emitChange(SETTINGS);
  }

  setClipPlanes(near: number, far: number): void {
    this.settingsCommon.clipNear = near;
    this.settingsCommon.clipFar = far;
  }

  /** Takes the width / height of the camera's viewport. One without a size leaves the camera as it is. */
  setAspect(aspect: number): void {
    if (aspect > 0 && Number.isFinite(aspect)) this.settingsAspectRatio.cameraAspect = aspect;
  }

  setOrthographicSize(heightHalf: number): void {
    this.settingsOrthographic.heightHalf = heightHalf;
  }

  /** In degrees. */
  setPerspectiveFOV(fov: number): void {
    this.settingsPerspective.fov = fov;
  }

  setPerspectiveFOVInput(input: string): void {
    this.settingsPerspective.fovInput = input;
  }

  /** Sizes the orthographic view to match the perspective view at the given distance. */
  setOrthographicSizeAccordingToPerspectiveFOV(
    fov = this.settingsPerspective.fov,
    distance = this.getTargetDistance(),
  ): void {
    this.setOrthographicSize(projection.getHeightHalf(fov, distance));
  }

  override getExpressions(): Expression[] {
    return [
      ...super.getExpressions(),
      ...this.settingsAspectRatio.getExpressions(),
      ...this.settingsPerspective.getExpressions(),
    ];
  }

  // Position and target

  override changeScale(): boolean {
    return false;
  }

  override canBeScaled(): boolean {
    return false;
  }

  /** The world matrix, in which the scale of parents moves the camera but doesn't stretch it. */
  override getMatrix(): Matrix4 {
    return this.getParentMatrix().multiply(this.getLocalMatrix());
  }

  override initWithBakingPosition(): boolean {
    return false;
  }

  getTargetPoint(): PluginTarget {
    return this.targetPoint;
  }

  getTargetDistance(): number {
    return this.targetPoint.getDistance();
  }

  setTargetDistance(distance: number): void {
    this.targetPoint.setDistance(distance);
  }

  getTargetViewData(): projection.CameraViewData {
    return projection.getTargetViewData(this);
  }

  /** Aims the camera within its parent's space. The emitted changes are marked "freeze". */
  setView(position: Readonly<Vector3>, target: Readonly<Vector3>, up: Readonly<Vector3>): void {
    projection.setView(this, position, target, up);
  }

  // Projection

  getViewMatrix(): Matrix4 {
    return projection.getViewMatrix(this);
  }

  getProjectionMatrix(): Matrix4 {
    return projection.getProjectionMatrix(this);
  }

  /** Half the height of the view at the distance. */
  getViewHeightHalfAtDistance(distance: number): number {
    return projection.getViewHeightHalfAtDistance(this, distance);
  }

  // The renderer camera is one object per projection: read it before the next call that returns it.

  /** The renderer camera with the parameters of its projection only. */
  createThreeCamera(): projection.RendererCamera {
    return projection.createThreeCamera(this);
  }

  /** The height in pixels is needed where the image is shifted, for anti-aliasing or by a lens sample. */
  getThreeCamera(viewportHeight?: number, dofJitter?: Vector2Like): projection.RendererCamera {
    return projection.getThreeCamera(this, viewportHeight, dofJitter);
  }

  projectTo2D(
    viewport: projection.Viewport,
    positions: readonly Readonly<Vector3>[],
    objectMatrix: Matrix4 | null = null,
    viewProjectionMatrix: Matrix4 | null = null,
  ): Vector3[] {
    return projection.projectTo2D(this, viewport, positions, objectMatrix, viewProjectionMatrix);
  }

  setAAOffset(offset: Readonly<Vector2>): void {
    this.aaOffset = offset.clone();
  }

  resetAAOffset(): void {
    this.aaOffset = null;
  }

  // Depth of field, by many images through different points of the lens

  setDofJitter(
    rendererCamera: projection.RendererCamera,
    jitter: Vector2Like,
    target: Readonly<Vector3>,
  ): void {
    projection.setDofJitter(rendererCamera, jitter, target);
  }

  /** The next point of the lens, as an offset from its middle. */
  dofGetNextJitterSample(): Vector2 {
    const { shape, shapeRotation, size } = this.settingsDepthOfField;
    const { sample, nextIndex } = findSample(shape, this.dofSampleIndex);
    this.dofSampleIndex = nextIndex;
    return sample.rotateAround({ x: 0, y: 0 }, shapeRotation).multiplyScalar(size);
  }

  dofReset(): void {
    this.dofSampleIndex = 0;
  }

  isSampleInShape(sample: Vector2Like, shape: number): boolean {
    return isSampleInShape(sample, shape);
  }

  /** Returns a camera between this one and another, or that camera itself: don't modify the result. */
  getMixedCamera(
    other: Camera,
    parameter: number,
    interpolationType: InterpolationType = InterpolationType.CONSTANT,
  ): Camera {
    return mixCameras(new Camera(), this, other, parameter, interpolationType);
  }

  // Drawing and export

  override canHaveMaterial(): boolean {
    return false;
  }

  override getStats(): ObjectStats {
    return [0, 0, 0, 0];
  }

  getBBox(box: Box3): Box3 {
    return box;
  }

  override getSelectableByIndex(index: number): SelectableHelperCameraTriangle | null {
    return index === 0 ? this.triangleSelectable : null;
  }

  override collectRenderTasks(scene: RenderCollector, parentTransformation: Matrix4): void {
    collectRenderTasks(this, scene, parentTransformation);
  }

  override getExportObjects(): ExportCameraData[] {
    return [createExportCameraData(this)];
  }
}
