import { type Box3, Matrix4 } from "../../core/math";
import { type BakedShape, GeometryBake } from "../../core/model/geometryBake";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { UV_TYPE } from "../../geometry/geometry";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { TextureGeometry } from "../../geometry/polygonMesh/textureGeometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { beginMeshTask } from "../meshTask";
import type { BakeSettings } from "../plugin/pluginBakes";
import { PluginChangeType } from "../plugin/pluginEnums";
import { getMatrixBelow } from "../plugin/pluginMatrices";
import { hasReflections } from "../reflections";
import type { ReflectionSelection, RenderCollector, RenderSceneOptions } from "../sceneServices";
import { mayCopyFaces, type UV0Projection } from "../uvProjection/uv0Projection";
import { MeshObject } from "./meshObject";

type MeshGeometry = QeltBufferGeometry | StructuredGeometry;

/** No geometry has this revision. */
const STALE = -1;

/**
 * An object with a mesh of its own, which others may share: triangle arrays or, while the mesh is edited, polygons.
 *
 * A UV projection never touches the mesh. It is written to a copy, which is drawn and baked in place of the mesh.
 */
export class BufferObject extends MeshObject<null> {
  override type: string = sceneObjects.BUFFER_OBJECT;
  geometry: MeshGeometry;
  geometryWithUVMapping: MeshGeometry | null = null;
  /** The revision of the geometry that the projected copy was made for. */
  geometryWithUVMappingReferenceRevision = STALE;

  constructor(geometry?: MeshGeometry | null, id?: string | null, instanceId?: string | null) {
    super(sceneObjectsUiNames.BUFFER_OBJECT, null, id, instanceId);
    this.geometry = this.adoptGeometry(geometry ?? new QeltBufferGeometry());
    this.onUpdateUVProjection();
  }

  /** The clone shares the geometry. */
  clone(): BufferObject {
    const clone = new BufferObject(this.geometry);
    clone.copy(this);
    return clone;
  }

  override copy(other: BufferObject): void {
    super.copy(other);
    this.geometryWithUVMappingReferenceRevision = STALE; // also when the geometry stays, the projection may be new
    this.setGeometry(other.geometry);
  }

  override canHaveTextureProjection(): boolean {
    return true;
  }

  // Geometry

  /** The mesh itself, without projection. */
  getGeometry(): MeshGeometry {
    return this.geometry;
  }

  /** Gives the geometry default UVs when it has none. */
  setGeometry(geometry: MeshGeometry): void {
    if (geometry === this.geometry) return;
    this.geometry.sigChange.disconnect(this.geometryChangedCallback, this);
    this.geometry = this.adoptGeometry(geometry);
    this.geometryWithUVMappingReferenceRevision = STALE;
    this.onUpdateUVProjection();
    this.emitChange(PluginChangeType.GEOMETRY);
  }

  private adoptGeometry(geometry: MeshGeometry): MeshGeometry {
    const type = UV_TYPE.TEXCOORD0;
    if (!geometry.hasUVs()) geometry.computeDefaultUvs(type);
    if (geometry instanceof StructuredGeometry && !geometry.hasUVs(type)) {
      geometry.atomicAddTextureGeometry(type, new TextureGeometry());
    }
    geometry.sigChange.connect(this.geometryChangedCallback, this);
    return geometry;
  }

  override release(): void {
    super.release();
    this.geometry.sigChange.disconnect(this.geometryChangedCallback, this);
  }

  /** Gives the object a mesh of its own. */
  unlinkGeometry(): void {
    this.setGeometry(this.geometry.clone());
  }

  override isEmpty(): boolean {
    return this.geometry.isEmpty();
  }

  /** Smooths the mesh, for all that share it, unless only the value is to be kept. */
  setSmoothThreshold(value: number, setValueOnly = false): void {
    this.smoothThreshold = value;
    if (setValueOnly) return;
    this.geometry.computeSmoothNormals(value);
    this.onUpdateUVProjection();
  }

  override applyMatrixOnSubObjects(matrix: Matrix4): void {
    super.applyMatrixOnSubObjects(matrix);
    this.geometry.applyMatrix(matrix);
    this.onUpdateUVProjection();
    this.applyMatrixOnComments(matrix);
  }

  override isUsingJoints(): boolean {
    return this.skinJoints.length > 0 && this.geometry.hasJointData();
  }

  // UV projection

  /** What is drawn: the projected copy, if there is a projection. */
  getGeometryWithUvs(): MeshGeometry {
    this.onUpdateUVProjection();
    return this.geometryWithUVMapping ?? this.geometry;
  }

  /** The copy is rebuilt when it is next needed. */
  override setUV0Projection(uv0Projection: UV0Projection | null): boolean {
    const isChanged = super.setUV0Projection(uv0Projection);
    if (isChanged) this.geometryWithUVMappingReferenceRevision = STALE;
    return isChanged;
  }

  override onUpdateUVProjection(): void {
    const revision = this.geometry.getRevision();
    if (revision === this.geometryWithUVMappingReferenceRevision) return;
    this.geometryWithUVMappingReferenceRevision = revision;
    const isProjected = this.hasAnyUVProjection() && mayCopyFaces(this, this.geometry.getStats().faceCount);
    this.geometryWithUVMapping = isProjected ? this.geometry.clone() : null;
    if (this.geometryWithUVMapping === null) return;
    this.applyUVProjection([{ g: this.geometryWithUVMapping, id: this.databaseId, m: new Matrix4() }]);
  }

  // Measuring and baking

  /** The box of a skinned mesh is that of its pose. */
  override getBBox(bbox: Box3, matrix = new Matrix4()): Box3 {
    const jointMatrices = this.isUsingJoints() ? this.getJointMatrices() : null;
    if (jointMatrices === null) return this.geometry.getBoundaryBox(bbox, matrix);
    // The joints place the mesh in the world.
    return this.geometry.getBoundaryBox(bbox, this.getMatrixInverse().premultiply(matrix), jointMatrices);
  }

  override createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    const geometry = this.getGeometryWithUvs();
    const joints = this.skinJoints.length > 0 ? this.skinJoints : null;
    return [
      new GeometryBake<BakedShape>(
        this,
        this.getName(),
        settings.enforceClone ? geometry.clone() : geometry,
        "",
        this.getLocalMatrix(),
        settings.ignoreHiddenTransformation ? null : this.getHiddenLocalMatrix(),
        this,
        joints?.map(({ joint }) => joint?.databaseId ?? ""),
        joints?.map(({ inverseBindMatrix }) => inverseBindMatrix),
      ),
    ];
  }

  // Drawing

  override collectGeometryInstanceIds(ids: Set<string>): void {
    ids.add(this.databaseId);
  }

  /** Callers that move a skin themselves pass its joint matrices. */
  override collectRenderTasks(
    scene: RenderCollector,
    parentTransformation: Matrix4,
    ssr: ReflectionSelection | null,
    jointMatrices: readonly Matrix4[] | null = null,
  ): void {
    if (!this.isEffectivelyVisible()) return;
    const { options } = scene;
    const geometry = this.isBeingEdited(options) ? this.geometry : this.getGeometryWithUvs();
    const task = beginMeshTask(getMatrixBelow(parentTransformation, this), geometry);
    task.geometryInstanceId = this.databaseId;
    task.facesMaterial = this.getRenderingMaterial(options?.xray);
    task.edgesMaterial = this.getEdgeMaterial(options?.xray);
    task.bboxMaterial = this.getBBoxEdgeMaterial();
    task.bakePreview = this.isBakePreviewEnabled();
    task.ssr = hasReflections(this, ssr);
    task.objectID = this.getSelectID(options, this);
    task.active = options?.activeObject === this;
    task.highlight = this.highlightColor;
    if (geometry instanceof StructuredGeometry) {
      task.vertices = options?.vertices === true;
      task.subdivisions = this.getSubdivisionsLevel();
      task.displayEdgeTopologyInfo = true;
    } else {
      task.jointMatrices = jointMatrices ?? this.getJointMatrices(options?.sceneTransform);
      task.morphWeights = this.morphWeights;
    }
    scene.addMeshTask(task);
  }

  /** Whether it is this mesh that is being edited, be it through this object or another one that shares it. */
  private isBeingEdited(options: RenderSceneOptions | null): boolean {
    const active = options?.activeObject;
    return active instanceof BufferObject && active.geometry === this.geometry;
  }

  /** How often the mesh is subdivided while it is edited below a modifier that does so. */
  getSubdivisionsLevel(): number {
    const { parent } = this;
    if (parent?.getType() !== sceneObjects.SUBDIVISION_SURFACE || !parent.isTurnedOn()) return 0;
    return (parent.settings as unknown as { readonly level: number }).level;
  }
}
