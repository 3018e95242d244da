import { Matrix4 } from "../../core/math";
import { getTRSDecomposition } from "../../core/math/mathHelpers";
import { type BakedShape, type GeometryBake, groupGeometryBake } from "../../core/model/geometryBake";
import { ObjectNode } from "../../core/model/objectNode";
import { sceneObjects } from "../../core/model/sceneObjects";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../../geometry/conversions";
import { UV_TYPE } from "../../geometry/geometry";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { Light } from "../lights/light";
import type { MeshObject } from "../meshes/meshObject";
import type { MeshTask } from "../meshTask";
import { NullRenderScene } from "../nullRenderScene";
import type { UV1Data, UV1Library } from "../sceneServices";
import { ExportBoneData, ExportMeshData, ExportObjectData } from "./exportObjectData";
import type { Plugin } from "./plugin";

/** Options for baking geometry. Missing flags are off. */
export interface BakeSettings {
  /** The caller may modify the geometries; otherwise they may be the object's own. */
  readonly enforceClone?: boolean;
  readonly ignoreVisibility?: boolean;
  readonly ignoreHiddenTransformation?: boolean;
  /** Parts of an object come with their matrix applied to their geometry. */
  readonly bakeSubobjectTransformation?: boolean;
  /** Switchers bake all their children, not only the active one. */
  readonly exportAll?: boolean;
}

export function getChildrenBakedGeometries(
  plugin: Plugin,
  settings: BakeSettings,
): GeometryBake<BakedShape>[] {
  return groupGeometryBake(
    plugin.children.flatMap((child) => child.getBakedGeometries(settings)),
    plugin,
  );
}

export function getBakedBufferGeometries(plugin: Plugin, settings: BakeSettings): GeometryBake[] {
  return convertGeometries(
    plugin.getBakedGeometries(settings),
    settings,
    StructuredGeometry,
    structuredGeometryToBuffer,
  );
}

export function getBakedStructuredGeometries(
  plugin: Plugin,
  settings: BakeSettings,
): GeometryBake<StructuredGeometry>[] {
  return convertGeometries(
    plugin.getBakedGeometries(settings),
    settings,
    QeltBufferGeometry,
    bufferGeometryToStructured,
  );
}

/** Replaces the geometries of one form in place. Clones that shared a mesh share its conversion, unless copies are asked for. */
function convertGeometries<From extends BakedShape, To extends BakedShape>(
  trees: GeometryBake<BakedShape>[],
  { enforceClone }: BakeSettings,
  form: new () => From,
  convert: (geometry: From) => To,
): GeometryBake<To>[] {
  const converted = new Map<From, To>();
  const convertOnce = (geometry: From) => {
    const result = converted.get(geometry) ?? convert(geometry);
    if (!enforceClone) converted.set(geometry, result);
    return result;
  };
  for (const tree of trees) {
    tree.forEachChildAndThis((node) => {
      if (node.vGeometry instanceof form) node.vGeometry = convertOnce(node.vGeometry);
      else if (enforceClone && node.vGeometry) node.vGeometry = node.vGeometry.clone();
    });
  }
  return trees as GeometryBake<To>[];
}

// Statistics

export type ObjectStats = [vertices: number, edges: number, faces: number, objects: number];

/** A render scene that only counts the meshes it is given. */
class MeshCounter extends NullRenderScene {
  readonly stats: ObjectStats = [0, 0, 0, 0];

  override addMeshTask({ geometry }: MeshTask): void {
    const { vertexCount, edgeCount, faceCount } = geometry.getStats();
    [vertexCount, edgeCount, faceCount, 1].forEach((count, i) => {
      this.stats[i] += count;
    });
  }
}

export function getStats(plugin: Plugin): ObjectStats {
  const counter = new MeshCounter({ renderModeActive: true });
  plugin.collectRenderTasks(counter, new Matrix4(), null);
  return counter.stats;
}

// Export

export interface ExportOptions {
  readonly uv1Library: UV1Library;
  /** The number of records before these in the exporter's list. */
  readonly initialIdx: number;
  readonly useOnlyExportableMaterials: boolean;
}

export function getExportObjects(
  plugin: Plugin,
  bakeSettings: BakeSettings,
  { uv1Library, initialIdx, useOnlyExportableMaterials }: ExportOptions,
): ExportObjectData[] {
  const records: ExportObjectData[] = [];
  /** The indices of the records that can have children, by their objects. */
  const holders = new Map<unknown, number>();

  /** Appends the records of a subtree and returns the index of the first one, if the subtree is exported. */
  const visit = (node: GeometryBake, parent: number): number | null => {
    const material = node.getMaterial();
    if (useOnlyExportableMaterials && material?.exportable === false) return null;
    const record = createRecord(plugin, node, material, uv1Library);
    const index = initialIdx + records.length;
    record.parent = parent;
    records.push(record);
    if (record instanceof ExportMeshData) return index;
    holders.set(node.originalLo, index);
    for (const child of node.children) {
      const childIndex = visit(child, index);
      if (childIndex !== null) record.children.push(childIndex);
    }
    return index;
  };

  for (const root of plugin.getBakedBufferGeometries(bakeSettings)) visit(root, -1);
  for (const light of getLights(plugin)) {
    const [record] = light.getExportObjects();
    const parent = holders.get(light.parent);
    if (!light.parent || parent === undefined) continue;
    // In a file, the scale of its parents moves a light.
    record.place(light.parent.getMatrixInverse().multiply(light.getParentMatrix()));
    record.parent = parent;
    records[parent - initialIdx].children.push(initialIdx + records.length);
    records.push(record);
  }
  return records;
}

/** The lights below an object that light the scene. */
function getLights(plugin: Plugin): Light[] {
  const lights: Light[] = [];
  const scene = new NullRenderScene({ renderModeActive: true });
  scene.addLight = (light) => void lights.push(light);
  plugin.collectRenderTasks(scene, new Matrix4(), null);
  return lights;
}

function createRecord(
  plugin: Plugin,
  node: GeometryBake,
  material: MaterialInterface | null,
  uv1Library: UV1Library,
): ExportObjectData {
  const { originalLo, name, vGeometry } = node;
  const { success, ...parts } = getTRSDecomposition(node.matrix);
  const { pos, rot, scale } = success
    ? parts
    : { pos: plugin.getPosition(), rot: plugin.getQuaternion(), scale: plugin.getScale() };
  const type = originalLo instanceof ObjectNode ? originalLo.getType() : null;

  if (vGeometry === null) {
    if (!success) console.error("A non-decomposable matrix was found on a parent object");
    const Data = type === sceneObjects.BONE ? ExportBoneData : ExportObjectData;
    return new Data(originalLo.getDatabaseId(), name, pos, rot, scale);
  }

  let geometry = vGeometry;
  if (!success) {
    geometry = vGeometry.clone();
    geometry.applyMatrix(plugin.getLocalMatrixInverse().multiply(node.matrix));
  }
  const id = type === sceneObjects.TEXT3D ? vGeometry.getDatabaseId() : originalLo.getDatabaseId();
  const record = new ExportMeshData(
    id,
    name,
    withLightMapUVs(geometry, uv1Library.getUV1Data(node.getGeometryInstanceId(), true)),
    material,
    pos,
    rot,
    scale,
    -1,
    node.jointIDs,
    node.jointInverseBindMatrices,
  );
  // The geometry has the default weights, the object those that it is shown with.
  const shownMesh = originalLo as Partial<MeshObject>;
  const shown = shownMesh.morphWeights;
  const toMesh = node.jointIDs && shownMesh.getMatrixInverse?.();
  if (toMesh) record.pose = shownMesh.getJointMatrices?.()?.map((joint) => joint.premultiply(toMesh)) ?? null;
  record.morphWeights = [...(shown?.length ? shown : geometry.morphWeights)];
  return record;
}

/** The geometry itself when there are no light-map UVs that fit it. */
function withLightMapUVs(geometry: QeltBufferGeometry, data: UV1Data | null | undefined): QeltBufferGeometry {
  const uvs = data?.getUVs();
  if (uvs?.length !== 2 * geometry.getVerticesLength()) return geometry;
  const copy = geometry.clone();
  copy.uvs.set(UV_TYPE.TEXCOORD1, Float32Array.from(uvs));
  return copy;
}
