/*
 * Draws one strip over the whole viewport from a static buffer of four corners, with vertex state
 * going through the shared `GLState`.
 */
import { ATTRIBUTE_COUNT, type GLState, type VertexAttribPointer } from "./glState";

const CORNERS = new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]);
/**
 * Two 4-byte floats per corner make the 8-byte stride.
 */
const POINTER: VertexAttribPointer = { size: 2, stride: 8, offset: 0 };

/** The full-screen strip of WebGL 1, whose shaders can't derive positions from the vertex index. */
export class QuadVertexBuffer {
  private readonly buffer: WebGLBuffer;

  constructor(
    private readonly gl: WebGLRenderingContext,
    private readonly state: GLState,
  ) {
    this.buffer = gl.createBuffer();
    state.bindArrayBuffer(this.buffer);
    gl.bufferData(gl.ARRAY_BUFFER, CORNERS, gl.STATIC_DRAW);
  }

  draw(): void {
    this.state.setAttribute(0, this.buffer, POINTER);
    // A slot left enabled by an earlier draw could point to an unsuitable buffer.
    for (let slot = 1; slot < ATTRIBUTE_COUNT; slot++) this.state.setAttributeEnabled(slot, false);
    this.gl.drawArrays(this.gl.TRIANGLE_STRIP, 0, 4);
  }

  dispose(): void {
    this.gl.deleteBuffer(this.buffer);
  }
}
