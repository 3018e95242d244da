import { type Box3, Matrix4, Vector3 } from "../../core/math";
import type { Expression } from "../../expressions/expression";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialPBR } from "../../materials/materialPbr";
import { beginMeshTask } from "../meshTask";
import {
  LIGHTS_AND_CAMERA_MATERIAL_FACES_SEMITRANSPARENT as FACES,
  LIGHTS_AND_CAMERA_MATERIAL_LINES as LINES,
} from "../outlines/outlineMaterials";
import { Plugin } from "../plugin/plugin";
import type { ObjectStats } from "../plugin/pluginBakes";
import { PluginChangeType } from "../plugin/pluginEnums";
import { readLocalMatrix } from "../plugin/pluginMatrices";
import { removeScale } from "../removeScale";
import type { RenderCollector, RenderSceneOptions } from "../sceneServices";
import type { Selection } from "../selection/selection";
import { ExportLightData, type ExportLightValues } from "./exportLightData";
import type { LightSettings } from "./lightSettings";

/** Identifies the light in the render scene. */
export const LightType = {
  DIRECTIONAL: 0,
  SPHERE: 1,
  HEMISPHERE: 2,
  SPOT: 3,
  TUBE: 4,
  HDR: 5,
  RECTANGLE: 6,
} as const;
export type LightType = (typeof LightType)[keyof typeof LightType];

/** A surface that only shines, in the colour of its light. */
const LIGHT_MATERIAL_TEMPLATE = new MaterialPBR();
LIGHT_MATERIAL_TEMPLATE.baseColor = new Vector3();
LIGHT_MATERIAL_TEMPLATE.reflectivityValue = 0;
LIGHT_MATERIAL_TEMPLATE.roughnessValueExp.cachedValue = 1;
LIGHT_MATERIAL_TEMPLATE.emissionColor = new Vector3();
LIGHT_MATERIAL_TEMPLATE.emissionMultiplierExp.cachedValue = 1;
LIGHT_MATERIAL_TEMPLATE.doubleSided = false;

/** A geometry, placed in the space of a light. */
export type LightShape = readonly [geometry: QeltBufferGeometry, matrix: Matrix4];

/**
 * The base of all lights. They light the scene through the render scene, and are never scaled: not by themselves, and
 * not by their parents.
 */
export abstract class Light<Settings extends LightSettings = LightSettings> extends Plugin<Settings> {
  /** The material of the emitting shape. */
  readonly lightMaterial = LIGHT_MATERIAL_TEMPLATE.clone();
  /** Whether that shape is also drawn outside edit mode. */
  renderLightGeometry = false;

  constructor(
    private readonly lightType: LightType,
    name: string,
    settings: Settings,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(id, name, settings, instanceId);
    this.changePosition(new Vector3(0, 0, 200));
  }

  /** The size of the surface that shines. */
  abstract getSurfaceArea(): number;
  protected abstract getExportValues(): ExportLightValues;
  /** Adds the emitting shape, then the edit-mode helpers. The matrix places the light in the world. */
  protected abstract getShapes(world: Matrix4, options: RenderSceneOptions | null): LightShape[];

  // Settings

  /** Formulas may refer to their light. */
  override onSettingsNewInstance(settings: Settings): void {
    settings.setContext({ self: this });
    settings.interpretCopy();
  }

  override onSettingsChange(): void {
    this.settings.interpretCopy();
  }

  override getExpressions(): Expression[] {
    return [...super.getExpressions(), ...this.settings.getExpressions()];
  }

  /** A light of the same kind, which shares the settings. */
  clone(): this {
    const clone = new (this.constructor as new (settings: Settings) => this)(this.settings);
    clone.copy(this);
    return clone;
  }

  override copy(other: this): void {
    super.copy(other);
    this.renderLightGeometry = other.renderLightGeometry;
    this.settings.copy(other.settings);
  }

  // Light

  getLightType(): LightType {
    return this.lightType;
  }

  /** A display colour. */
  getColor(target = new Vector3()): Vector3 {
    return this.settings.readColor(target);
  }

  /** What the colour is multiplied by to light the scene. */
  getLuminance(): number {
    return this.getLuminanceFromLuminousPower(this.settings.intensity);
  }

  /** A surface without size gives no light. */
  getLuminanceFromLuminousPower(power: number): number {
    const area = this.getSurfaceArea();
    return area > 0 ? (power * 1e6) / (Math.PI * area) : 0;
  }

  isLightGeometryRendered(): boolean {
    return this.renderLightGeometry;
  }

  lightEnableRenderGeometry(): void {
    this.renderLightGeometry = true;
    this.emitChange(PluginChangeType.DEFAULT);
  }

  lightDisableRenderGeometry(): void {
    this.renderLightGeometry = false;
    this.emitChange(PluginChangeType.DEFAULT);
  }

  // Transform

  /** The world matrix, in which the scale of parents doesn't count. */
  override getMatrix(target = new Matrix4()): Matrix4 {
    return this.getParentMatrix(this.parent, target).multiply(readLocalMatrix(this));
  }

  override changeScale(): boolean {
    return false;
  }

  override canBeScaled(): boolean {
    return false;
  }

  // There is nothing in a light that a pivot could be moved against.

  override canResetPivot(): boolean {
    return false;
  }

  override bakePosition(): void {}

  override bakeOrientation(): void {}

  override applyMatrixOnSubObjects(): void {}

  // Export

  override getExportObjects(): ExportLightData[] {
    const { type, range, spot, rectangle } = this.getExportValues();
    const { color, intensity } = this.settings;
    return [
      new ExportLightData(
        this.databaseId,
        this.name,
        type,
        color,
        intensity,
        range,
        spot,
        null,
        rectangle,
        null,
        this.getPosition(),
        this.getQuaternion(),
      ),
    ];
  }

  // Drawing

  override canHaveMaterial(): boolean {
    return false;
  }

  override getStats(): ObjectStats {
    return [0, 0, 0, 0];
  }

  getBBox(box: Box3): Box3 {
    return box;
  }

  override collectRenderTasks(scene: RenderCollector, parentTransformation: Matrix4): void {
    if (!this.isEffectivelyVisible()) return;
    const { disableShadows = false, renderModeActive = false, forceLightGeometry } = scene.options ?? {};
    scene.addLight(this, disableShadows);
    const renderGeometry = this.isLightGeometryRendered() || forceLightGeometry === true;
    if (renderModeActive && !renderGeometry) return;
    this.lightMaterial.emissionColor = this.getColor();
    const parentPlace = removeScale(parentTransformation.clone());
    this.collectRenderTasksInternal(scene, parentPlace, renderModeActive, renderGeometry);
  }

  protected collectRenderTasksInternal(
    scene: RenderCollector,
    parentTransformation: Matrix4,
    renderMode: boolean,
    renderGeometry: boolean,
  ): void {
    const { options } = scene;
    const world = parentTransformation.multiply(readLocalMatrix(this));
    const objectId = this.getSelectID(options, this);
    const isActive = options?.activeObject === this;
    const isSelected = options?.selection !== undefined && this.isSelected(options.selection);
    const surfaceMaterial = renderGeometry ? this.lightMaterial : isSelected ? FACES : null;

    for (const [index, [geometry, matrix]] of this.getShapes(world, options).entries()) {
      if (renderMode && index > 0) return;
      const task = beginMeshTask(matrix.premultiply(world), geometry);
      task.facesMaterial = index === 0 ? surfaceMaterial : null;
      task.edgesMaterial = renderMode ? null : LINES;
      task.objectID = objectId;
      task.active = isActive;
      task.highlight = this.highlightColor;
      task.castShadow = false;
      scene.addMeshTask(task);
    }
  }

  protected isSelected(selection: Selection): boolean {
    return selection.getObjects().has(this);
  }
}
