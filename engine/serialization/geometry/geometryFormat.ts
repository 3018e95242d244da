/*
 * Turns a mesh into a JSON record plus a compressed binary stream, and back. Writing gathers the
 * arrays into named slots of a `WriteBuffer` and deflates the result; the record keeps what
 * describes the morph targets. Reading gets all arrays from `GeometryStreams` and checks the
 * polygons before it clears the geometry, then assigns the arrays, brings older layouts up to date
 * and repairs what it can. Two version numbers steer this: the record's own and the one returned
 * with the arrays.
 */
import { ErrorReportType } from "../../core/enums";
import { bytesOf } from "../../core/files/binary";
import { SerializationError } from "../../core/files/serializationError";
import { unifiedZipFileBuffers } from "../../core/files/zip";
import { MAX_MORPH_TARGETS } from "../../core/model/stateFields";
import { UV_TYPE } from "../../geometry/geometry";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { CornerArray } from "../../geometry/triangleArrays/cornerArrays";
import { currentBufferGeometryVersion } from "../records/formatVersions";
import type { ThrowSentryError } from "../serializer";
import type { GeometryRecord } from "./geometryRecord";
import { GeometryStreams } from "./geometryStreams";
import type { GeometryArrays } from "./readGeometryStream";
import { type ArraySlot, WriteBuffer } from "./writeBuffer";

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;
/** Binaries are named by the hash of their bytes, so another level would rename every geometry. */
const COMPRESSION_LEVEL = 4;

export interface SerializedGeometry {
  /**
   * The geometry that was passed in, not a copy.
   */
  readonly origGeometry: QeltBufferGeometry;
  readonly jsonObject: GeometryRecord;
  /** The compressed stream, when it was asked for. */
  readonly bin: Blob | null;
}

/**
 * The record is the same with or without the binary, and its index of -1 points at no binary yet.
 * Without morph targets their four keys are absent rather than empty.
 */
export function serialize(geometry: QeltBufferGeometry, createBin = true): SerializedGeometry {
  const { morphTargets, morphWeights } = geometry;
  return {
    origGeometry: geometry,
    jsonObject: {
      version: currentBufferGeometryVersion,
      binNodeDependencyIdx: -1,
      ...(morphTargets.length > 0 && {
        morphTargetCount: morphTargets.length,
        morphTargetNames: morphTargets.map(({ name }) => name ?? ""),
        morphTargetHasNormals: morphTargets.map(({ normals }) => Boolean(normals?.length)),
        morphWeights: [...morphWeights],
      }),
    },
    bin: createBin ? new Blob([unifiedZipFileBuffers(writeStream(geometry), COMPRESSION_LEVEL)]) : null,
  };
}

function writeStream(geometry: QeltBufferGeometry) {
  const { uvs, uvIndices, triangulations, morphTargets } = geometry;
  const table = new WriteBuffer(currentBufferGeometryVersion);
  // Leaves out missing and empty arrays, and the slot itself if nothing remains. Several arrays
  // for one slot are stored one after the other.
  const addFilled = (slot: ArraySlot, ...arrays: (CornerArray | null | undefined)[]) => {
    const filled = arrays.filter((array): array is CornerArray => Boolean(array?.length));
    if (filled.length > 0) table.add(slot, ...filled);
  };

  // Added even when empty, unlike the optional arrays, so that an empty geometry still has an
  // entry for its vertices.
  table.add("vertices", geometry.vertices);
  addFilled("normals", geometry.normals);
  addFilled("uvs", uvs.get(TEXCOORD0));
  addFilled("vertexIndices", geometry.vertexIndices);
  addFilled("uvIndices", uvIndices.get(TEXCOORD0));
  if (triangulations?.length) {
    // Only logged; the polygons are written as they are. Streams from version 7 on are not
    // completed when read, so triangles missing from the polygons here would still be missing
    // after loading.
    if (geometry.getFullTriangulations().length !== triangulations.length) {
      console.error("serializing geometry without full triangulations");
    }
    // Polygons are stored as their sizes and one flat list: [[0, 1], [2]] becomes 2, 1 and 0, 1,
    // 2.
    const counts = new Uint32Array(triangulations.map(({ length }) => length));
    const triangles = new Uint32Array(counts.reduce((sum, count) => sum + count, 0));
    let next = 0;
    for (const polygon of triangulations) for (const triangle of polygon) triangles[next++] = triangle;
    table.add("triangleCounts", counts);
    table.add("triangulations", triangles);
  }
  addFilled("uvs2", uvs.get(TEXCOORD1));
  addFilled("uvIndices2", uvIndices.get(TEXCOORD1));
  if (geometry.hasJointData()) {
    addFilled("joints", geometry.joints);
    addFilled("weights", geometry.jointWeights);
  }
  // Positions go in for all targets, since reading finds target i at i times the vertex length.
  if (morphTargets.length > 0) table.add("morphPositions", ...morphTargets.map(({ positions }) => positions));
  // Normals are packed without gaps. `morphTargetHasNormals` in the record says whose they are, so
  // its test for a length must agree with the one in `addFilled`.
  addFilled("morphNormals", ...morphTargets.map(({ normals }) => normals));
  return table.getAll();
}

/** Fills a geometry from a record and stream of any version. A stream that can't be read leaves it as it was. */
export function deserialize(
  geometry: QeltBufferGeometry,
  jsonObject: GeometryRecord,
  bin: ArrayBuffer | ArrayBufferView<ArrayBuffer>,
  throwSentryError?: ThrowSentryError,
  streams = new GeometryStreams(bin.byteLength),
): void {
  if (bin.byteLength === 0) throw new SerializationError("Geometry buffer has zero length.");
  // A record without a version counts as 0, the oldest layout.
  const recordVersion = jsonObject.version ?? 0;
  const { version, arrays } = streams.read(jsonObject, bytesOf(bin));
  const { vertices = new Float32Array(), indices, normals, uvs } = arrays;

  // From version 2 on, an index buffer may still be in the file, but the mesh is no longer built
  // from it.
  if (indices && recordVersion < 2) {
    geometry.clear();
    // Drops one or two indices left over at the end: of 7, the first 6 are used.
    const wholeTriangles = indices.subarray(0, indices.length - (indices.length % 3));
    geometry.setFromIndexedBuffers(vertices, wholeTriangles, normals, new Map([[TEXCOORD0, uvs]]));
  } else {
    // Nine coordinates make a triangle. A remainder is cut off with the arrays below: 20 values
    // give 2 triangles and 18 values.
    const triangleCount = Math.floor(vertices.length / 9);
    // Must come before `clear`, because it throws on broken polygons and the geometry has to
    // survive that.
    const polygons = readPolygons(arrays, triangleCount);
    geometry.clear();
    assignCornerArrays(geometry, arrays, 3 * triangleCount);
    geometry.triangulations = polygons;
    // Older streams list only some of the polygons. With four triangles and [[0, 1]] stored, this
    // gives [[0, 1], [2], [3]]. It works on the geometry, so the vertices and the stored polygons
    // have to be assigned first.
    if (version < 7) geometry.triangulations = geometry.getFullTriangulations(false);
    assignMorphTargets(geometry, arrays, jsonObject);
    // Goes by the record's version, not the stream's, and needs the completed polygons from above.
    // The stored UV indices are replaced altogether.
    if (
      recordVersion < 3 &&
      geometry.hasNgons() &&
      geometry.hasUVs(TEXCOORD0) &&
      geometry.hasVertexIndices()
    ) {
      geometry.uvIndices.set(TEXCOORD0, geometry.getIndicesFromNgons());
    }
  }

  const issues: string[] = [];
  geometry.checkValues("Load", issues, new Set());
  if (issues.length > 0) {
    throwSentryError?.(ErrorReportType.MESSAGE, `Geometry has corrupted ${issues.join("&")} (Load)`, {});
  }
  validateAndFixGeometry(geometry);
  geometry.markTransformed();
}

/** Triangles that the mesh doesn't have are left out, and it gets no more polygons than it has triangles. */
function readPolygons(arrays: GeometryArrays, triangleCount: number): number[][] | null {
  // Returns null if the stream stores no polygons, but an empty list if it does and none is
  // usable.
  const { triangleCounts, triangulations = new Uint32Array() } = arrays;
  if (!triangleCounts) return null;
  const polygons: number[][] = [];
  for (let i = 0, next = 0; i < triangleCounts.length && polygons.length < triangleCount; i++) {
    const count = triangleCounts[i];
    if (count === 0) continue;
    // The count comes from the file and can be as high as 4294967295, so it is compared with what
    // is there before an array of that size is made.
    if (next + count > triangulations.length) {
      throw new SerializationError("Geometry stream has polygons that run past its end.");
    }
    const polygon = new Array<number>(count);
    let length = 0;
    // `next` also moves past the triangles left out, so the following polygon starts at the right
    // place. With 2 triangles, counts of 3 and 1 over 0, 99, 1, 98 give [[0, 1]].
    for (const end = next + count; next < end; next++) {
      if (triangulations[next] < triangleCount) polygon[length++] = triangulations[next];
    }
    if (length < count) polygon.length = length;
    if (length > 0) polygons.push(polygon);
  }
  return polygons;
}

/** An array that lacks values for some corners is dropped: everything downstream relies on equal lengths. */
function assignCornerArrays(geometry: QeltBufferGeometry, arrays: GeometryArrays, cornerCount: number): void {
  // `width` is the number of values per corner. For 6 corners and a width of 3, an array of 12 is
  // dropped, one of 18 is used as it is, and one of 20 is copied up to 18.
  const forCorners = <A extends CornerArray>(array: A | undefined, width: number): A | null => {
    const length = cornerCount * width;
    if (!array || array.length < length) return null;
    return array.length === length ? array : (array.slice(0, length) as A);
  };
  geometry.vertices = forCorners(arrays.vertices, 3) ?? new Float32Array();
  geometry.normals = forCorners(arrays.normals, 3);
  geometry.vertexIndices = forCorners(arrays.vertexIndices, 1);
  const uvSets = [
    [TEXCOORD0, forCorners(arrays.uvs, 2), forCorners(arrays.uvIndices, 1)],
    [TEXCOORD1, forCorners(arrays.uvs2, 2), forCorners(arrays.uvIndices2, 1)],
  ] as const;
  // A missing set gets no entry in the maps, rather than a null one.
  for (const [type, uvs, uvIndices] of uvSets) {
    if (uvs) geometry.uvs.set(type, uvs);
    if (uvIndices) geometry.uvIndices.set(type, uvIndices);
  }
  const [joints, weights] = [forCorners(arrays.joints, 4), forCorners(arrays.weights, 4)];
  // Joints mean nothing without weights, so both are taken or neither.
  if (joints && weights) {
    geometry.joints = joints;
    geometry.jointWeights = weights;
  }
}

/** Takes the targets that the stream holds in full, however many the record claims. */
function assignMorphTargets(
  geometry: QeltBufferGeometry,
  arrays: GeometryArrays,
  record: GeometryRecord,
): void {
  const { morphPositions, morphNormals } = arrays;
  const { length } = geometry.vertices;
  if (!morphPositions || length === 0) return;
  // For vertices of 18 values, 20 morph values hold one whole target, even if the record claims a
  // billion. That bounds the allocation below by the real data.
  const count = Math.min(
    record.morphTargetCount ?? 0,
    MAX_MORPH_TARGETS,
    Math.floor(morphPositions.length / length),
  );
  const getTarget = (all: Float32Array | undefined, i: number) =>
    all && (i + 1) * length <= all.length ? all.slice(i * length, (i + 1) * length) : undefined;

  // Counts the targets with normals, not all targets: flags of true, false, true take blocks 0 and
  // 1. If a block is cut short, its target goes without normals.
  let nextNormals = 0;
  geometry.morphTargets = Array.from({ length: count }, (_, i) => ({
    name: record.morphTargetNames?.[i] || undefined,
    positions: morphPositions.slice(i * length, (i + 1) * length),
    normals: record.morphTargetHasNormals?.[i] ? getTarget(morphNormals, nextNormals++) : undefined,
  }));
  geometry.morphWeights = record.morphWeights ? [...record.morphWeights] : geometry.morphTargets.map(() => 0);
}

/** Repairs what older versions wrote: triangles that use a UV vertex twice, and polygons without triangles. */
export function validateAndFixGeometry(geometry: QeltBufferGeometry): void {
  for (const [type, indices] of geometry.uvIndices) {
    if (!geometry.hasVertexIndices() || !hasRepeatedCorner(indices)) continue;
    // Replacing the value of an existing key while iterating a Map neither moves the entry nor
    // visits it again.
    geometry.uvIndices.set(type, geometry.getIndicesFromNgons());
  }
  if (geometry.triangulations?.some(({ length }) => length === 0)) {
    geometry.triangulations = geometry.triangulations.filter(({ length }) => length > 0);
  }
}

function hasRepeatedCorner(indices: Uint32Array): boolean {
  // Looks at whole triangles only; one or two indices left over at the end are ignored.
  for (let i = 0; i + 2 < indices.length; i += 3) {
    const a = indices[i];
    const b = indices[i + 1];
    const c = indices[i + 2];
    if (a === b || b === c || a === c) return true;
  }
  return false;
}
