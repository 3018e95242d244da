/*
 * Keeps a list of sprites in an interleaved vertex buffer and draws it as points. A copy of the
 * buffer's content on the CPU is compared with the new values on each draw, and an upload follows
 * only if one of them differs. The copy and the GL buffer must therefore change together.
 */
import type { SpritePoint } from "../../../scene/renderTasks";
import { ATTRIBUTE_COUNT, type VertexAttribPointer } from "../../gl/glState";
import type { WebGLContext } from "../../gl/webglContext";
import { DRAW_TARGETS, type DrawTarget } from "../drawTarget";

const FLOATS_PER_SPRITE = 7;
/**
 * In bytes: 7 floats of 4 bytes make 28.
 */
const stride = 4 * FLOATS_PER_SPRITE;
/** Position, colour and size, by attribute location. */
const POINTERS: readonly VertexAttribPointer[] = [
  { size: 3, stride, offset: 0 },
  { size: 3, stride, offset: 12 },
  { size: 1, stride, offset: 24 },
];

/** The vertex buffer of one list of sprites. It only grows, and uploads nothing while the sprites stay the same. */
export class SpriteStream {
  private readonly buffer: WebGLBuffer;
  /** Null on WebGL 1. */
  private readonly vao: WebGLVertexArrayObject | null;
  private vertices = new Float32Array(0);
  private isDirty = false;

  constructor(private readonly webGL: WebGLContext) {
    this.buffer = webGL.gl.createBuffer();
    this.vao = webGL.gl2?.createVertexArray() ?? null;
    // With a vertex array the attribute layout is recorded once here. Without one, draw has to set
    // it each time.
    if (this.vao === null) return;
    webGL.state.bindVertexArray(this.vao);
    this.setAttributes();
  }

  /** Draws with the current program. */
  draw(sprites: readonly SpritePoint[], target: DrawTarget): void {
    const { gl, state } = this.webGL;
    this.update(sprites, target);
    if (this.vao === null) this.setAttributes();
    else state.bindVertexArray(this.vao);
    gl.drawArrays(gl.POINTS, 0, sprites.length);
  }

  dispose(): void {
    this.webGL.gl2?.deleteVertexArray(this.vao);
    this.webGL.gl.deleteBuffer(this.buffer);
  }

  private update(sprites: readonly SpritePoint[], target: DrawTarget): void {
    const { gl, state } = this.webGL;
    const { encode } = DRAW_TARGETS[target];
    const length = FLOATS_PER_SPRITE * sprites.length;
    // Both sides start from zeros after growing, since WebGL clears a buffer that is allocated by
    // size. The comparison below thus stays valid for the new storage.
    if (length > this.vertices.length) {
      this.vertices = new Float32Array(length);
      state.bindArrayBuffer(this.buffer);
      gl.bufferData(gl.ARRAY_BUFFER, this.vertices.byteLength, gl.STREAM_DRAW);
    }
    let at = 0;
    for (const { position, color, size } of sprites) {
      this.store(at++, position.x);
      this.store(at++, position.y);
      this.store(at++, position.z);
      this.store(at++, encode(color.r));
      this.store(at++, encode(color.g));
      this.store(at++, encode(color.b));
      this.store(at++, size);
    }
    // The flag gathers the outcome of all store calls since the last upload.
    if (!this.isDirty) return;
    this.isDirty = false;
    state.bindArrayBuffer(this.buffer);
    // Uploads only the part in use, 21 floats for 3 sprites. After a list has shrunk, the rest
    // keeps its old values in both copies.
    gl.bufferSubData(gl.ARRAY_BUFFER, 0, this.vertices.subarray(0, length));
  }

  private store(index: number, value: number): void {
    // The array holds 32-bit floats, so the new value is rounded in the same way before the
    // comparison. Without it, 0.1 would differ from its own stored copy and cause an upload on
    // each draw.
    this.isDirty ||= this.vertices[index] !== Math.fround(value);
    this.vertices[index] = value;
  }

  private setAttributes(): void {
    const { state } = this.webGL;
    for (let slot = 0; slot < ATTRIBUTE_COUNT; slot++) {
      if (slot < POINTERS.length) state.setAttribute(slot, this.buffer, POINTERS[slot]);
      else state.setAttributeEnabled(slot, false);
    }
  }
}
