/*
 * Issues the draw call for a geometry buffer and uploads matrix products.
 */
import { Matrix4 } from "../../core/math";
import type { Uniform } from "../gl/uniform";
import type { WebGLContext } from "../gl/webglContext";
import type { GeometryBuffer } from "../resources/geometryBuffer";

export type Primitive = "TRIANGLES" | "LINES" | "POINTS";

/**
 * Scratch shared by all calls: each one overwrites the previous product, so no reference to it may
 * be kept.
 */
const product = new Matrix4();

/** Draws all vertices of a buffer with the current program. */
export function drawGeometry({ gl }: WebGLContext, buffer: GeometryBuffer, primitive: Primitive): void {
  buffer.bindGeometry();
  gl.drawArrays(gl[primitive], 0, buffer.getVertexCount());
}

export function setMatrixProduct(uniform: Uniform, left: Matrix4, right: Matrix4): void {
  uniform.setMatrix(product.multiplyMatrices(left, right));
}
