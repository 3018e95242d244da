import { Matrix4 } from "../../core/math";
import { createCircle } from "../../geometry/builders/plane";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { FRAME_GEOMETRY } from "../outlines/outlineShapes";

// The flat shapes that lights shine from: around the origin, of size 1, and each as one polygon. All lights share them.

/** Faces +z. */
export const DISC = createCircle({ radius: 1, radiusSegments: 64, createUVs: false, singlePolygon: true });

// These face -z, where aimed lights shine.
export const DISC_TO_TARGET = turnAround(DISC);
export const SQUARE_TO_TARGET = turnAround(FRAME_GEOMETRY);

function turnAround(shape: QeltBufferGeometry): QeltBufferGeometry {
  const turned = shape.clone();
  turned.applyMatrix(new Matrix4().makeRotationY(Math.PI));
  return turned;
}
