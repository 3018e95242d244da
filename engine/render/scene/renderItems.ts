import { type Box3, Matrix4, type Vector3, type Vector4 } from "../../core/math";
import type { Geometry } from "../../geometry/geometry";
import type { MaterialFlatColor } from "../../materials/materialFlatColor";
import type { MaterialGrid } from "../../materials/materialGrid";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { MaterialLine } from "../../materials/materialLine";
import type { MaterialMatcap } from "../../materials/materialMatcap";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { MeshTask } from "../../scene/meshTask";
import type { UV1Data } from "../../scene/sceneServices";
import type { Selection } from "../../scene/selection/selection";
import type { RenderDataFlatColor, RenderDataMatcap, RenderDataPBR } from "../frame/renderData";
import type { GeometryBuffer, GeometryUV1Buffer } from "../resources/geometryBuffer";
import type { RenderClippingPlane } from "./clippingPlanes";

// Items are pooled. Their fields marked `!` are set when they are filed or, for `data`, `bbox` and the buffers, when the
// renderer prepares the frame: always before a pass reads them.

/** The second UV set of a geometry instance. */
export interface RenderUV1Data extends UV1Data {
  getDatabaseId(): string;
  getRevision(): number;
}

export abstract class RenderMeshItem {
  readonly worldMatrix = new Matrix4();
  geometry!: Geometry;
}

export abstract class BaseRenderTrianglesItem<
  Material extends MaterialInterface = MaterialInterface,
> extends RenderMeshItem {
  material!: Material;
  /** Of a skinned mesh, which these alone place in the world. */
  jointMatrices: readonly Matrix4[] | null = null;
  /** Of the world matrix or the first joint matrix; negative where the winding is mirrored. */
  worldMatrixDeterminant = 1;
  morphWeights: readonly number[] | null = null;
  subdivisions = 0;
  decalLayer = 0;
  doubleSided = false;
  castShadow = true;
  planarReflections = false;
  bakePreview = false;

  init(task: Readonly<MeshTask>, material: Material): this {
    const { jointMatrices } = task;
    this.material = material;
    this.worldMatrix.copy(task.worldMatrix);
    this.jointMatrices = jointMatrices?.length ? jointMatrices : null;
    this.worldMatrixDeterminant = (this.jointMatrices?.[0] ?? task.worldMatrix).determinant();
    this.geometry = task.geometry;
    this.morphWeights = task.morphWeights;
    this.subdivisions = task.subdivisions;
    this.decalLayer = task.decalLayer;
    this.doubleSided = material.doubleSided;
    this.castShadow = task.castShadow;
    this.planarReflections = task.planarReflections;
    this.bakePreview = task.bakePreview;
    return this;
  }
}

export class RenderTrianglesItemPBR extends BaseRenderTrianglesItem<MaterialPBR> {
  geometryInstanceId = "";
  highlight: Vector4 | null = null;
  /** Shows screen-space reflections. */
  ssr = false;
  readonly clippingPlanes: RenderClippingPlane[] = [];
  /** 1 + the material's place in the scene's `subsurfaceMaterials`; 0 without subsurface scattering. */
  subsurfaceIndex = 0;
  uv1Data: RenderUV1Data | null = null;

  /** Shared by consecutive items that are drawn with the same program and textures. */
  data!: RenderDataPBR;
  geometryBuffer!: GeometryBuffer;
  geometryUV1Buffer: GeometryUV1Buffer | null = null;
  /** From the camera; set only where transparent items are sorted. */
  distance = 0;

  override init(task: Readonly<MeshTask>, material: MaterialPBR): this {
    this.geometryInstanceId = task.geometryInstanceId;
    this.highlight = task.highlight;
    this.ssr = task.ssr;
    if (this.clippingPlanes.length > 0) this.clippingPlanes.length = 0;
    this.subsurfaceIndex = 0;
    this.uv1Data = null;
    return super.init(task, material);
  }
}

export class RenderBakedShadowCatcherItem extends RenderTrianglesItemPBR {
  /** The light-map values at which the shadow is full and at which it ends. */
  blackPoint = 0;
  whitePoint = 1;
}

export class RenderTrianglesItemMatcap extends BaseRenderTrianglesItem<MaterialMatcap> {
  data!: RenderDataMatcap;
}

export class RenderTrianglesItemFlatColor extends BaseRenderTrianglesItem<MaterialFlatColor> {
  data!: RenderDataFlatColor;
}

export class RenderTrianglesItemGrid extends BaseRenderTrianglesItem<MaterialGrid> {}

export class RenderLinesItem extends RenderMeshItem {
  material!: MaterialLine;
  /** Marks the edges of a polygon mesh that have one face or more than two. */
  displayEdgeTopologyInfo = false;
  geometryBuffer!: GeometryBuffer;
}

export class RenderBBoxItem extends RenderMeshItem {
  material!: MaterialLine;
  bbox!: Box3;
}

export class RenderVerticesItem extends RenderMeshItem {
  geometryBuffer!: GeometryBuffer;
}

/** The selected faces, edges or vertices of one mesh. */
export class RenderItemSelection {
  readonly worldMatrix = new Matrix4();
  selection!: Selection;
  color!: Vector4;
  sourceGeometryRevision = 0;
  data!: RenderDataFlatColor;
}

export class RenderVisibilityTest {
  position!: Vector3;
  callback!: (isVisible: boolean) => void;
}
