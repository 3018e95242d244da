import { Box3, type Matrix4, Plane, Vector3, Vector4 } from "../../core/math";
import { UV_TYPE } from "../../geometry/geometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { MaterialInterface } from "../../materials/materialInterface";
import { MaterialPBR } from "../../materials/materialPbr";
import { beginMeshTask } from "../../scene/meshTask";
import type { RenderInfoBase } from "../frame/renderInfo";
import { type BaseRenderTrianglesItem, RenderTrianglesItemPBR } from "./renderItems";

/** Caps are only drawn inside the cut solids, so they just have to be larger than any section. */
const CAP_HALF_SIZE = 10000;
const UNITS_PER_UV = 100;
const CAP_CORNERS = [-1, -1, 1, -1, 1, 1, -1, -1, 1, 1, -1, 1];
const CAP_UNUSED_LIMIT = 50;

const EDGE_ON = 1e-6;

const axis = new Vector3();
const origin = new Vector3();
const viewer = new Vector4();
const box = new Box3();
const section = new Plane();

type CameraView = Pick<RenderInfoBase, "orthographic" | "viewMatrix" | "cameraPosition">;

/** What planes can cut. */
interface CutItem extends BaseRenderTrianglesItem {
  readonly geometryInstanceId: string;
  readonly clippingPlanes: { readonly plane: Vector4 }[];
}

/** A plane that cuts items, and the cap that closes the cuts. */
export class RenderClippingPlane<Item extends CutItem = RenderTrianglesItemPBR> {
  /** Unit normal and offset; the positive side is cut away. */
  readonly plane = new Vector4();
  /** The geometry instances to cut; null for all. */
  objectsIds: readonly string[] | null = null;
  readonly objects: Item[] = [];
  /** Otherwise there is nothing to cap, though open meshes that are seen from behind look like cut solids. */
  opensAny = false;
  readonly itemPBR = new RenderTrianglesItemPBR();

  init(worldMatrix: Matrix4, material: MaterialPBR, caps: CapGeometries): this {
    const tilingX = 1 / axis.setFromMatrixColumn(worldMatrix, 0).length();
    const tilingY = 1 / axis.setFromMatrixColumn(worldMatrix, 1).length();
    axis.setFromMatrixColumn(worldMatrix, 2).normalize();
    this.plane.set(axis.x, axis.y, axis.z, -axis.dot(origin.setFromMatrixPosition(worldMatrix)));
    this.objects.length = 0;
    this.opensAny = false;
    const task = beginMeshTask(worldMatrix, caps.get(tilingX, tilingY));
    task.ssr = true;
    this.itemPBR.init(task, material).worldMatrixDeterminant = 1;
    return this;
  }

  /** Whether the cap is seen: from the side that has been cut away, and if its material has any opacity. */
  showsCap({ orthographic, viewMatrix: { elements }, cameraPosition: { x, y, z } }: CameraView): boolean {
    if (orthographic) viewer.set(elements[2], elements[6], elements[10], 0);
    else viewer.set(x, y, z, 1);
    return this.itemPBR.material.opacity > 0 && this.plane.dot(viewer) > EDGE_ON;
  }

  cut(item: Item): void {
    this.objects.push(item);
    item.clippingPlanes.push(this);
    this.opensAny ||= this.cutsOpen(item);
  }

  /** Whether the plane may pass through a mesh. The box of a mesh doesn't know what deforms it. */
  cutsOpen({ geometry, worldMatrix, material, jointMatrices, morphWeights }: Item): boolean {
    const isDisplaced = material instanceof MaterialPBR && material.heightConfig.texture !== null;
    if (isDisplaced || jointMatrices || morphWeights?.length) return true;
    const { x, y, z, w } = this.plane;
    box.copy(geometry.getBBox()).applyMatrix4(worldMatrix);
    return section.setComponents(x, y, z, w).intersectsBox(box);
  }
}

/** A plane that caps each cut in the material of its target. */
export interface NonMaterialClippingPlane {
  readonly worldMatrix: Matrix4;
  readonly objectsIds: readonly string[] | null;
}

/** Cuts the items that planes target. `addPlane` adds one for each material that a plane without its own cuts. */
export function cutTargets<Item extends CutItem>(
  items: readonly Item[],
  planes: readonly RenderClippingPlane<Item>[],
  nonMaterialPlanes: readonly NonMaterialClippingPlane[],
  addPlane: (worldMatrix: Matrix4, material: MaterialPBR) => RenderClippingPlane<Item>,
): void {
  if (planes.length + nonMaterialPlanes.length === 0) return;
  const cuttable = items.filter(({ material }) => material instanceof MaterialPBR && !material.shadowCatcher);
  // Items can share an id: the layers of a drawing have none, and mirrored letters have those of their originals.
  const findTargets = (ids: readonly string[] | null) => {
    const wanted = ids && new Set(ids);
    return wanted ? cuttable.filter((item) => wanted.has(item.geometryInstanceId)) : cuttable;
  };

  for (const plane of planes) for (const item of findTargets(plane.objectsIds)) plane.cut(item);
  for (const { worldMatrix, objectsIds } of nonMaterialPlanes) {
    const byMaterial = new Map<MaterialInterface, RenderClippingPlane<Item>>();
    for (const item of findTargets(objectsIds)) {
      const plane = byMaterial.get(item.material) ?? addPlane(worldMatrix, item.material as MaterialPBR);
      byMaterial.set(item.material, plane);
      plane.cut(item);
    }
  }
}

interface PlaneGeometry {
  readonly tilingX: number;
  readonly tilingY: number;
  readonly geometry: QeltBufferGeometry;
  unusedCounter: number;
}

/** The quads of caps, one for each UV tiling, which follows from the scale of the plane. */
export class CapGeometries {
  readonly planeGeometries: PlaneGeometry[] = [];

  get(tilingX: number, tilingY: number): QeltBufferGeometry {
    let entry = this.planeGeometries.find((cap) => cap.tilingX === tilingX && cap.tilingY === tilingY);
    if (entry === undefined) {
      entry = { tilingX, tilingY, geometry: createCapGeometry(tilingX, tilingY), unusedCounter: 0 };
      this.planeGeometries.push(entry);
    }
    entry.unusedCounter = 0;
    return entry.geometry;
  }

  /** Once per collection. */
  age(): void {
    const { planeGeometries } = this;
    for (let i = planeGeometries.length - 1; i >= 0; i--) {
      if (++planeGeometries[i].unusedCounter >= CAP_UNUSED_LIMIT) planeGeometries.splice(i, 1);
    }
  }
}

function createCapGeometry(tilingX: number, tilingY: number): QeltBufferGeometry {
  const geometry = new QeltBufferGeometry();
  const vertices = new Float32Array(18);
  const normals = new Float32Array(18);
  const uvs = new Float32Array(12);
  for (let corner = 0; corner < 6; corner++) {
    const x = CAP_CORNERS[2 * corner] * CAP_HALF_SIZE;
    const y = CAP_CORNERS[2 * corner + 1] * CAP_HALF_SIZE;
    vertices.set([x, y, 0], 3 * corner);
    normals.set([0, 0, 1], 3 * corner);
    uvs.set([(x * tilingX) / UNITS_PER_UV, (y * tilingY) / UNITS_PER_UV], 2 * corner);
  }
  geometry.vertices = vertices;
  geometry.normals = normals;
  geometry.uvs.set(UV_TYPE.TEXCOORD0, uvs);
  geometry.createVertexIndices();
  geometry.computeTangents();
  geometry.uvIndices.set(UV_TYPE.TEXCOORD0, geometry.getIndicesFromNgons());
  return geometry;
}
