import type { UV_TYPE } from "../geometry";
import { Face } from "../polygonMesh/face";
import { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import { TextureGeometry } from "../polygonMesh/textureGeometry";
import { Vertex } from "../polygonMesh/vertex";
import type { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import { createValidArrayOfIndices } from "../triangleArrays/cornerIndices";

/** A polygon mesh to pack instead of the geometry, so that a failure leaves the geometry unchanged. */
export function toPackableMesh(
  geometry: StructuredGeometry | QeltBufferGeometry,
  uvType: UV_TYPE,
): StructuredGeometry {
  return geometry instanceof StructuredGeometry ? geometry.clone() : createTriangleMesh(geometry, uvType);
}

/**
 * Has a face for every triangle, each with vertices of its own. The geometry's polygons wouldn't do: the corners of
 * their holes would be lost, and those that lie back to back would become one.
 */
function createTriangleMesh(geometry: QeltBufferGeometry, uvType: UV_TYPE): StructuredGeometry {
  const mesh = new StructuredGeometry();
  const uvMesh = new TextureGeometry();
  mesh.atomicAddTextureGeometry(uvType, uvMesh);
  const { vertices } = geometry;
  const uvs = geometry.uvs.get(uvType) ?? [];
  const uvVertices: Vertex[] = [];
  const uvIndices = getUVIndices(geometry, uvType);
  uvIndices.forEach((index, corner) => {
    if (index < uvVertices.length) return;
    const uvVertex = new Vertex(uvs[2 * corner], uvs[2 * corner + 1]);
    uvVertices.push(uvVertex);
    uvMesh.atomicAddVertex(uvVertex);
  });
  for (let corner = 0; corner < uvIndices.length; corner += 3) {
    const corners = [corner, corner + 1, corner + 2];
    const face = new Face(corners.map((i) => new Vertex().fromArray(vertices, 3 * i)));
    const uvCorners = corners.map((i) => uvVertices[uvIndices[i]]);
    mesh.atomicAddFace(face);
    mesh.associateFaces(null, face, uvMesh.addFaceFromVertices(null, uvCorners, null, false), uvType);
  }
  return mesh;
}

/** The number of the UV vertex at each corner, in order of appearance. */
function getUVIndices({ uvIndices }: QeltBufferGeometry, uvType: UV_TYPE): Uint32Array {
  return createValidArrayOfIndices(uvIndices.get(uvType) ?? []);
}

/** Gives a geometry the UVs of its packed mesh, and changes nothing else in it but what follows from them. */
export function takePackedUVs(
  geometry: StructuredGeometry | QeltBufferGeometry,
  mesh: StructuredGeometry,
  uvType: UV_TYPE,
): void {
  const packed = [...mesh.getTextureGeometry(uvType)!.verticesSet]; // in the order of the geometry's own
  if (geometry instanceof StructuredGeometry) {
    const uvMesh = geometry.getTextureGeometry(uvType)!;
    uvMesh.setPositionVertices([...uvMesh.verticesSet], packed);
  } else {
    const uvs = geometry.uvs.get(uvType)!;
    getUVIndices(geometry, uvType).forEach((index, corner) => {
      uvs[2 * corner] = packed[index].x;
      uvs[2 * corner + 1] = packed[index].y;
    });
    geometry.computeTangents(false);
  }
  geometry.markTransformed();
}
