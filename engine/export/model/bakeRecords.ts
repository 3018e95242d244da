import { Matrix4 } from "../../core/math";
import { getOrAdd } from "../../core/values/getOrAdd";
import { UV_TYPE } from "../../geometry/geometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { mapCornerArrays } from "../../geometry/triangleArrays/cornerArrays";
import { MaterialPBR } from "../../materials/materialPbr";
import { type ExportMesh, ExportMeshData, ExportObjectData } from "../../scene/plugin/exportObjectData";
import type { ExportData } from "./exportData";
import { ExportMaterialDataPBR, type ExportTextureConfig, getOffsetFromBottom } from "./exportMaterialData";

/** A copy with an id of its own, optionally transformed. No format is written with tangents, so it has none. */
export function copyGeometry(geometry: QeltBufferGeometry, matrix?: Matrix4): QeltBufferGeometry {
  const copy = new QeltBufferGeometry();
  mapCornerArrays(
    geometry,
    copy,
    (array) => array.slice(0, array === geometry.tangents ? 0 : undefined) as never,
  );
  copy.morphWeights = [...geometry.morphWeights];
  copy.triangulations = geometry.triangulations; // an export never changes the polygons
  if (matrix) copy.applyMatrix(matrix);
  return copy;
}

/** Visits a subtree, parents first, with the product of the matrices as they were before the visits. */
export function walkRecords(
  records: readonly ExportObjectData[],
  record: ExportObjectData,
  parentMatrix: Matrix4,
  visit: (record: ExportObjectData, matrix: Matrix4) => void,
): void {
  const matrix = record.getMatrix().premultiply(parentMatrix);
  visit(record, matrix);
  for (const child of record.children) walkRecords(records, records[child], matrix, visit);
}

export function getWorldMatrix(records: readonly ExportObjectData[], record: ExportObjectData): Matrix4 {
  const matrix = record.getMatrix();
  for (let above = record; !above.isRoot(); ) {
    above = records[above.parent];
    matrix.premultiply(above.getMatrix());
  }
  return matrix;
}

/** The records that have a geometry in their subtree. */
export function findRecordsWithGeometry(records: readonly ExportObjectData[]): Set<ExportObjectData> {
  const found = new Set<ExportObjectData>();
  for (const record of records.toReversed())
    if (record.hasGeometry() || record.children.some((child) => found.has(records[child]))) found.add(record);
  return found;
}

/** Folds the transforms of a tree into its geometries and its other leaves, so that its groups and bones have none. */
export function bakeTransformations(records: readonly ExportObjectData[]): void {
  const identity = new Matrix4();
  for (const root of ExportObjectData.getRootObjectData(records)) {
    walkRecords(records, root, identity, (record, matrix) => {
      record.setMatrix(record.hasGeometry() || record.hasChildren() ? identity : matrix);
      if (record.hasGeometry() && !matrix.equals(identity))
        record.geometry = copyGeometry(record.geometry, matrix);
    });
  }
}

/** Gives the meshes the shape that they are shown in. Morph targets are then gone; kept skins stay in their rest pose. */
export function bakePoses(
  records: readonly ExportObjectData[],
  isKept: (skinned: ExportMesh) => boolean = () => false,
): void {
  for (const mesh of ExportMeshData.getMeshData(records)) {
    const pose = mesh.geometry.hasJointData() && !isKept(mesh) ? mesh.pose : null;
    if (!pose && !mesh.morphWeights.some((weight) => weight !== 0)) continue;
    mesh.geometry = copyGeometry(mesh.geometry);
    mesh.geometry.applyMorphTargets(mesh.morphWeights);
    if (pose) mesh.geometry.applyJointTransforms(pose);
  }
}

/** Moves the mapping of each material's first texture into the UVs, for readers that know no texture transforms. */
export function bakeTextureTransformation(records: readonly ExportObjectData[]): void {
  for (const mesh of ExportMeshData.getMeshData(records)) {
    if (!(mesh.material instanceof MaterialPBR)) continue;
    const material = mesh.material.clone();
    mesh.material = material;
    mesh.geometry = copyGeometry(mesh.geometry);
    bakeTiling(material, mesh.geometry, UV_TYPE.TEXCOORD0);
  }
}

function bakeTiling(material: MaterialPBR, geometry: QeltBufferGeometry, uvType: UV_TYPE): void {
  material.applyGlobalMappingToConfigs(uvType);
  const mapping = material.getConfigsByUVType(uvType).find(({ texture }) => texture !== null)?.mapping;
  if (!mapping) return;
  geometry.applyUVTransform(mapping, uvType);
  material.bakeTiling(mapping, uvType);
}

/** Lays out the UVs as each material's first texture lies, for formats whose textures have no place of their own. */
export function bakeTexturePlaces({ objects, materials }: Pick<ExportData, "objects" | "materials">): void {
  const materialsById = new Map(materials.map((material) => [material.id, material]));
  const copies = new Map<string, QeltBufferGeometry>();
  for (const mesh of ExportMeshData.getMeshData(objects)) {
    const { geometry } = mesh;
    const material = materialsById.get(mesh.getMaterialId());
    if (!(material instanceof ExportMaterialDataPBR)) continue;
    const slot = material
      .getAllConfigs()
      .find((config) => config?.textureId && config.uv === UV_TYPE.TEXCOORD0);
    if (!slot || [...slot.offset, slot.rotation, slot.scale[0] - 1, slot.scale[1] - 1].every((n) => n === 0))
      continue;
    mesh.geometry = getOrAdd(copies, `${geometry.getDatabaseId()} ${material.id}`, () =>
      placeUVs(copyGeometry(geometry), slot),
    );
  }
}

function placeUVs(geometry: QeltBufferGeometry, slot: ExportTextureConfig): QeltBufferGeometry {
  const uvs = geometry.uvs.get(UV_TYPE.TEXCOORD0) ?? [];
  const [x, y] = getOffsetFromBottom(slot);
  const [cos, sin] = [Math.cos(slot.rotation), Math.sin(slot.rotation)];
  for (let i = 0; i < uvs.length; i += 2) {
    const [u, v] = [uvs[i], uvs[i + 1]];
    uvs[i] = x + slot.scale[0] * (cos * u - sin * v);
    uvs[i + 1] = y + slot.scale[1] * (sin * u + cos * v);
  }
  return geometry;
}
