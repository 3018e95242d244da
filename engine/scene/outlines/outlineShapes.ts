import { createTetrahedron } from "../../geometry/builders/backdrop";
import { createPlane } from "../../geometry/builders/plane";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";

// The shapes by which cameras and lights show. All of them share these, and never change them.

/** What a camera sees at its distance of focus, or the surface that a rectangle shines from. */
export const FRAME_GEOMETRY = createPlane({ width: 1, depth: 1, createUVs: false });

/** What a camera sees on the way there: the square with a top at (0, 0, 1), which is the camera. */
export const PYRAMID_GEOMETRY = createTetrahedron();

/** A line from the origin to (0, 0, -1): a triangle without area. */
export const TARGET_LINE_GEOMETRY = new QeltBufferGeometry();
TARGET_LINE_GEOMETRY.vertices = new Float32Array([0, 0, -1, 0, 0, 0, 0, 0, 0]);
