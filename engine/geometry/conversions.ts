import { Vector3 } from "../core/math";
import { QeltBufferGeometry } from "./bufferGeometry";
import { getCornerValues, getOutline } from "./bufferPolygons";
import { type DenseIndices, toDenseIndices } from "./cornerIndices";
import { getFaceByVertices } from "./elementLookup";
import type { Face } from "./face";
import type { UV_TYPE } from "./geometry";
import { StructuredGeometry } from "./structuredGeometry";
import type { StructuredGeometryTemplate } from "./structuredGeometryTemplate";
import { TextureGeometry } from "./textureGeometry";
import type { IndexTriple } from "./triangulation";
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

  const vertexLoops = faces.map((face) => face.vertices);
  const normalLoops = faces.map((face) => face.normals);
  bg.vertices = expandPoints(vertexLoops, triangulations, new Float32Array(9 * triangleCount), 3);
  bg.normals = expandPoints(normalLoops, triangulations, new Float32Array(9 * triangleCount), 3);
  bg.vertexIndices = expandPlaces(vertexLoops, triangulations, new Uint32Array(3 * triangleCount), sg);
  sg.forEachTextureGeometry((uvMesh, type) => {
    const uvLoops = faces.map(
      (face) => face.getAssociatedFace(type)?.vertices ?? face.getDefaultUvs().map((uv) => uv.clone()),
    );
    bg.uvs.set(type, expandPoints(uvLoops, triangulations, new Float32Array(6 * triangleCount), 2));
    bg.uvIndices.set(type, expandPlaces(uvLoops, triangulations, new Uint32Array(3 * triangleCount), uvMesh));
  });
  bg.computeTangents(false);
  return bg;
}

/** What polygons have at their corners, in loop order. */
type Loops<T> = readonly (readonly T[])[];
type Triangulations = Loops<IndexTriple>;

function forEachTriangleCorner<T>(
  loops: Loops<T>,
  triangulations: Triangulations,
  callback: (value: T, corner: number) => void,
): void {
  let corner = 0;
  loops.forEach((loop, i) => {
    for (const triangle of triangulations[i]) for (const place of triangle) callback(loop[place], corner++);
  });
}

/** Fills `values` with the coordinates at each triangle corner: all three, or u and v alone. */
function expandPoints(
  loops: Loops<Vector3>,
  triangulations: Triangulations,
  values: Float32Array,
  width: 2 | 3,
): Float32Array {
  forEachTriangleCorner(loops, triangulations, ({ x, y, z }, corner) => {
    values[width * corner] = x;
    values[width * corner + 1] = y;
    if (width === 3) values[width * corner + 2] = z;
  });
  return values;
}

/** Fills `ids` with the place in the mesh of the vertex at each triangle corner. */
function expandPlaces(
  loops: Loops<Vertex>,
  triangulations: Triangulations,
  ids: Uint32Array,
  mesh: StructuredGeometryTemplate,
): Uint32Array {
  const places = mesh.getVertexIndexMap();
  // Vertices that the mesh doesn't hold, such as default UVs, follow after it.
  for (const loop of loops)
    for (const vertex of loop) if (!places.has(vertex)) places.set(vertex, places.size);
  forEachTriangleCorner(loops, triangulations, (vertex, corner) => {
    ids[corner] = places.get(vertex) as number;
  });
  return ids;
}
