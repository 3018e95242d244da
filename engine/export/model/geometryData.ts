import { NamedError } from "../../core/errors";
import { notifications } from "../../core/messages/notifications";
import { UV_TYPE } from "../../geometry/geometry";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import {
  getCornerValues,
  getSimpleOutline,
  reduceArrayUsingIndices,
} from "../../geometry/triangleArrays/bufferPolygons";
import { type CornerArray, gatherElements } from "../../geometry/triangleArrays/cornerArrays";
import type { ExportMesh } from "../../scene/plugin/exportObjectData";
import { type WeldedAttribute, weldCorners } from "./weldCorners";

/** The flat arrays that files are written from. What a mesh lacks stays empty. They may be those of the geometry. */
export class ExportGeometryData {
  vertexData: Float32Array = new Float32Array();
  normalData: Float32Array = new Float32Array();
  uvData: Float32Array = new Float32Array();
  uv2Data: Float32Array = new Float32Array();
  jointData: Uint16Array = new Uint16Array();
  jointWeightData: Float32Array = new Float32Array();
  /** For the corners of one polygon after the other, the index of each position. */
  faceData: Uint32Array = new Uint32Array();
  // Parallel to `faceData`, where the attributes have indices of their own.
  faceNormalData: Uint32Array = new Uint32Array();
  faceUVData: Uint32Array = new Uint32Array();
  faceUV2Data: Uint32Array = new Uint32Array();
  faceJointData: Uint32Array = new Uint32Array();
  faceJointWeightData: Uint32Array = new Uint32Array();
  /** The number of corners of each polygon. */
  faceCounts: Uint32Array = new Uint32Array();
}

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;

/** The arrays of `ExportGeometryData` with their index arrays, their values for each element, and their sources. */
const ATTRIBUTES = [
  ["vertexData", "faceData", 3, (geometry) => geometry.vertices],
  ["normalData", "faceNormalData", 3, (geometry) => geometry.normals],
  ["uvData", "faceUVData", 2, (geometry) => geometry.uvs.get(TEXCOORD0)],
  ["uv2Data", "faceUV2Data", 2, (geometry) => geometry.uvs.get(TEXCOORD1)],
  ["jointData", "faceJointData", 4, (geometry) => geometry.joints],
  ["jointWeightData", "faceJointWeightData", 4, (geometry) => geometry.jointWeights],
] as const satisfies readonly [string, string, number, (geometry: QeltBufferGeometry) => unknown][];

/** The attributes that have a value for every corner. */
function getAttributes(geometry: QeltBufferGeometry) {
  return ATTRIBUTES.flatMap(([name, indexName, width, get]) => {
    const values: CornerArray | null | undefined = get(geometry);
    const isSkin = width === 4;
    return values?.length === width * geometry.getVerticesLength()
      ? { name, indexName, width, values, isSkin }
      : [];
  });
}

function flipV(data: ExportGeometryData): void {
  for (const name of ["uvData", "uv2Data"] as const) {
    const uvs = data[name].slice();
    for (let i = 1; i < uvs.length; i += 2) uvs[i] = 1 - uvs[i];
    data[name] = uvs;
  }
}

/** One entry for each corner, and no indices. */
export function getNonIndexedGeometryDataTrianglesOnly(
  { geometry }: ExportMesh,
  uvVFlip = false,
): ExportGeometryData {
  if (!geometry.hasNormals()) geometry.computeNormals();
  const data = new ExportGeometryData();
  for (const { name, values, isSkin } of getAttributes(geometry))
    if (!isSkin || geometry.hasJointData()) Object.assign(data, { [name]: values });
  if (uvVFlip) flipV(data);
  return data;
}

/**
 * Triangles with `faceData` as the index of all attributes. Corners are joined where they are equal and also
 * move alike under skin and morph targets; if none are, there are no indices unless they are forced.
 */
export function getSingleIndexedGeometryData(
  mesh: ExportMesh,
  { uvVFlip = false, forceIndices = false } = {},
): ExportGeometryData {
  const attributes = getAttributes(mesh.geometry);
  const compared = attributes.map(
    ({ values, width }): WeldedAttribute => [
      values instanceof Float32Array ? values : new Float32Array(values),
      width,
    ],
  );
  for (const { positions } of mesh.geometry.morphTargets) compared.push([positions, 3]);
  const { indices, corners } = weldCorners(compared, mesh.geometry.getVerticesLength());
  if (corners.length === indices.length && !forceIndices)
    return getNonIndexedGeometryDataTrianglesOnly(mesh, uvVFlip);

  const data = new ExportGeometryData();
  data.faceData = indices;
  for (const { name, values, width } of attributes)
    Object.assign(data, {
      [name]: gatherElements(values, corners, width, values.slice(0, width * corners.length)),
    });
  if (uvVFlip) flipV(data);
  return data;
}

/** Whole polygons, or only triangles, with separate indices for each attribute. */
export function getIndexedGeometryData(
  { geometry, name }: ExportMesh,
  { trianglesOnly = false, uvVFlip = false } = {},
): ExportGeometryData {
  if (!geometry.hasNormals()) geometry.computeNormals();
  const data = new ExportGeometryData();
  const hasPolygons = !trianglesOnly && geometry.hasNgons();
  if (hasPolygons) checkPolygonMesh(geometry, name);
  const polygons = hasPolygons ? getPolygons(geometry) : null;
  if (!trianglesOnly)
    data.faceCounts = polygons?.counts ?? new Uint32Array(geometry.getFacesLength()).fill(3);

  // Corners with the same id share an entry.
  const ownIds: Partial<Record<keyof ExportGeometryData, Uint32Array | null>> = {
    vertexData: geometry.vertexIndices,
    uvData: geometry.uvIndices.get(TEXCOORD0),
    uv2Data: geometry.uvIndices.get(TEXCOORD1),
  };
  const idsInPolygons = polygons && geometry.getIndicesFromNgons();
  for (const { name, indexName, values, width } of getAttributes(geometry)) {
    const ids = ownIds[name]?.length ? ownIds[name] : idsInPolygons;
    const [entries, indices] = ids
      ? reduceArrayUsingIndices(ids, values, width)
      : [values, new Uint32Array(geometry.getVerticesLength()).map((_, corner) => corner)];
    Object.assign(data, {
      [name]: entries,
      [indexName]: polygons?.corners.map((corner) => indices[corner]) ?? indices,
    });
  }
  if (uvVFlip) flipV(data);
  return data;
}

function checkPolygonMesh(geometry: QeltBufferGeometry, name: string): void {
  if (!geometry.hasVertexIndices())
    throw new Error("Geometry has n-gons, but doesn't have vertex indices. This should never happen.");
  const uvCount = (geometry.uvs.get(TEXCOORD0)?.length ?? 0) / 2;
  if (uvCount === 0 || uvCount >= geometry.getVerticesLength()) return;
  const { title, text } = notifications.EXPORT.ERROR_GEOM;
  throw new NamedError(text(name), title);
}

/** The corners along the outline of each polygon. One that has holes or inner vertices falls into its triangles. */
function getPolygons(geometry: QeltBufferGeometry): { corners: Uint32Array; counts: Uint32Array } {
  const vertexIndices = geometry.vertexIndices ?? [];
  const corners: number[] = [];
  const counts: number[] = [];
  for (const triangles of geometry.getFullTriangulations(false)) {
    const vertices = getCornerValues(vertexIndices, triangles);
    const getCorner = (i: number) => 3 * triangles[Math.floor(i / 3)] + (i % 3);
    const outline = triangles.length > 1 ? getSimpleOutline(vertices) : null;
    if (outline?.length === triangles.length + 2) {
      const places = vertices.length > 30 ? new Map(vertices.map((vertex, i) => [vertex, i])) : null;
      for (const vertex of outline)
        corners.push(getCorner(places?.get(vertex) ?? vertices.lastIndexOf(vertex)));
      counts.push(outline.length);
    } else {
      for (let i = 0; i < vertices.length; i++) corners.push(getCorner(i));
      for (const _ of triangles) counts.push(3);
    }
  }
  return { corners: Uint32Array.from(corners), counts: Uint32Array.from(counts) };
}

/** The engine divides by the sum of the weights. Files need a sum of 1, with each joint named once. */
export function normalizeWeights({ jointData: joints, jointWeightData: weights }: ExportGeometryData): void {
  for (let i = 0; i < Math.min(joints.length, weights.length); i += 4) {
    const sum = weights[i] + weights[i + 1] + weights[i + 2] + weights[i + 3];
    for (let k = i; k < i + 4; k++) {
      const weight = sum > 0 ? weights[k] / sum : Number(k === i);
      const first = joints.indexOf(joints[k], i);
      weights[k] = 0;
      weights[first] += weight;
    }
    for (let k = i; k < i + 4; k++) if (weights[k] === 0) joints[k] = 0;
  }
}
