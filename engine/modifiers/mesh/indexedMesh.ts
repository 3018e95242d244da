import { Matrix3, type Matrix4, Vector3 } from "../../core/math";
import { UV_TYPE } from "../../geometry/geometry";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { toDenseIndices } from "../../geometry/triangleArrays/cornerIndices";

// The boolean and simplification libraries work on indexed meshes, the engine on values per corner.

/** A vertex is its position, its normal and its UV. */
export const VERTEX_SIZE = 8;

export interface IndexedMesh {
  readonly vertices: Float32Array;
  readonly indices: Uint32Array;
  /** A point of the mesh is several vertices along creases and seams. For each vertex, the first of its point. */
  readonly firstAtPoint: Uint32Array;
}

export interface CornerArrays {
  readonly positions: Float32Array;
  readonly normals: Float32Array;
  readonly uvs: Float32Array;
}

/** How many vertices of one point a corner is compared with. The tip of a cone has one for each of its triangles. */
const MAX_COMPARISONS = 16;

const vector = new Vector3();

/** Joins the corners that agree in point, normal and UV. The geometry gains vertex ids when it has none. */
export function indexMesh(geometry: QeltBufferGeometry, matrix?: Matrix4): IndexedMesh {
  geometry.createVertexIndices();
  const cornerCount = geometry.getVerticesLength();
  const points = toDenseIndices(geometry.vertexIndices ?? []);
  const positions = geometry.vertices;
  const normals = getNormals(geometry);
  const uvs = geometry.uvs.get(UV_TYPE.TEXCOORD0) ?? [];
  const vertices = new Float32Array(VERTEX_SIZE * cornerCount);
  const indices = new Uint32Array(cornerCount);
  const firstAtPoint = new Uint32Array(cornerCount);
  // The vertices of each point form a chain, newest first.
  const newest = new Int32Array(points.count).fill(-1);
  const older = new Int32Array(cornerCount);
  let count = 0;

  for (let corner = 0; corner < cornerCount; corner++) {
    const at = VERTEX_SIZE * count;
    for (let i = 0; i < 3; i++) {
      vertices[at + i] = positions[3 * corner + i];
      vertices[at + 3 + i] = normals[3 * corner + i];
    }
    vertices[at + 6] = uvs[2 * corner] || 0;
    vertices[at + 7] = uvs[2 * corner + 1] || 0;

    const point = points.indices[corner];
    let vertex = newest[point];
    for (let tries = 1; vertex >= 0 && !isSameShading(vertices, at, VERTEX_SIZE * vertex); tries++) {
      vertex = tries < MAX_COMPARISONS ? older[vertex] : -1;
    }
    if (vertex < 0) {
      vertex = count++;
      older[vertex] = newest[point];
      firstAtPoint[vertex] = newest[point] < 0 ? vertex : firstAtPoint[newest[point]];
      newest[point] = vertex;
    }
    indices[corner] = vertex;
  }

  const mesh = {
    vertices: vertices.slice(0, VERTEX_SIZE * count),
    indices,
    firstAtPoint: firstAtPoint.slice(0, count),
  };
  if (matrix) transform(mesh, matrix);
  return mesh;
}

function getNormals(geometry: QeltBufferGeometry): Float32Array {
  if (geometry.normals?.length) return geometry.normals;
  const copy = geometry.clone();
  copy.computeNormals();
  return copy.normals as Float32Array;
}

function isSameShading(vertices: Float32Array, a: number, b: number): boolean {
  for (let i = 3; i < VERTEX_SIZE; i++) if (vertices[a + i] !== vertices[b + i]) return false;
  return true;
}

function transform({ vertices, indices }: IndexedMesh, matrix: Matrix4): void {
  const normalMatrix = new Matrix3().getNormalMatrix(matrix);
  for (let at = 0; at < vertices.length; at += VERTEX_SIZE) {
    vector.fromArray(vertices, at).applyMatrix4(matrix).toArray(vertices, at);
    vector.fromArray(vertices, at + 3).applyNormalMatrix(normalMatrix);
    vector.toArray(vertices, at + 3);
  }
  if (matrix.determinant() >= 0) return;
  for (let i = 0; i < indices.length; i += 3) [indices[i], indices[i + 2]] = [indices[i + 2], indices[i]];
}

/** The inverse of `indexMesh`. Interpolated normals are normalised again. */
export function expandCorners(vertices: Float32Array, indices: Uint32Array): CornerArrays {
  const positions = new Float32Array(3 * indices.length);
  const normals = new Float32Array(3 * indices.length);
  const uvs = new Float32Array(2 * indices.length);
  for (let corner = 0; corner < indices.length; corner++) {
    const at = VERTEX_SIZE * indices[corner];
    for (let i = 0; i < 3; i++) positions[3 * corner + i] = vertices[at + i];
    vector.fromArray(vertices, at + 3).normalize();
    vector.toArray(normals, 3 * corner);
    uvs[2 * corner] = vertices[at + 6];
    uvs[2 * corner + 1] = vertices[at + 7];
  }
  return { positions, normals, uvs };
}
