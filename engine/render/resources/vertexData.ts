/*
 * Lays out geometry as vertex buffers for triangles, lines and points. A builder first counts its
 * vertices, lets `VertexData` reserve the blocks, and then fills them by attribute location;
 * locations that were left out are skipped on writing, so most filling code needn't ask what is
 * present. Triangle arrays are copied in bulk, while polygon meshes are split into triangles
 * corner by corner. Faces and lines also carry a picking colour, counted through the faces first
 * and then the lines, so the order in which the geometry yields them decides the index.
 */
import { type Vector2Like, Vector3, type Vector3Like, Vector4 } from "../../core/math";
import { writeColorFromIndex } from "../../core/math/pickingColor";
import { type Geometry, UV_TYPE } from "../../geometry/geometry";
import type { Face } from "../../geometry/polygonMesh/face";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { getTangentAtTriangleVertex, type IndexTriple } from "../../geometry/triangulation";
import type { DrawnSplats } from "../../scene/renderTasks";
import type { Selection } from "../../scene/selection/selection";
import type { VertexAttribPointer } from "../gl/glState";

/** The attribute locations, the same in every program. */
export const TriangleSlot = {
  POSITION: 0,
  NORMAL: 1,
  TANGENT: 2,
  UV0: 3,
  UV1: 4,
  JOINT: 5,
  WEIGHT: 6,
  INDEX: 7,
};
/**
 * These numbers overlap those of `TriangleSlot`, so a buffer must be read with the set it was
 * built with.
 */
export const LineSlot = { POSITION: 0, COLOR: 1, DISTANCE: 2, INDEX: 3 };
const { POSITION, NORMAL, TANGENT, UV0, UV1, JOINT, WEIGHT, INDEX } = TriangleSlot;

/** Truncating the float in the shader then gives the index, whichever way it was rounded. */
const JOINT_BIAS = 0.1;
/** The line shader replaces this by the colour of the material. */
const DEFAULT_EDGE_COLOR = new Vector3(1, 0, 1);
/**
 * Marks the edges that `createLines` finds with one face or with more than two.
 */
const NON_MANIFOLD_EDGE_COLOR = new Vector3(1, 0, 0);

/** The floats of each attribute location in one vertex; 0 leaves the location out. */
type Block = readonly (readonly [slot: number, size: number])[];

/** The contents of a vertex buffer: blocks, one after the other, each of which interleaves some attributes. */
export class VertexData {
  readonly floats: Float32Array;
  /** By attribute location, with holes. */
  readonly pointers: (VertexAttribPointer | undefined)[] = [];

  constructor(
    readonly vertexCount: number,
    ...blocks: Block[]
  ) {
    // `start`, `stride` and `offset` are in bytes. For six vertices a block of positions has a
    // stride of 12 and ends at 72, so the next block begins at float 18.
    let start = 0;
    for (const block of blocks) {
      const stride = 4 * block.reduce((sum, [, size]) => sum + size, 0);
      let offset = start;
      for (const [slot, size] of block) {
        // A size of 0 sets no pointer and moves nothing, which is how an attribute is left out.
        if (size > 0) this.pointers[slot] = { size, stride, offset };
        offset += 4 * size;
      }
      start += stride * vertexCount;
    }
    this.floats = new Float32Array(start / 4);
  }

  /** Where an attribute of a vertex starts in `floats`. */
  at(slot: number, vertex: number): number {
    // The location must be present. With an offset of 72 and a stride of 36 bytes, vertex 2 starts
    // at float 18 + 9 * 2 = 36.
    const { offset, stride } = this.pointers[slot]!;
    return offset / 4 + (stride / 4) * vertex;
  }

  /** Does nothing for a location that was left out. */
  write(
    slot: number,
    vertex: number,
    value: Vector2Like & { readonly z?: number; readonly w?: number },
  ): void {
    const size = this.pointers[slot]?.size;
    if (size === undefined) return;
    const at = this.at(slot, vertex);
    this.floats[at] = value.x;
    this.floats[at + 1] = value.y;
    // A location of three or four floats needs a value that has `z`, or `z` and `w`; the type
    // leaves both optional.
    if (size > 2) this.floats[at + 2] = value.z!;
    if (size > 3) this.floats[at + 3] = value.w!;
  }

  /** Fills a location from a packed array. */
  copy(slot: number, source: ArrayLike<number> | null | undefined, bias = 0): void {
    const pointer = this.pointers[slot];
    if (pointer === undefined || !source) return;
    const { floats } = this;
    const { size } = pointer;
    const step = pointer.stride / 4;
    // The source must hold `size` values for each vertex. A shorter one would fill the rest with
    // NaN, and anything beyond is ignored.
    const end = size * this.vertexCount;
    for (let from = 0, to = pointer.offset / 4; from < end; from += size, to += step) {
      floats[to] = source[from] + bias;
      floats[to + 1] = source[from + 1] + bias;
      if (size > 2) floats[to + 2] = source[from + 2] + bias;
      if (size > 3) floats[to + 3] = source[from + 3] + bias;
    }
  }

  /** The picking colour of a face or an edge. */
  writeIndex(slot: number, vertex: number, index: number): void {
    // Fills three floats, so the location has to have that size.
    writeColorFromIndex(index, this.floats, this.at(slot, vertex));
  }
}

function toKnownForm(geometry: Geometry): QeltBufferGeometry | StructuredGeometry {
  if (geometry instanceof QeltBufferGeometry || geometry instanceof StructuredGeometry) return geometry;
  throw new Error("unknown geometry type");
}

// Triangles

interface TriangleFields {
  readonly normals: boolean;
  /** Where there are normals and UVs. */
  readonly tangents: boolean;
  readonly uv0: boolean;
  readonly uv1: boolean;
  /**
   * Reserves the joints and the weights together.
   */
  readonly joints: boolean;
}

/** Positions lie apart from the rest, which depth passes then needn't fetch. */
function allocateTriangles(
  count: number,
  { normals, tangents, uv0, uv1, joints }: TriangleFields,
): VertexData {
  // Tangents are dropped unless normals and the first UV set are there too. With those three and
  // nothing else, a vertex takes 3 + 4 + 2 = 9 floats.
  const interleaved: Block = [
    [NORMAL, normals ? 3 : 0],
    [TANGENT, tangents && normals && uv0 ? 4 : 0],
    [UV0, uv0 ? 2 : 0],
    [UV1, uv1 ? 2 : 0],
    [JOINT, joints ? 4 : 0],
    [WEIGHT, joints ? 4 : 0],
  ];
  // The indices must stay the last block, tightly packed: `writeTriangleIndices` runs from their
  // start to the end of the array.
  return new VertexData(count, [[POSITION, 3]], interleaved, [[INDEX, 3]]);
}

export function createTriangles(source: Geometry, tangents = true): VertexData {
  const geometry = toKnownForm(source);
  const data =
    geometry instanceof StructuredGeometry
      ? createFromStructured(geometry, tangents)
      : copyTriangles(geometry, tangents);
  // Shares the pointer, not a copy, so the second set costs no memory. It comes after the filling,
  // when nothing is written to UV1 any more and the first set can't be overwritten through it.
  data.pointers[UV1] ??= data.pointers[UV0];
  return data;
}

function copyTriangles(geometry: QeltBufferGeometry, tangents: boolean): VertexData {
  const count = geometry.getVerticesLength();
  const data = allocateTriangles(count, {
    normals: geometry.hasNormals(),
    tangents,
    uv0: geometry.hasUVs(UV_TYPE.TEXCOORD0),
    uv1: geometry.hasUVs(UV_TYPE.TEXCOORD1),
    joints: geometry.hasJointData(),
  });
  // Computes them on the geometry itself, and only if the buffer has a place for them. This has to
  // come before `geometry.tangents` is read below.
  if (data.pointers[TANGENT] && !geometry.hasTangents()) geometry.computeTangents(false);
  // Works as one bulk copy because the positions are the first block and have no gaps.
  data.floats.set(geometry.vertices);
  data.copy(NORMAL, geometry.normals);
  data.copy(TANGENT, geometry.tangents);
  data.copy(UV0, geometry.uvs.get(UV_TYPE.TEXCOORD0));
  data.copy(UV1, geometry.uvs.get(UV_TYPE.TEXCOORD1));
  data.copy(JOINT, geometry.joints, JOINT_BIAS);
  data.copy(WEIGHT, geometry.jointWeights);
  if (data.pointers[WEIGHT]) normalizeWeights(data);
  writeTriangleIndices(data);
  return data;
}

/** The three corners of a triangle have the same picking colour. */
function writeTriangleIndices(data: VertexData): void {
  const { floats } = data;
  // A triangle takes nine floats, three for each corner. For six vertices and a start at 72, the
  // steps are 72 and 81, and 90 ends the loop.
  for (let triangle = 0, at = data.at(INDEX, 0); at < floats.length; triangle++, at += 9) {
    writeColorFromIndex(triangle, floats, at);
    // Runs forwards on purpose: the first three steps copy corner 0 to corner 1, the next three
    // copy that on to corner 2.
    for (let i = at; i < at + 6; i++) floats[i + 3] = floats[i];
  }
}

/** A corner without any weight follows its first joint. */
function normalizeWeights(data: VertexData): void {
  const { floats } = data;
  // Weights of 2, 2, 0, 0 become 0.5, 0.5, 0, 0. A sum of 0 is handled apart, as dividing by it
  // would give NaN.
  for (let corner = 0; corner < data.vertexCount; corner++) {
    const at = data.at(WEIGHT, corner);
    const sum = floats[at] + floats[at + 1] + floats[at + 2] + floats[at + 3];
    if (sum === 0) floats[at] = 1;
    else for (let i = at; i < at + 4; i++) floats[i] /= sum;
  }
}

/**
 * A polygon of n corners splits into n - 2 triangles, so a quad reserves six vertices.
 */
function countCorners(faces: Iterable<Face>): number {
  let count = 0;
  for (const face of faces) count += 3 * (face.vertices.length - 2);
  return count;
}

/** Never more than `countCorners` has reserved; a fan where the polygon can't be triangulated. */
function getTriangles(face: Face): readonly IndexTriple[] {
  const length = face.vertices.length - 2;
  const triangles = face.getTriangulatedIndices();
  // For a quad the fan is [0, 1, 2] and [0, 2, 3].
  if (triangles.length === 0) return Array.from({ length }, (_, i) => [0, i + 1, i + 2]);
  // The cut keeps the writer within the buffer. If there are fewer triangles than reserved, the
  // vertices left over at the end stay zero and form triangles without area.
  return triangles.length > length ? triangles.slice(0, length) : triangles;
}

function createFromStructured(mesh: StructuredGeometry, tangents: boolean): VertexData {
  const hasUV0 = mesh.getTextureGeometry(UV_TYPE.TEXCOORD0) !== null;
  const hasUV1 = mesh.getTextureGeometry(UV_TYPE.TEXCOORD1) !== null;
  const fields = { normals: true, tangents, uv0: hasUV0, uv1: hasUV1, joints: false };
  const data = allocateTriangles(countCorners(mesh.facesSet), fields);
  // Either list is indexed by the same corner numbers as the face's vertices.
  const getUVs = (face: Face, type: UV_TYPE) =>
    face.getAssociatedFace(type)?.vertices ?? face.getDefaultUvs();
  const tangent = new Vector4();
  // Runs on across all faces, whereas `faceIndex` moves once per polygon, so all triangles of a
  // polygon are picked as one face.
  let vertex = 0;
  let faceIndex = 0;
  for (const face of mesh.facesSet) {
    const { vertices, normals } = face;
    const uv0 = hasUV0 ? getUVs(face, UV_TYPE.TEXCOORD0) : null;
    const uv1 = hasUV1 ? getUVs(face, UV_TYPE.TEXCOORD1) : null;
    for (const triangle of getTriangles(face)) {
      for (let i = 0; i < 3; i++, vertex++) {
        // Turns the triple so that corner i comes first and the winding stays: for i = 1 the order
        // is 1, 2, 0. The tangent is asked for at the first corner.
        const [a, b, c] = [triangle[i], triangle[(i + 1) % 3], triangle[(i + 2) % 3]];
        data.write(POSITION, vertex, vertices[a]);
        data.write(NORMAL, vertex, normals[a]);
        data.writeIndex(INDEX, vertex, faceIndex);
        if (uv1) data.write(UV1, vertex, uv1[a]);
        if (uv0) data.write(UV0, vertex, uv0[a]);
        // The tangent is derived from the UVs, so without them there is nothing to compute.
        if (!uv0 || !tangents) continue;
        getTangentAtTriangleVertex(
          vertices[a],
          vertices[b],
          vertices[c],
          normals[a],
          uv0[a],
          uv0[b],
          uv0[c],
          tangent,
        );
        data.write(TANGENT, vertex, tangent);
      }
    }
    faceIndex++;
  }
  return data;
}

// Lines. Their picking indices follow those of the faces.

/** With `distances`, the second vertex of each segment carries the segment's vector, which dashes are measured by. */
export function createLines(source: Geometry, distances: boolean, showTopology: boolean): VertexData {
  const geometry = toKnownForm(source);
  const isMesh = geometry instanceof StructuredGeometry;
  // Counts vertices, two per segment; the edge array already lists both ends of each.
  const count = isMesh ? 2 * geometry.edgesSet.size : geometry.getEdgeArray().length;
  const faceCount = isMesh ? geometry.facesSet.size : geometry.getFacesLength();
  const data = new VertexData(count, [
    [LineSlot.POSITION, 3],
    [LineSlot.COLOR, isMesh ? 3 : 0],
    [LineSlot.DISTANCE, distances ? 3 : 0],
    [LineSlot.INDEX, 3],
  ]);
  const vector = new Vector3();
  let vertex = 0;
  const addSegment = (start: Vector3, end: Vector3, color: Vector3) => {
    // `vertex` is even here, before the loop below advances it by two. With 2 faces, the segment
    // that starts at vertex 6 gets index 2 + 3 = 5.
    const index = faceCount + vertex / 2;
    // The start vertex keeps its zeros, so the value grows from nothing to the whole vector along
    // the segment. Without distances the write has no effect.
    data.write(LineSlot.DISTANCE, vertex + 1, vector.subVectors(end, start));
    for (const point of [start, end]) {
      data.write(LineSlot.POSITION, vertex, point);
      data.write(LineSlot.COLOR, vertex, color);
      data.writeIndex(LineSlot.INDEX, vertex++, index);
    }
  };

  if (isMesh) {
    for (const { start, end, faces } of geometry.edgesSet) {
      // One face means a border, more than two a branching. Edges with two faces or none keep the
      // default colour.
      const isMarked = showTopology && (faces.length === 1 || faces.length > 2);
      addSegment(start, end, isMarked ? NON_MANIFOLD_EDGE_COLOR : DEFAULT_EDGE_COLOR);
    }
  } else {
    // Reused for all segments, which is fine because `addSegment` copies the numbers out before it
    // returns.
    const [start, end] = [new Vector3(), new Vector3()];
    const corners = geometry.getEdgeArray();
    for (let i = 0; i < count; i += 2) {
      // The edge array holds vertex numbers, hence the factor 3 to reach their coordinates.
      start.fromArray(geometry.vertices, 3 * corners[i]);
      addSegment(start, end.fromArray(geometry.vertices, 3 * corners[i + 1]), DEFAULT_EDGE_COLOR);
    }
  }
  return data;
}

// Positions only

function packPositions(points: readonly Vector3Like[]): VertexData {
  // An empty list gives a buffer of zero vertices.
  const data = new VertexData(points.length, [[POSITION, 3]]);
  for (let i = 0; i < points.length; i++) data.write(POSITION, i, points[i]);
  return data;
}

/**
 * A polygon mesh gives each of its vertices once. Triangle arrays are copied as they are, so a
 * point shared by several triangles appears once for each corner.
 */
export function createPoints(source: Geometry): VertexData {
  const geometry = toKnownForm(source);
  if (geometry instanceof StructuredGeometry) return packPositions([...geometry.verticesSet]);
  const data = new VertexData(geometry.getVerticesLength(), [[POSITION, 3]]);
  data.floats.set(geometry.vertices);
  return data;
}

/**
 * Splits the faces with the same `getTriangles` as the mesh itself, so both are divided along the
 * same diagonals.
 */
export function createFacesFromSelection(selection: Selection): VertexData {
  const getCorners = (face: Face) =>
    getTriangles(face).flatMap((corners) => corners.map((i) => face.vertices[i]));
  return packPositions([...selection.getFaces()].flatMap(getCorners));
}

export function createLinesFromSelection(selection: Selection): VertexData {
  return packPositions([...selection.getEdges()].flatMap(({ start, end }) => [start, end]));
}

/** The selected vertices and, where the selection belongs to a splat cloud, its selected points. */
export function createVerticesFromSelection(selection: Selection): VertexData {
  // The method is optional in the cast because other kinds of object may own a selection. No
  // owner, no method and no splat data all end in an empty list of splats.
  const owner = selection.object as { getSplatData?(): DrawnSplats | null } | null;
  const positions = owner?.getSplatData?.()?.positions;
  // Selected points are numbers into the packed positions: point 4 is read from floats 12 to 14.
  const splats = positions
    ? [...selection.getSplatPoints()].map((i) => new Vector3().fromArray(positions, 3 * i))
    : [];
  return packPositions([...selection.getVertices(), ...splats]);
}
