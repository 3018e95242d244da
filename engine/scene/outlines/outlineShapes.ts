import { createTetrahedron } from "../../geometry/builders/backdrop";
import { createPlane } from "../../geometry/builders/plane";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";

// The outline shapes of cameras and lights. They are shared and must not be modified.

/** A camera's frame at its focus distance, or the emitting surface of a rectangle light. */
export const FRAME_GEOMETRY = createPlane({ width: 1, depth: 1, createUVs: false });

/** A camera's frustum: a pyramid over that square with its apex, the camera, at (0, 0, 1). */
export const PYRAMID_GEOMETRY = createTetrahedron();

/** A line from the origin to (0, 0, -1): a triangle without area. */
export const TARGET_LINE_GEOMETRY = new QeltBufferGeometry();
TARGET_LINE_GEOMETRY.vertices = new Float32Array([0, 0, -1, 0, 0, 0, 0, 0, 0]);
