/*
 * Turns a mesh geometry object into triangle buffers, split by material. Polygon corners are the
 * common index: control points, normals, UVs and materials are all found through a corner's
 * number, while positions, skin weights and morph offsets are stored per control point. The
 * geometric matrix is baked into positions, normals and offsets first; then polygons are grouped
 * and each group is triangulated and gathered on its own. Results are cached, so the deformer maps
 * must hold their entries before a geometry is first parsed.
 */
import { ErrorImport } from "../../core/errors";
import { Matrix3, type Matrix4, Vector3 } from "../../core/math";
import { getOrAdd } from "../../core/values/getOrAdd";
import { UV_TYPE } from "../../geometry/geometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { gatherElements } from "../../geometry/triangleArrays/cornerArrays";
import { createValidArrayOfIndices } from "../../geometry/triangleArrays/cornerIndices";
import type { FailedTries } from "../../geometry/triangulation";
import { Allowance } from "../model/allowance";
import { findOpenSurfaces } from "../model/openSurfaces";
import { gatherFloats, gatherIndices, triangulatePolygons } from "../model/polygons";
import type { FbxCluster, FbxDeformers, FbxMorphChannel } from "./fbxDeformers";
import type { FbxObject } from "./fbxDocument";
import {
  type FbxLayer,
  type FbxPolygonCorners,
  parseMaterialIndices,
  parseNormals,
  parseUVs,
} from "./fbxLayers";
import { getGeometricMatrix } from "./fbxTransform";

/**
 * The n-th readable UV layer goes to the n-th entry, and the length of this list limits how many
 * layers are read.
 */
const UV_TYPES = [UV_TYPE.TEXCOORD0, UV_TYPE.TEXCOORD1];
const JOINTS_PER_POINT = 4;
/** Triangles times morph targets, of one file: a shape of a few bytes unfolds to the size of its whole mesh. */
const MAX_MORPHED_TRIANGLES = 50_000_000;

export interface FbxGeometry {
  /** One for each material index in use, in the order of first use. */
  readonly parts: readonly { readonly materialIndex: number; readonly geometry: QeltBufferGeometry }[];
  readonly openSurfaces: ReadonlySet<QeltBufferGeometry | null>;
  /**
   * The position of a cluster in this list is the joint number that the parts' vertices refer to,
   * so the order must be kept.
   */
  readonly skin: readonly FbxCluster[] | undefined;
  /** The names of the parts' morph targets. */
  readonly morphNames: readonly string[];
}

/** The data of a mesh as the file has it: per control point, or in layers. */
interface GeometryInfo extends FbxPolygonCorners {
  /**
   * One object for the whole parser, so what is counted in it spans all geometries instead of
   * starting anew for each.
   */
  readonly failedTries: FailedTries;
  readonly positions: ArrayLike<number>;
  readonly normals: FbxLayer | null;
  readonly uvs: readonly FbxLayer[];
  readonly influences: Influences | undefined;
  readonly morphs: readonly Morph[];
}

/** Four per control point. */
interface Influences {
  readonly joints: Uint16Array;
  readonly weights: Float32Array;
}

interface Morph extends FbxMorphChannel {
  /**
   * Three numbers per control point, zero for points that the shape doesn't list.
   */
  readonly offsets: Float32Array;
}

/** Turns mesh geometries into triangle arrays, in which each polygon stays one group. */
export class FbxGeometryParser {
  private readonly results = new Map<FbxObject, FbxGeometry>();
  private readonly failedTries = { corners: 0 };
  private readonly morphedTriangles = new Allowance(MAX_MORPHED_TRIANGLES);

  constructor(private readonly deformers: FbxDeformers) {}

  /** Models that share a geometry object get the same result. It must have a parent model. */
  parse(object: FbxObject): FbxGeometry {
    return getOrAdd(this.results, object, () => this.parseMeshGeometry(object));
  }

  private parseMeshGeometry(object: FbxObject): FbxGeometry {
    const { skeletons, morphTargets } = this.deformers;
    const deformers = object.getChildren("Deformer");
    // Where several deformers match, the last skin counts but the first blend shape.
    const skin = deformers.map((deformer) => skeletons.get(deformer)).findLast(Boolean);
    const channels = deformers.map((deformer) => morphTargets.get(deformer)).find(Boolean) ?? [];
    const matrix = getGeometricMatrix(object.getParents("Model")[0]);

    // A copy, because transform writes in place and the document's own array must stay as it was
    // read. An incomplete triple at the end doesn't count as a point.
    const positions = new Float64Array(object.getArray("Vertices") ?? []);
    const pointCount = Math.floor(positions.length / 3);
    const corners = readPolygons(object.getArray("PolygonVertexIndex") ?? [], pointCount);
    // Spent before readMorphs allocates anything. Offsets exist per point there and per triangle
    // corner later, so the larger count is charged: 10 channels on 30,000 corners and 8,000 points
    // cost 10 * 30,000 / 3 = 100,000.
    this.morphedTriangles.spend((channels.length * Math.max(corners.points.length, pointCount)) / 3);

    const normals = parseNormals(object, corners);
    // Normals need the normal matrix, as an uneven scale would otherwise tilt them off their
    // surfaces.
    const normalMatrix = new Matrix3().getNormalMatrix(matrix);
    const info: GeometryInfo = {
      ...corners,
      failedTries: this.failedTries,
      positions: transform(positions, (point) => point.applyMatrix4(matrix)),
      normals: normals && {
        ...normals,
        buffer: transform(new Float64Array(normals.buffer), (normal) => normal.applyMatrix3(normalMatrix)),
      },
      uvs: parseUVs(object, corners, UV_TYPES.length),
      influences: skin && readInfluences(skin, pointCount),
      morphs: readMorphs(channels, pointCount, matrix),
    };
    // Groups whose geometry turns out empty are dropped, so there can be fewer parts than
    // materials in use.
    const parts = groupByMaterial(corners, parseMaterialIndices(object, corners))
      .map(([materialIndex, polygons]) => ({ materialIndex, geometry: genGeometry(info, polygons) }))
      .filter(({ geometry }) => !geometry.isEmpty());
    const openSurfaces = findOpenSurfaces([parts.map(({ geometry }) => geometry)]);
    // Taken from the morphs and not from the channels, since readMorphs skips some and merges
    // those of one name.
    return { parts, openSurfaces, skin, morphNames: info.morphs.map(({ name }) => name) };
  }
}

/** The last corner of a polygon is stored as the complement of its point. Corners after the last such are ignored. */
function readPolygons(indices: ArrayLike<number>, pointCount: number): FbxPolygonCorners {
  const points = new Uint32Array(indices.length);
  // Has one entry more than there are polygons, so that polygon p spans starts[p] up to starts[p +
  // 1]. The indices 0, 1, 2, -4, 0, 1, -3 give the points 0, 1, 2, 3, 0, 1, 2 and the starts 0, 4,
  // 7.
  const starts = [0];
  for (let corner = 0; corner < indices.length; corner++) {
    const index = indices[corner];
    const point = index < 0 ? -index - 1 : index;
    // Written as a negation so that NaN is refused too.
    if (!(point < pointCount)) throw new ErrorImport("Vertex index out of range.");
    points[corner] = point;
    if (index < 0) starts.push(corner + 1);
  }
  return { points, starts };
}

function transform<Values extends Float32Array | Float64Array>(
  values: Values,
  apply: (vector: Vector3) => Vector3,
): Values {
  const vector = new Vector3();
  // One vector serves all triples, so the callback must not keep it. An incomplete triple at the
  // end stays untouched.
  for (let i = 0; i + 2 < values.length; i += 3) apply(vector.fromArray(values, i)).toArray(values, i);
  return values;
}

/** Of more than four weights the largest remain, in descending order and not normalised. */
function readInfluences(skin: readonly FbxCluster[], pointCount: number): Influences {
  // The fill is needed: a new array has only holes, for which the "in" test below is false, and
  // every weight would be skipped.
  const table = new Array<[joint: number, weight: number][] | undefined>(pointCount).fill(undefined);
  for (const [joint, { indices, weights }] of skin.entries()) {
    for (let k = 0; k < indices.length; k++) {
      const point = indices[k];
      // Drops indices that are negative, fractional or beyond the last point.
      if (!(point in table)) continue;
      table[point] ??= [];
      table[point].push([joint, weights[k] || 0]);
    }
  }
  const joints = new Uint16Array(JOINTS_PER_POINT * pointCount);
  const weights = new Float32Array(joints.length);
  let hasExcess = false;
  // Points that no cluster names keep zero joints and weights.
  for (const [point, entries = []] of table.entries()) {
    if (entries.length > JOINTS_PER_POINT) {
      hasExcess = true;
      // The sort is stable, so equal weights stay in cluster order, and setting the length cuts
      // the list in place. Points with four entries or fewer aren't sorted.
      entries.sort((a, b) => b[1] - a[1]).length = JOINTS_PER_POINT;
    }
    for (const [i, [joint, weight]] of entries.entries()) {
      joints[JOINTS_PER_POINT * point + i] = joint;
      weights[JOINTS_PER_POINT * point + i] = weight;
    }
  }
  if (hasExcess)
    console.warn(
      "FBXLoader Warning: Some vertices in the geometry have more than 4 skinning weights. Excess weights will be removed.",
    );
  return { joints, weights };
}

/** Of channels with one name the last counts. */
function readMorphs(channels: readonly FbxMorphChannel[], pointCount: number, matrix: Matrix4): Morph[] {
  // Offsets are differences between points, so the translation of the matrix must not be added to
  // them.
  const linear = new Matrix3().setFromMatrix4(matrix);
  const morphs = new Map<string, Morph>();
  for (const channel of channels) {
    const { shape } = channel;
    if (shape?.className !== "Geometry") continue;
    const moves = shape.getArray("Vertices") ?? [];
    const offsets = new Float32Array(3 * pointCount);
    // Indexes names the point that the k-th move belongs to. Typed arrays ignore writes outside
    // their range, so an index beyond the points has no effect.
    shape.getArray("Indexes")?.forEach((point, k) => {
      for (let i = 0; i < 3; i++) offsets[3 * point + i] = moves[3 * k + i];
    });
    const name = channel.name || shape.attrName;
    // Replacing an entry of a Map keeps its place, so a repeated name takes the later data at the
    // earlier position.
    morphs.set(name, {
      ...channel,
      name,
      offsets: transform(offsets, (offset) => offset.applyMatrix3(linear)),
    });
  }
  return [...morphs.values()];
}

/** A single group takes the model's first material, whatever its index. */
function groupByMaterial(
  { starts }: FbxPolygonCorners,
  layer: FbxLayer | null,
): [materialIndex: number, polygons: number[]][] {
  const groups = new Map<number, number[]>();
  for (let polygon = 0; polygon < starts.length - 1; polygon++) {
    // A polygon's material is read at its last corner: with the starts 0, 4, 7, polygon 0 looks at
    // corner 3. Without a layer or a value there, the index is 0.
    const index = layer?.buffer[layer.items[starts[polygon + 1] - 1]] ?? 0;
    const group = groups.get(index);
    if (group) group.push(polygon);
    else groups.set(index, [polygon]);
  }
  return [...groups].map(([index, polygons]) => [groups.size === 1 ? 0 : index, polygons]);
}

function genGeometry(info: GeometryInfo, polygons: readonly number[]): QeltBufferGeometry {
  const { normals, influences, morphs } = info;
  // These corners are numbers in the whole mesh, not in the group, so they can index the points
  // and every layer directly.
  const { corners, triangulations } = triangulatePolygons(info, polygons);
  const points = gatherIndices(info.points, corners);
  const geometry = new QeltBufferGeometry();
  geometry.triangulations = triangulations;
  geometry.vertices = gatherFloats(info.positions, points, 3);
  geometry.vertexIndices = createValidArrayOfIndices(points);
  // Two lookups: from the corner to its item, then from the item to its three numbers.
  if (normals) geometry.normals = gatherFloats(normals.buffer, gatherIndices(normals.items, corners), 3);
  else geometry.computeNormals();
  for (const [i, { buffer, items }] of info.uvs.entries()) {
    const uvIndices = gatherIndices(items, corners);
    // Corners that aren't mapped have the index -1, which mustn't cost the others their UVs.
    geometry.uvs.set(UV_TYPES[i], zeroNaN(gatherFloats(buffer, uvIndices, 2)));
    geometry.uvIndices.set(UV_TYPES[i], createValidArrayOfIndices(uvIndices));
  }
  if (influences) {
    // Joint numbers are gathered into a Uint16Array of their own, four for each triangle corner,
    // parallel to the weights.
    geometry.joints = gatherElements(
      influences.joints,
      points,
      JOINTS_PER_POINT,
      new Uint16Array(JOINTS_PER_POINT * points.length),
    );
    geometry.jointWeights = gatherFloats(influences.weights, points, JOINTS_PER_POINT);
  }
  geometry.morphTargets = morphs.map(({ name, offsets }) => ({
    name,
    positions: gatherFloats(offsets, points, 3),
  }));
  // In the same order as the morph targets, which are matched by position.
  geometry.morphWeights = morphs.map(({ initialWeight }) => initialWeight);
  return geometry;
}

function zeroNaN(values: Float32Array): Float32Array {
  for (let i = 0; i < values.length; i++) if (Number.isNaN(values[i])) values[i] = 0;
  return values;
}
