import { errorMessage } from "../../../shared/errorMessage";
import { sleep } from "../../../shared/sleep";
import { yieldWhenBusy } from "../../core/async/yieldToPage";
import { type Box3, Matrix4 } from "../../core/math";
import { GeometryBake } from "../../core/model/geometryBake";
import { sceneObjects } from "../../core/model/sceneObjects";
import { Signal } from "../../core/signal";
import { GeometryWithAdditionalTransformCache } from "../../geometry/transformCache";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MeshObject } from "../../scene/meshes/meshObject";
import type { Plugin, PluginError } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import { readLocalMatrix } from "../../scene/plugin/pluginMatrices";
import { hasReflections } from "../../scene/reflections";
import type { ReflectionSelection, RenderCollector } from "../../scene/sceneServices";
import { beginObjectTask, reuseMatrix } from "../objectTasks";
import { assembleCadMesh } from "./assembleCadMesh";
import { NurbsObjectSettings } from "./nurbsObjectSettings";
import { type CadShapeData, WebAssemblyModuleOcct } from "./occtModule";

const POLL_MS = 100;
const product = new Matrix4();

/** One shape of a STEP or IGES file, with its last mesh. Changed tolerances mesh it anew when it is next drawn. */
export class NurbsObject extends MeshObject<NurbsObjectSettings> {
  override type: string = sceneObjects.NURBS_OBJECT;
  override readonly sigError = new Signal<PluginError>();
  /** Places the mesh in the object's space. Pivot edits go here, so that they outlast meshing. */
  readonly additionalMatrix = new Matrix4();
  /** The start and the end of every run, also of one that fails. */
  readonly sigMeshingProgressChange = new Signal<{ plugin: NurbsObject; isMeshing: boolean }>();
  private file: Omit<CadShapeData, "data"> & { readonly data: CadShapeData["data"] | null } = {
    data: null,
    uncompressedSize: 0,
    subshapes: -1,
  };
  private fileContentHash = "";
  private geometry: QeltBufferGeometry | null = null;
  private readonly transformCache = new GeometryWithAdditionalTransformCache<QeltBufferGeometry>();
  private needsUpdate = true;
  /** From the request of a run to its end. There is one at a time. */
  private running: Promise<void> | null = null;
  private meshingInProgress = false;
  private drawnMatrix: Matrix4 | null = null;

  constructor(id?: string | null, settings = new NurbsObjectSettings(), instanceId?: string | null) {
    super("", settings, id, instanceId);
  }

  clone(): NurbsObject {
    const clone = new NurbsObject();
    clone.copy(this);
    return clone;
  }

  /** The copy meshes the shape itself. Until then, or when that can't be done, it shows a copy of the other's mesh. */
  override copy(other: NurbsObject): void {
    super.copy(other);
    const { data, uncompressedSize, subshapes } = other.file;
    this.geometry = other.geometry?.clone() ?? null;
    this.setFile(data, uncompressedSize, subshapes);
    this.setSettings(other.settings);
  }

  override copyTransformationInternal(other: Plugin): void {
    super.copyTransformationInternal(other);
    if (other instanceof NurbsObject) this.additionalMatrix.copy(other.additionalMatrix);
  }

  // Shape data and stored mesh

  setFile(
    data: CadShapeData["data"] | null,
    uncompressedSize: number,
    subshapes: number,
    updateGeometry = true,
  ): void {
    if (data !== this.file.data) this.fileContentHash = "";
    this.file = { data, uncompressedSize, subshapes };
    if (updateGeometry) this.remesh();
  }

  getFileContent(): NurbsObject["file"] {
    return this.file;
  }

  /** Empty until the shape data has been saved or loaded. */
  getFileHash(): string {
    return this.fileContentHash;
  }

  /** Binary 0 is the shape data, and 1 the mesh. */
  setBinaryHash(index: number, hash: string): void {
    if (index === 0) this.fileContentHash = hash;
    else if (index === 1) this.geometry?.setDatabaseId(hash);
    else throw new Error("Unexpected binary index when setting hash on NURBS object");
  }

  getGeometryForSerializer(): QeltBufferGeometry | null {
    return this.geometry;
  }

  setGeometryFromSerializer(geometry: QeltBufferGeometry): void {
    this.geometry = geometry;
    this.needsUpdate = false;
  }

  // Meshing

  isMeshingInProgress(): boolean {
    return this.meshingInProgress;
  }

  override onSettingsChange(): void {
    this.needsUpdate = true;
  }

  /** Starts a run when one is due. */
  updateGeometry(): void {
    if (!this.needsUpdate || this.running || !this.file.data) return;
    this.running = sleep(0).then(() => this.run()); // later, so that the caller can still change the settings
  }

  /** Waits for the run that an object without a mesh has started, which `waitTillReady` doesn't. It may have failed. */
  async waitForFirstMesh(): Promise<void> {
    if (!this.geometry) await this.running;
  }

  private remesh(): void {
    this.needsUpdate = true;
    this.updateGeometry();
  }

  /** After a failure the former mesh stays, and nothing is tried until the next change. */
  private async run(): Promise<void> {
    const former = this.geometry;
    this.setMeshing(true);
    try {
      this.geometry = await this.createMesh();
      this.onUpdateUVProjection(false);
    } catch (error) {
      const reason = errorMessage(error);
      this.sigError.emit({ self: this, text: `"${this.name}" can't be meshed. ${reason}`, error });
    } finally {
      this.running = null;
      this.setMeshing(false);
    }
    if (this.geometry !== former) this.emitChange(PluginChangeType.GEOMETRY);
    this.updateGeometry();
  }

  private async createMesh(): Promise<QeltBufferGeometry | null> {
    const { databaseId: id, file } = this;
    const settings = this.settings.getValues();
    this.needsUpdate = false;
    if (!file.data) return this.geometry;
    const module = await WebAssemblyModuleOcct.get();
    while (!module.stepCreateMesh(id, { ...file, data: file.data }, settings)) await sleep(POLL_MS);
    let mesh = module.stepGetMesh(id);
    for (; !mesh; mesh = module.stepGetMesh(id)) await sleep(POLL_MS);
    await yieldWhenBusy(); // the shapes of an assembly arrive together
    return assembleCadMesh(mesh);
  }

  private setMeshing(isMeshing: boolean): void {
    this.meshingInProgress = isMeshing;
    this.sigMeshingProgressChange.emit({ plugin: this, isMeshing });
  }

  /** The normals are the kernel's. */
  setSmoothThreshold(): void {}

  override canHaveTextureProjection(): boolean {
    return true;
  }

  /** Without a projection, only meshing anew brings the kernel's texture coordinates back. */
  override onUpdateUVProjection(refreshGeometryOnNoProjection = true): void {
    if (!this.geometry) return;
    if (this.hasAnyUVProjection()) {
      this.geometry = this.geometry.clone(); // equal shapes that were read from one binary share their mesh
      this.applyUVProjection([{ g: this.geometry, id: this.databaseId, m: new Matrix4() }]);
    } else if (refreshGeometryOnNoProjection) this.remesh();
  }

  // Measuring, baking and drawing

  override applyMatrixOnSubObjects(matrix: Matrix4): void {
    this.additionalMatrix.premultiply(matrix);
    if (this.comments.length > 0) this.applyMatrixOnComments(matrix);
  }

  getBBox(box: Box3, matrix = new Matrix4()): Box3 {
    return this.geometry?.getBoundaryBox(box, matrix.clone().multiply(this.additionalMatrix)) ?? box;
  }

  override isBakable(): boolean {
    return true;
  }

  override createBakedGeometries({ enforceClone, ignoreHiddenTransformation }: BakeSettings): GeometryBake[] {
    if (!this.geometry) return [];
    const geometry = enforceClone
      ? this.geometry.clone()
      : this.transformCache.getGeometry(this.geometry, this.additionalMatrix);
    if (enforceClone) geometry.applyMatrix(this.additionalMatrix);
    const hiddenMatrix = ignoreHiddenTransformation ? null : this.getHiddenLocalMatrix();
    return [new GeometryBake(this, this.name, geometry, "", this.getLocalMatrix(), hiddenMatrix)];
  }

  override collectGeometryInstanceIds(ids: Set<string>): void {
    if (this.isEffectivelyVisible()) ids.add(this.databaseId);
  }

  override collectRenderTasks(
    scene: RenderCollector,
    parentTransformation: Matrix4,
    ssr: ReflectionSelection | null,
  ): void {
    if (!this.isEffectivelyVisible()) return;
    this.updateGeometry();
    if (!this.geometry) return;
    product.multiplyMatrices(parentTransformation, readLocalMatrix(this)).multiply(this.additionalMatrix);
    this.drawnMatrix = reuseMatrix(this.drawnMatrix, product);
    const task = beginObjectTask(this, scene.options, this.drawnMatrix, this.geometry);
    task.geometryInstanceId = this.databaseId;
    task.ssr = hasReflections(this, ssr);
    scene.addMeshTask(task);
  }
}
