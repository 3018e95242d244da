import type { Matrix4 } from "../core/math";
import { QeltBufferGeometry } from "../geometry/bufferGeometry";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../geometry/conversions";
import { createValidArrayOfIndices } from "../geometry/cornerIndices";
import { UV_TYPE } from "../geometry/geometry";
import { StructuredGeometry } from "../geometry/structuredGeometry";
import type { Vertex } from "../geometry/vertex";
import type { Plugin } from "./plugin";
import type { ProjectionTransform, UnwrappingAndPacking, UVProjectionTarget } from "./uv0Projection";
import { projectUVs } from "./uv0Projectors";

/** UVs by the ids of their geometries: two numbers for each triangle corner. */
export type UnwrappedUVs = ReadonlyMap<string, Float32Array>;

export const NO_UVS: UnwrappedUVs = new Map();

interface UnwrappingModule {
  /** Lays the triangles of all geometries out in one texture; the matrices place the geometries. */
  unwrapUV(
    vertices: readonly Float32Array[],
    matrices: readonly Matrix4[],
    resolution: number | undefined,
  ): readonly ArrayLike<number>[];
}

/** Moves the UV islands of all meshes next to each other, and gives them sizes after those of their faces. */
type PackRects = (
  meshes: readonly StructuredGeometry[],
  matrices: readonly Matrix4[],
  options: { readonly uvType: UV_TYPE; readonly separationDistance: number },
) => void;

/** Slots for what lays out UVs. A host that has an unwrapping module fills its slot. */
export const uvModules: { qeltWasmModule: UnwrappingModule | null; packRects: PackRects | null } = {
  qeltWasmModule: null,
  packRects: null,
};

const SET = UV_TYPE.TEXCOORD0;
const ID_LENGTH = 36;

/** The gap between islands, as a part of the texture's size. */
const SEPARATION_BY_RESOLUTION: Readonly<Record<number, number>> = {
  128: 4 / 128,
  256: 8 / 256,
  512: 10 / 512,
  1024: 14 / 1024,
  2048: 16 / 2048,
};
const DEFAULT_SEPARATION = 0.003;

/**
 * Lays out the UVs of all geometries together when an update is requested. Otherwise they get those of the last time,
 * and packed ones are packed again when a geometry has come or changed since.
 */
export function applyPackedUVs(
  plugin: Plugin,
  { requestedUpdate, newUnwrapper, resolution }: UnwrappingAndPacking,
  placement: ProjectionTransform,
  data: readonly UVProjectionTarget[],
): void {
  if (requestedUpdate && newUnwrapper) {
    plugin.uv0UnwrappedUVs = unwrapUVs(data, resolution) ?? packUVs(data, placement, resolution);
    plugin.uv0PackedUVs = NO_UVS;
  } else if (requestedUpdate) {
    plugin.uv0PackedUVs = packUVs(data, placement, resolution);
  } else if (plugin.uv0PackedUVs.size === 0) {
    applyStoredUVs(data, plugin.uv0UnwrappedUVs);
  } else if (!applyStoredUVs(data, plugin.uv0PackedUVs)) {
    plugin.uv0PackedUVs = packUVs(data, placement, resolution);
  }
}

/** The UVs of the unwrapping module, if there is one. */
function unwrapUVs(data: readonly UVProjectionTarget[], resolution: number | undefined): UnwrappedUVs | null {
  if (uvModules.qeltWasmModule === null) return null;
  const results = uvModules.qeltWasmModule.unwrapUV(
    data.map(({ g }) => toBuffer(g).vertices),
    data.map(({ m }) => m),
    resolution,
  );
  const uvs = new Map(data.map(({ id }, i) => [id, Float32Array.from(results[i])]));
  applyStoredUVs(data, uvs);
  return uvs;
}

/** Packs a box projection. When that fails, the projection stays as it is. */
function packUVs(
  data: readonly UVProjectionTarget[],
  placement: ProjectionTransform,
  resolution: number | undefined,
): UnwrappedUVs {
  try {
    for (const { g } of data) {
      if (g instanceof QeltBufferGeometry) g.createVertexIndices(); // without them, every corner is an island
      projectUVs("box", g, placement);
    }
    packIslands(data, resolution);
  } catch (error) {
    console.error(error);
  }
  return new Map(data.map(({ g, id }) => [id, toBuffer(g).uvs.get(SET)?.slice() ?? new Float32Array()]));
}

/** Only moves UVs: whatever else the geometries hold, such as joints and morph targets, stays. */
function packIslands(data: readonly UVProjectionTarget[], resolution = 0): void {
  if (uvModules.packRects === null) throw new Error("There is no module that packs UV islands");
  const meshes = data.map(({ g }) => (g instanceof StructuredGeometry ? g : bufferGeometryToStructured(g)));
  const uvVertices = meshes.map((mesh) => [...(mesh.getTextureGeometry(SET)?.verticesSet ?? [])]);
  uvModules.packRects(
    meshes,
    data.map(({ m }) => m),
    { uvType: SET, separationDistance: SEPARATION_BY_RESOLUTION[resolution] ?? DEFAULT_SEPARATION },
  );
  data.forEach(({ g }, i) => {
    if (g instanceof QeltBufferGeometry) takeUVs(g, uvVertices[i]);
  });
}

/** Takes the UVs of a polygon mesh made from the geometry, whose UV vertices are in the order of its UV indices. */
function takeUVs(geometry: QeltBufferGeometry, uvVertices: readonly Vertex[]): void {
  const indices = createValidArrayOfIndices(geometry.uvIndices.get(SET) ?? []);
  const uvs = new Float32Array(2 * indices.length);
  indices.forEach((index, corner) => {
    uvs[2 * corner] = uvVertices[index].x;
    uvs[2 * corner + 1] = uvVertices[index].y;
  });
  geometry.uvs.set(SET, uvs);
}

/** Answers whether every geometry got the UVs stored for it, which have to fit its corners. */
function applyStoredUVs(data: readonly UVProjectionTarget[], stored: UnwrappedUVs): boolean {
  return data.map(({ g, id }) => setUVs(g, stored.get(id))).every(Boolean);
}

function setUVs(geometry: UVProjectionTarget["g"], uvs: Float32Array | undefined): boolean {
  if (uvs === undefined) return false;
  const buffer = toBuffer(geometry);
  if (uvs.length !== 2 * buffer.getVerticesLength()) return false;
  buffer.uvs.set(SET, uvs.slice());
  buffer.uvIndices.set(SET, getUVIndices(buffer, uvs));
  if (geometry instanceof StructuredGeometry) geometry.copy(bufferGeometryToStructured(buffer));
  return true;
}

/** Corners share a UV vertex when they have the same vertex and the same UVs. */
function getUVIndices(geometry: QeltBufferGeometry, uvs: Float32Array): Uint32Array {
  geometry.createVertexIndices();
  const points = new QeltBufferGeometry();
  points.vertices = new Float32Array(geometry.vertices.length);
  geometry.vertexIndices?.forEach((vertex, corner) => {
    points.vertices[3 * corner] = uvs[2 * corner];
    points.vertices[3 * corner + 1] = uvs[2 * corner + 1];
    points.vertices[3 * corner + 2] = vertex;
  });
  points.createVertexIndices();
  return points.vertexIndices ?? new Uint32Array();
}

function toBuffer(geometry: UVProjectionTarget["g"]): QeltBufferGeometry {
  return geometry instanceof QeltBufferGeometry ? geometry : structuredGeometryToBuffer(geometry);
}

/** Gives a copied object the UVs of the original, under the ids that the copies of its geometries have. */
export function copyUnwrappedUVs(copy: Plugin, original: Plugin): void {
  if (original.uv0UnwrappedUVs.size + original.uv0PackedUVs.size === 0) return;
  const copies = new Map<Plugin, Plugin>();
  original.fillCopyMap(copy, copies);
  const ids = new Map(Array.from(copies, ([from, to]) => [from.databaseId, to.databaseId]));
  copy.uv0UnwrappedUVs = renameKeys(original.uv0UnwrappedUVs, ids);
  copy.uv0PackedUVs = renameKeys(original.uv0PackedUVs, ids);
}

/** The id of a geometry begins with that of its object. */
function renameKeys(uvs: UnwrappedUVs, ids: ReadonlyMap<string, string>): UnwrappedUVs {
  const rename = (key: string) => {
    const id = key.slice(0, ID_LENGTH);
    return (ids.get(id) ?? id) + key.slice(ID_LENGTH);
  };
  return new Map(Array.from(uvs, ([key, value]) => [rename(key), value]));
}
