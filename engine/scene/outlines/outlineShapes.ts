import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";

// The shapes by which cameras and lights show. All of them share these, and never change them.

/** The square with sides of 1 around the origin, facing +z, and as one polygon. */
const SQUARE = {
  corners: [0.5, 0.5, 0, -0.5, 0.5, 0, -0.5, -0.5, 0, 0.5, -0.5, 0],
  triangles: [0, 1, 2, 0, 2, 3],
};

/** What a camera sees at its distance of focus, or the surface that a rectangle shines from. */
export const FRAME_GEOMETRY = createShape(SQUARE.corners, SQUARE.triangles);

/** What a camera sees on the way there: the square with a top at (0, 0, 1), which is the camera. */
export const PYRAMID_GEOMETRY = createShape(
  [...SQUARE.corners, 0, 0, 1],
  [...SQUARE.triangles, 2, 3, 4, 3, 0, 4, 0, 1, 4, 1, 2, 4],
);

/** A line from the origin to (0, 0, -1): a triangle without area. */
export const TARGET_LINE_GEOMETRY = new QeltBufferGeometry();
TARGET_LINE_GEOMETRY.vertices = new Float32Array([0, 0, -1, 0, 0, 0, 0, 0, 0]);

function createShape(vertices: number[], indices: number[]): QeltBufferGeometry {
  const geometry = new QeltBufferGeometry();
  geometry.setFromIndexedBuffers(vertices, indices, null, new Map());
  geometry.triangulations = [[0, 1]];
  geometry.computeNormals();
  return geometry;
}
