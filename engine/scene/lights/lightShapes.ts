import { Matrix4 } from "../../core/math";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { FRAME_GEOMETRY } from "../outlines/outlineShapes";

// The flat shapes that lights shine from: around the origin, of size 1, and each as one polygon. All lights share them.

/** Faces +z. */
export const DISC = createDisc(64);

// These face -z, where aimed lights shine.
export const DISC_TO_TARGET = turnAround(DISC);
export const SQUARE_TO_TARGET = turnAround(FRAME_GEOMETRY);

function createDisc(segments: number): QeltBufferGeometry {
  const vertices = [0, 0, 0];
  const indices: number[] = [];
  for (let i = 0; i < segments; i++) {
    const angle = (2 * Math.PI * i) / segments;
    vertices.push(Math.cos(angle), Math.sin(angle), 0);
    indices.push(0, i + 1, ((i + 1) % segments) + 1);
  }
  const disc = new QeltBufferGeometry();
  disc.setFromIndexedBuffers(vertices, indices, null, new Map());
  disc.triangulations = [Array.from({ length: segments }, (_, triangle) => triangle)];
  disc.computeNormals();
  return disc;
}

function turnAround(shape: QeltBufferGeometry): QeltBufferGeometry {
  const turned = shape.clone();
  turned.applyMatrix(new Matrix4().makeRotationY(Math.PI));
  return turned;
}
