import { Vector3 } from "../core/math";
import { UV_TYPE } from "./geometry";
import { getFaceByVertices } from "./polygonMesh/elementLookup";
import { NO_PLACE } from "./polygonMesh/elementSet";
import type { Face } from "./polygonMesh/face";
import { StructuredGeometry } from "./polygonMesh/structuredGeometry";
import type { StructuredGeometryTemplate } from "./polygonMesh/structuredGeometryTemplate";
import { TextureGeometry } from "./polygonMesh/textureGeometry";
import { Vertex } from "./polygonMesh/vertex";
import { QeltBufferGeometry } from "./triangleArrays/bufferGeometry";
import { getCornerValues, getSimpleOutline } from "./triangleArrays/bufferPolygons";
import { createValidArrayOfIndices } from "./triangleArrays/cornerIndices";

/**
 * The polygon mesh of triangle arrays, with one face per polygon group and per triangle in no group. A group that is
 * no simple polygon gives a face per triangle. Tangents, joints and morph targets don't carry over. The arrays gain
 * vertex ids when they have none.
 */
export function bufferGeometryToStructured(bg: QeltBufferGeometry, id?: string | null): StructuredGeometry {
  bg.createVertexIndices();
  const sg = new StructuredGeometry(id, bg.getRevision());
  const polygons = new PolygonAdder(sg, bg);
  for (const triangles of bg.getFullTriangulations()) polygons.add(triangles);
  return sg;
}

/** The vertices at the corners of triangles: that of a corner is `vertices[places[corner]]`. */
interface CornerVertices {
  readonly places: Uint32Array;
  readonly vertices: readonly Vertex[];
}

interface UVSet extends CornerVertices {
  readonly type: UV_TYPE;
  readonly textureGeometry: TextureGeometry;
}

/** Adds the polygons of triangle arrays to an empty mesh as faces. */
class PolygonAdder {
  private readonly normals: Float32Array | null;
  private readonly corners: CornerVertices;
  private readonly uvSets: readonly UVSet[];
  /** For each vertex index, the last corner that the current polygon has there. */
  private readonly lastCorners: Uint32Array;

  constructor(
    private readonly sg: StructuredGeometry,
    { vertices, normals, vertexIndices, uvs, uvIndices }: QeltBufferGeometry,
  ) {
    this.normals = normals?.length ? normals : null;
    this.corners = addVertices(sg, vertexIndices ?? [], (corner) =>
      new Vertex().fromArray(vertices, 3 * corner),
    );
    this.uvSets = Array.from(uvs, ([type, values]) => addUVSet(sg, type, values, uvIndices.get(type)));
    this.lastCorners = new Uint32Array(this.corners.vertices.length);
  }

  add(triangles: readonly number[]): void {
    const { sg, corners, normals, lastCorners } = this;
    for (const triangle of triangles) {
      for (let corner = 3 * triangle; corner < 3 * triangle + 3; corner++) {
        lastCorners[corners.places[corner]] = corner;
      }
    }
    const outline = getSimpleOutline(getCornerValues(corners.places, triangles));
    if (!outline || this.uvSets.some((uvSet) => this.hasSeam(uvSet, triangles))) {
      for (const triangle of triangles) this.add([triangle]);
      return;
    }
    const face = sg.addFaceFromVertices(
      null,
      outline.map((place) => corners.vertices[place]),
      normals && outline.map((place) => new Vector3().fromArray(normals, 3 * lastCorners[place])),
    );
    if (face) for (const uvSet of this.uvSets) this.addUVFace(uvSet, face);
  }

  /** Whether the triangles of a polygon have different UVs at a vertex that they share. */
  private hasSeam({ places, vertices }: UVSet, triangles: readonly number[]): boolean {
    if (triangles.length === 1) return false;
    for (const triangle of triangles) {
      for (let corner = 3 * triangle; corner < 3 * triangle + 3; corner++) {
        const uv = vertices[places[corner]];
        const lastUV = vertices[places[this.lastCorners[this.corners.places[corner]]]];
        if (uv && lastUV && uv !== lastUV && !uv.isPositionEqual(lastUV)) return true;
      }
    }
    return false;
  }

  private addUVFace({ type, textureGeometry, places, vertices }: UVSet, face: Face): void {
    const loop = face.vertices.map(({ place }) => vertices[places[this.lastCorners[place]]]);
    if (!loop.every(Boolean)) return; // the set is empty or too short
    // Two polygons on the same UVs get a face each, so that both can be associated with theirs. A polygon of one
    // colour can have several corners at one UV vertex, which a face can't.
    const isFree = new Set(loop).size === loop.length && !getFaceByVertices(loop);
    const uvFace = textureGeometry.addFaceFromVertices(
      null,
      isFree ? loop : loop.map((uv) => uv.clone()),
      null,
      false,
    );
    this.sg.associateFaces(null, face, uvFace, type);
  }
}

/** Adds a vertex to an empty mesh for each distinct index, made from the first corner that has it. */
function addVertices(
  mesh: StructuredGeometryTemplate,
  cornerIndices: ArrayLike<number>,
  createVertex: (corner: number) => Vertex,
): CornerVertices {
  const places = createValidArrayOfIndices(cornerIndices);
  const vertices: Vertex[] = [];
  places.forEach((place, corner) => {
    if (place < vertices.length) return;
    const vertex = createVertex(corner);
    vertices.push(vertex);
    mesh.atomicAddVertex(vertex);
  });
  return { places, vertices };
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
  return { type, textureGeometry, ...corners };
}

/** The triangle arrays of a polygon mesh, with one polygon group per face. Edges without faces don't carry over. */
export function structuredGeometryToBuffer(sg: StructuredGeometry, id?: string | null): QeltBufferGeometry {
  const bg = new QeltBufferGeometry(id, sg.getRevision());
  let triangleCount = 0;
  for (const { vertices } of sg.facesSet) triangleCount += Math.max(vertices.length - 2, 0);
  const hasTangents = sg.hasUVs(UV_TYPE.TEXCOORD0);
  const valuesPerCorner = 7 + 3 * sg.textureGeometries.size + (hasTangents ? 4 : 0);
  const arrays = new CornerArrays(3 * triangleCount, valuesPerCorner);
  const uvSets = Array.from(sg.textureGeometries, ([type, uvMesh]) => {
    const uvs = arrays.addFloats(2);
    const uvIndices = arrays.addIndices();
    bg.uvs.set(type, uvs);
    bg.uvIndices.set(type, uvIndices);
    return { type, uvs, uvIndices, uvNumbers: new VertexNumbers(uvMesh) };
  });
  if (hasTangents) bg.tangents = arrays.addFloats(4);
  const vertices = arrays.addFloats(3);
  const normals = arrays.addFloats(3);
  const vertexIndices = arrays.addIndices();
  const triangulations: number[][] = [];
  Object.assign(bg, { vertices, normals, vertexIndices, triangulations });

  const vertexNumbers = new VertexNumbers(sg);
  const normal = new Vector3();
  let start = 0;
  for (const face of sg.facesSet) {
    const triangles = face.getTriangulatedIndices();
    triangulations.push(triangles.map((_, i) => start / 3 + i));
    let corner = start;
    for (const triangle of triangles) {
      for (const place of triangle) {
        const vertex = face.vertices[place];
        writeVector(vertices, 3 * corner, vertex);
        writeVector(normals, 3 * corner, face.getCornerNormal(place, normal));
        vertexIndices[corner++] = vertexNumbers.get(vertex);
      }
    }
    for (const { type, uvs, uvIndices, uvNumbers } of uvSets) {
      const loop = face.getAssociatedFace(type)?.vertices ?? face.getDefaultUvs().map((uv) => uv.clone());
      corner = start;
      for (const triangle of triangles) {
        for (const place of triangle) {
          uvs[2 * corner] = loop[place].x;
          uvs[2 * corner + 1] = loop[place].y;
          uvIndices[corner++] = uvNumbers.get(loop[place]);
        }
      }
    }
    start += 3 * triangles.length;
  }
  bg.computeTangents(false);
  return bg;
}

/**
 * Arrays with values for every corner, cut from one buffer. Large buffers make V8 start a garbage collection beside the
 * running code. More buffers make it finish the collection at once, which takes a second for a large polygon mesh.
 */
class CornerArrays {
  private readonly buffer: ArrayBuffer;
  private offset = 0;

  constructor(
    private readonly cornerCount: number,
    valuesPerCorner: number,
  ) {
    this.buffer = new ArrayBuffer(4 * cornerCount * valuesPerCorner);
  }

  addFloats(width: number): Float32Array<ArrayBuffer> {
    return new Float32Array(this.buffer, this.take(width), width * this.cornerCount);
  }

  addIndices(): Uint32Array<ArrayBuffer> {
    return new Uint32Array(this.buffer, this.take(1), this.cornerCount);
  }

  private take(width: number): number {
    const { offset } = this;
    this.offset += 4 * width * this.cornerCount;
    return offset;
  }
}

/** `toArray` sees every kind of array in the engine, which makes it slow in loops like these. */
function writeVector(floats: Float32Array, i: number, { x, y, z }: Vector3): void {
  floats[i] = x;
  floats[i + 1] = y;
  floats[i + 2] = z;
}

/** The numbers of a mesh's vertices in their order; vertices that it doesn't hold, such as default UVs, follow. */
class VertexNumbers {
  private readonly indices: Uint32Array;
  private readonly others = new Map<Vertex, number>();

  constructor(private readonly mesh: StructuredGeometryTemplate) {
    this.indices = mesh.verticesSet.getIndices();
  }

  get(vertex: Vertex): number {
    const { verticesSet } = this.mesh;
    const place = verticesSet.getPlace(vertex);
    if (place !== NO_PLACE) return this.indices[place];
    const number = this.others.get(vertex) ?? verticesSet.size + this.others.size;
    this.others.set(vertex, number);
    return number;
  }
}
