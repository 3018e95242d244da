import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../../geometry/conversions";
import { UV_TYPE } from "../../geometry/geometry";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { takePackedUVs, toPackableMesh } from "../../geometry/uv/packableMesh";
import {
  IslandInitOptions,
  packRects,
  separationDistanceByImageResolution,
} from "../../geometry/uv/packRects";
import type { Plugin } from "../plugin/plugin";
import { qeltWasmModule } from "../qeltWasmModule";
import type { ProjectionTransform, UnwrappingAndPacking, UVProjectionTarget } from "./uv0Projection";
import { projectUVs } from "./uv0Projectors";

/** UVs by the ids of their geometries: two numbers for each triangle corner. */
export type UnwrappedUVs = ReadonlyMap<string, Float32Array>;

export const NO_UVS: UnwrappedUVs = new Map();

const SET = UV_TYPE.TEXCOORD0;
const ID_LENGTH = 36;

/**
 * Lays out the UVs of all geometries together when an update is requested. Otherwise they get those of the last time,
 * and packed ones are packed again when a geometry was added or changed since.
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
  if (qeltWasmModule.unwrapUV === null) return null;
  const results = qeltWasmModule.unwrapUV(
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

function packIslands(data: readonly UVProjectionTarget[], resolution = 0): void {
  const options = new IslandInitOptions();
  options.uvType = SET;
  options.separationDistance =
    separationDistanceByImageResolution.get(resolution) ?? options.separationDistance;
  const meshes = data.map(({ g }) => toPackableMesh(g, SET));
  packRects(
    meshes,
    data.map(({ m }) => m),
    options,
  );
  data.forEach(({ g }, i) => {
    takePackedUVs(g, meshes[i], SET);
  });
}

/** Returns whether every geometry got the UVs stored for it, which have to fit its corners. */
function applyStoredUVs(data: readonly UVProjectionTarget[], stored: UnwrappedUVs): boolean {
  return data.map(({ g, id }) => setUVs(g, stored.get(id))).every(Boolean);
}

function setUVs(geometry: UVProjectionTarget["g"], uvs: Float32Array | undefined): boolean {
  if (uvs === undefined) return false;
  const buffer = toBuffer(geometry);
  if (uvs.length !== 2 * buffer.getVerticesLength()) return false;
  buffer.uvs.set(SET, uvs.slice());
  buffer.uvIndices.set(SET, getUVIndices(buffer, uvs));
  buffer.computeTangents(false);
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
