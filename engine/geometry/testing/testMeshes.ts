import { UV_TYPE } from "../geometry";
import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import type { StructuredGeometryTemplate } from "../polygonMesh/structuredGeometryTemplate";
import { Vertex } from "../polygonMesh/vertex";

export type Point = readonly [x: number, y: number, z?: number];

/** A polygon mesh for tests: points, and its faces as loops of point numbers. */
export function makeMesh(
  points: readonly Point[],
  loops: readonly (readonly number[])[],
): StructuredGeometry {
  const mesh = new StructuredGeometry();
  const vertices = points.map(([x, y, z]) => new Vertex(x, y, z));
  for (const vertex of vertices) mesh.addVertex(null, vertex);
  for (const loop of loops) {
    mesh.addFaceFromVertices(
      null,
      loop.map((i) => vertices[i]),
    );
  }
  return mesh;
}

/** Unit squares in the XY plane, facing +Z, row by row; those at the numbers in `holes` are left out. */
export function makeGrid(columns: number, rows: number, holes: readonly number[] = []): StructuredGeometry {
  const width = columns + 1;
  const points = Array.from(
    { length: width * (rows + 1) },
    (_, i) => [i % width, Math.floor(i / width)] as const,
  );
  const loops = Array.from({ length: columns * rows }, (_, cell) => {
    const corner = (cell % columns) + Math.floor(cell / columns) * width;
    return [corner, corner + 1, corner + 1 + width, corner + width];
  });
  return makeMesh(
    points,
    loops.filter((_, cell) => !holes.includes(cell)),
  );
}

/** The unit cube, its faces outward: bottom, top, front, back, left and right. */
export function makeCubeMesh(): StructuredGeometry {
  return makeMesh(
    Array.from({ length: 8 }, (_, i) => [i & 1, (i >> 1) & 1, i >> 2] as const),
    [
      [0, 2, 3, 1],
      [4, 5, 7, 6],
      [0, 1, 5, 4],
      [2, 6, 7, 3],
      [0, 4, 6, 2],
      [1, 3, 7, 5],
    ],
  );
}

const idsOf = (elements: readonly (Vertex | Edge | Face)[]) => elements.map(({ id }) => id).join(" ");

function describeElements(mesh: StructuredGeometryTemplate): string[] {
  return [
    ...Array.from(
      mesh.verticesSet,
      (vertex) => `${vertex} edges ${idsOf(vertex.edges)}, faces ${idsOf(vertex.faces)}`,
    ),
    ...Array.from(
      mesh.edgesSet,
      ({ id, start, end, faces }) => `Edge[${id}]: ${idsOf([start, end])}, faces ${idsOf(faces)}`,
    ),
    ...Array.from(mesh.facesSet, (face) => {
      const normals = face.normals.map((normal) => `(${normal.toArray()})`).join(" ");
      const associated = Object.values(UV_TYPE).map((type) => `${type} ${face.getAssociatedFace(type)?.id}`);
      return `Face[${face.id}]: ${idsOf(face.vertices)}, edges ${idsOf(face.edges)}, normals ${normals}, ${associated}`;
    }),
  ];
}

/** Describes a mesh and its UV meshes completely and in order: element ids, positions, links and normals. */
export function describeMesh(mesh: StructuredGeometry): string[] {
  const lines = describeElements(mesh);
  mesh.forEachTextureGeometry((textureGeometry, type) => {
    lines.push(`${type} ${textureGeometry.instanceId}`, ...describeElements(textureGeometry));
  });
  return lines;
}
