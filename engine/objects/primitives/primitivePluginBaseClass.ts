import { type Box3, Matrix4 } from "../../core/math";
import { type BakedShape, GeometryBake } from "../../core/model/geometryBake";
import type { Expression } from "../../expressions/expression";
import { GeometryWithAdditionalTransformCache } from "../../geometry/transformCache";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MeshObject } from "../../scene/meshes/meshObject";
import type { MeshTask } from "../../scene/meshTask";
import type { Plugin } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { readLocalMatrix } from "../../scene/plugin/pluginMatrices";
import { hasReflections } from "../../scene/reflections";
import type { ReflectionSelection, RenderCollector } from "../../scene/sceneServices";
import { beginObjectTask, reuseMatrix } from "../objectTasks";
import {
  type PrimitiveSettings,
  type PrimitiveSettingsChange,
  PrimitiveSettingsChangeType,
} from "./primitiveSettings";

const product = new Matrix4();

/** An object whose mesh is generated from its settings, which other objects may share. */
export abstract class PrimitivePluginBaseClass<
  Settings extends PrimitiveSettings = PrimitiveSettings,
> extends MeshObject<Settings> {
  /** Places the generated mesh in the object's space. Pivot edits go here, so that they outlast a rebuild. */
  readonly additionalMatrix = new Matrix4();
  protected readonly geometryWithAdditionalTransform =
    new GeometryWithAdditionalTransformCache<QeltBufferGeometry>();
  private ownGeometry: QeltBufferGeometry | null = null;
  private drawnMatrix: Matrix4 | null = null;

  constructor(settings: Settings, name: string, id?: string | null, instanceId?: string | null) {
    super(name, settings, id, instanceId);
  }

  /** Returns a new mesh for the current settings. */
  protected abstract buildGeometry(): QeltBufferGeometry;

  /** The clone shares the settings. */
  clone(): this {
    const clone = new (this.constructor as new (settings: Settings) => this)(this.settings);
    clone.copy(this);
    return clone;
  }

  override copy(other: PrimitivePluginBaseClass<Settings>): void {
    super.copy(other);
    const settings = other.getSettings();
    settings.computeNormals = true;
    this.setSettings(settings);
  }

  override copyTransformationInternal(other: Plugin): void {
    super.copyTransformationInternal(other);
    if (other instanceof PrimitivePluginBaseClass) this.additionalMatrix.copy(other.additionalMatrix);
  }

  override getExpressions(): Expression[] {
    return [...super.getExpressions(), ...this.settings.getExpressions()];
  }

  override initWithBakingPosition(): boolean {
    return false;
  }

  override isBakable(): boolean {
    return true;
  }

  override canHaveTextureProjection(): boolean {
    return true;
  }

  /** Only stored: the builders compute the normals. */
  setSmoothThreshold(value: number): void {
    this.smoothThreshold = value;
  }

  // Geometry

  /** The mesh before `additionalMatrix`. It is built when it is needed, since one copy of settings emits many changes. */
  get geometry(): QeltBufferGeometry {
    this.ownGeometry ??= this.buildGeometry();
    return this.ownGeometry;
  }

  /** The mesh that is drawn and baked. */
  getActiveGeometry(): QeltBufferGeometry {
    return this.geometry;
  }

  /** Replaces the mesh by one for the current settings, with the builder's own UVs. */
  updateGeometry(): void {
    this.ownGeometry = null;
  }

  updatePrimitiveGeometry(): void {
    this.updateGeometry();
    if (this.hasAnyUVProjection()) {
      this.applyUVProjection([{ g: this.geometry, id: this.databaseId, m: new Matrix4() }]);
    }
  }

  override onUpdateUVProjection(): void {
    this.updatePrimitiveGeometry();
  }

  override onSettingsChange(_change: PrimitiveSettingsChange): void {
    this.updatePrimitiveGeometry();
  }

  override changedSettingsCb(change: PrimitiveSettingsChange): void {
    super.changedSettingsCb(change);
    // Copied formulas bring the values that they had in another context.
    if (change.type !== PrimitiveSettingsChangeType.ALL) return;
    for (const expression of this.settings.getExpressions()) expression.interpret();
  }

  override applyMatrixOnSubObjects(matrix: Matrix4): void {
    super.applyMatrixOnSubObjects(matrix);
    this.additionalMatrix.premultiply(matrix);
    if (this.comments.length > 0) this.applyMatrixOnComments(matrix);
  }

  // Measuring and baking

  override getBBox(box: Box3, matrix = new Matrix4()): Box3 {
    return this.geometry.getBoundaryBox(box, matrix.clone().multiply(this.additionalMatrix));
  }

  override createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    let geometry = this.getActiveGeometry();
    if (settings.enforceClone) {
      geometry = geometry.clone();
      geometry.applyMatrix(this.additionalMatrix);
    } else {
      geometry = this.geometryWithAdditionalTransform.getGeometry(geometry, this.additionalMatrix);
    }
    const hiddenMatrix = settings.ignoreHiddenTransformation ? null : this.getHiddenLocalMatrix();
    return [
      new GeometryBake<BakedShape>(this, this.getName(), geometry, "", this.getLocalMatrix(), hiddenMatrix),
    ];
  }

  // Drawing

  override collectGeometryInstanceIds(ids: Set<string>): void {
    if (this.isEffectivelyVisible()) ids.add(this.databaseId);
  }

  override collectRenderTasks(
    scene: RenderCollector,
    parentTransformation: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    if (!this.isEffectivelyVisible()) return;
    product.multiplyMatrices(parentTransformation, readLocalMatrix(this)).multiply(this.additionalMatrix);
    this.drawnMatrix = reuseMatrix(this.drawnMatrix, product);
    const task = beginObjectTask(this, scene.options, this.drawnMatrix, this.getActiveGeometry());
    task.geometryInstanceId = this.databaseId;
    task.ssr = hasReflections(this, ssr);
    this.submitTask(scene, task);
  }

  protected submitTask(scene: RenderCollector, task: MeshTask): void {
    scene.addMeshTask(task);
  }
}

/** Moves a mesh that was built around the origin up, so that it stands on the plane z = 0. */
export function lift(geometry: QeltBufferGeometry, height: number): QeltBufferGeometry {
  const { vertices } = geometry;
  for (let i = 2; i < vertices.length; i += 3) vertices[i] += height;
  geometry.markTransformed();
  return geometry;
}
