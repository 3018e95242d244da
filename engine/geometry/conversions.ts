import { Vector3 } from "../core/math";
import { QeltBufferGeometry } from "./bufferGeometry";
import { getCornerValues, getOutline } from "./bufferPolygons";
import { gatherElements } from "./cornerArrays";
import { createValidArrayOfIndices, type DenseIndices, toDenseIndices } from "./cornerIndices";
import { getFaceByVertices } from "./elementLookup";
import type { Face } from "./face";
import type { UV_TYPE } from "./geometry";
import { StructuredGeometry } from "./structuredGeometry";
import type { StructuredGeometryTemplate } from "./structuredGeometryTemplate";
import { TextureGeometry } from "./textureGeometry";
import { Vertex } from "./vertex";

/**
 * The polygon mesh of triangle arrays, with one face per polygon group and per triangle in no group. Tangents, joints
 * and morph targets don't carry over. The arrays gain vertex ids when they have none.
 */
export function bufferGeometryToStructured(bg: QeltBufferGeometry, id?: string | null): StructuredGeometry {
  bg.createVertexIndices();
  const { vertices, normals, vertexIndices } = bg;
  const sg = new StructuredGeometry(id, bg.getRevision());
  const corners = addVertices(sg, vertexIndices ?? [], (corner) =>
    new Vertex().fromArray(vertices, 3 * corner),
  );
  const uvSets = Array.from(bg.uvs, ([type, uvs]) => addUVSet(sg, type, uvs, bg.uvIndices.get(type)));
  const lastCorner = new Uint32Array(corners.count);
  for (const triangles of bg.getFullTriangulations()) {
    for (const triangle of triangles) {
      for (let corner = 3 * triangle; corner < 3 * triangle + 3; corner++) {
        lastCorner[corners.indices[corner]] = corner;
      }
    }
    const outline = getOutline(getCornerValues(corners.indices, triangles));
    const face = sg.addFaceFromVertices(
      null,
      outline.map((vertex) => corners.vertices[vertex]),
      normals?.length
        ? outline.map((vertex) => new Vector3().fromArray(normals, 3 * lastCorner[vertex]))
        : null,
    );
    for (const uvSet of uvSets) sg.associateFaces(null, face, addUVFace(uvSet, triangles), uvSet.type);
  }
  return sg;
}

/** The vertices at the corners of triangles: that of a corner is `vertices[indices[corner]]`. */
interface CornerVertices extends DenseIndices {
  readonly vertices: readonly Vertex[];
}

/** Adds a vertex to the mesh for each distinct index, made from the first corner that has it. */
function addVertices(
  mesh: StructuredGeometryTemplate,
  cornerIndices: ArrayLike<number>,
  createVertex: (corner: number) => Vertex,
): CornerVertices {
  const { indices, count } = toDenseIndices(cornerIndices);
  const vertices = new Array<Vertex>(count);
  for (let corner = 0; corner < indices.length; corner++) {
    const index = indices[corner];
    if (vertices[index]) continue;
    vertices[index] = createVertex(corner);
    mesh.atomicAddVertex(vertices[index]);
  }
  return { indices, count, vertices };
}

interface UVSet {
  readonly type: UV_TYPE;
  readonly textureGeometry: TextureGeometry;
  readonly corners: CornerVertices;
}

function addUVSet(
  sg: StructuredGeometry,
  type: UV_TYPE,
  uvs: Float32Array,
  uvIndices: Uint32Array | undefined,
): UVSet {
  const textureGeometry = new TextureGeometry();
  sg.atomicAddTextureGeometry(type, textureGeometry);
  const corners = addVertices(
    textureGeometry,
    uvIndices?.length ? uvIndices : Uint32Array.from({ length: uvs.length / 2 }, (_, corner) => corner),
    (corner) => new Vertex(uvs[2 * corner], uvs[2 * corner + 1]),
  );
  return { type, textureGeometry, corners };
}

function addUVFace({ textureGeometry, corners }: UVSet, triangles: readonly number[]): Face | null {
  if (corners.count === 0) return null;
  const outline = getOutline(getCornerValues(corners.indices, triangles)).map((uv) => corners.vertices[uv]);
  // Two polygons on the same UVs get a face each, so that both can be associated with theirs.
  const isTaken = outline.length > 0 && getFaceByVertices(outline) !== null;
  return textureGeometry.addFaceFromVertices(
    null,
    isTaken ? outline.map((uv) => uv.clone()) : outline,
    null,
    false,
  );
}

/** The triangle arrays of a polygon mesh, with one polygon group per face. Edges without faces don't carry over. */
export function structuredGeometryToBuffer(sg: StructuredGeometry, id?: string | null): QeltBufferGeometry {
  const bg = new QeltBufferGeometry(id, sg.getRevision());
  const faces = [...sg.facesSet];
  const triangulations = faces.map((face) => face.getTriangulatedIndices());
  let triangleCount = 0;
  bg.triangulations = triangulations.map((triangles) => triangles.map(() => triangleCount++));

  // Where each triangle corner stands in the corner loops of all faces, put one after the other.
  const corners = new Uint32Array(3 * triangleCount);
  let corner = 0;
  let loopStart = 0;
  faces.forEach(({ vertices }, face) => {
    for (const triangle of triangulations[face]) for (const i of triangle) corners[corner++] = loopStart + i;
    loopStart += vertices.length;
  });
  const takeValues = (points: readonly Vector3[], width: 2 | 3) => {
    const values = new Float32Array(width * corners.length);
    for (let i = 0; i < corners.length; i++) {
      const { x, y, z } = points[corners[i]];
      values[width * i] = x;
      values[width * i + 1] = y;
      if (width === 3) values[width * i + 2] = z;
    }
    return values;
  };
  const takeNumbers = (vertices: readonly Vertex[], mesh: StructuredGeometryTemplate) =>
    gatherElements(numberVertices(vertices, mesh), corners, 1, new Uint32Array(corners.length));

  const vertices = faces.flatMap((face) => face.vertices);
  bg.vertices = takeValues(vertices, 3);
  bg.vertexIndices = takeNumbers(vertices, sg);
  bg.normals = takeValues(
    faces.flatMap((face) => face.normals),
    3,
  );
  sg.forEachTextureGeometry((textureGeometry, type) => {
    const uvs = faces.flatMap(
      (face) => face.getAssociatedFace(type)?.vertices ?? face.getDefaultUvs().map((uv) => uv.clone()),
    );
    bg.uvs.set(type, takeValues(uvs, 2));
    bg.uvIndices.set(type, takeNumbers(uvs, textureGeometry));
  });
  bg.computeTangents(false);
  return bg;
}

/** The place of each vertex in the mesh; those that it doesn't hold, such as default UVs, are numbered after it. */
function numberVertices(vertices: readonly Vertex[], mesh: StructuredGeometryTemplate): Uint32Array {
  const meshSize = mesh.verticesSet.size;
  let firstId = Infinity;
  for (const { id } of mesh.verticesSet) firstId = Math.min(firstId, id);
  for (const { id } of vertices) firstId = Math.min(firstId, id);
  const ids = new Uint32Array(meshSize + vertices.length);
  let i = 0;
  for (const { id } of mesh.verticesSet) ids[i++] = id - firstId;
  for (const { id } of vertices) ids[i++] = id - firstId;
  return createValidArrayOfIndices(ids).subarray(meshSize);
}
