import { ATTRIBUTE_COUNT, type VertexAttribPointer } from "../gl/glState";
import type { WebGLContext } from "../gl/webglContext";
import { TriangleSlot, type VertexData } from "./vertexData";

const UV1_POINTER: VertexAttribPointer = { size: 2, stride: 8, offset: 0 };

/** The GPU copy of triangles, lines or points. */
export class GeometryBuffer {
  /** The render calls since it was last bound. */
  unusedCounter = 0;
  /** Of the source; -1 before the first upload. */
  revision = -1;
  vertexAttribPointers: VertexData["pointers"] = [];
  private vertexCount = 0;
  private buffer: WebGLBuffer | null = null;
  /** Null on WebGL 1. */
  private vao: WebGLVertexArrayObject | null = null;
  private readonly uv1vaos = new Map<GeometryUV1Buffer, WebGLVertexArrayObject | null>();

  constructor(private readonly webGL: WebGLContext) {}

  /** Replaces the contents. Items that hold this buffer draw the new ones. */
  upload(data: VertexData, revision: number): void {
    const { gl, state } = this.webGL;
    this.dispose();
    this.revision = revision;
    this.vertexAttribPointers = data.pointers;
    this.vertexCount = data.vertexCount;
    this.buffer = gl.createBuffer();
    state.bindArrayBuffer(this.buffer);
    gl.bufferData(gl.ARRAY_BUFFER, data.floats, gl.STATIC_DRAW);
    this.vao = this.createVAO(null);
  }

  getVertexCount(): number {
    return this.vertexCount;
  }

  /** A UV1 buffer takes the place of the geometry's own second UV set, if it has as many vertices. */
  bindGeometry(uv1: GeometryUV1Buffer | null = null): void {
    this.unusedCounter = 0;
    if (uv1 !== null) {
      uv1.unusedCounter = 0;
      if (uv1.vertexCount !== this.vertexCount) uv1 = null;
    }
    if (this.vao === null) this.setAttribPointers(uv1);
    else this.webGL.state.bindVertexArray(uv1 === null ? this.vao : this.getCombinedVAO(uv1));
  }

  removeUV1Buffer(uv1: GeometryUV1Buffer): void {
    this.webGL.gl2?.deleteVertexArray(this.uv1vaos.get(uv1) ?? null);
    this.uv1vaos.delete(uv1);
    uv1.geometries.delete(this);
  }

  dispose(): void {
    for (const uv1 of this.uv1vaos.keys()) this.removeUV1Buffer(uv1);
    this.webGL.gl2?.deleteVertexArray(this.vao);
    this.webGL.gl.deleteBuffer(this.buffer);
    this.vao = this.buffer = null;
  }

  private getCombinedVAO(uv1: GeometryUV1Buffer): WebGLVertexArrayObject | null {
    let vao = this.uv1vaos.get(uv1);
    if (vao === undefined) {
      vao = this.createVAO(uv1);
      this.uv1vaos.set(uv1, vao);
      uv1.geometries.add(this);
    }
    return vao;
  }

  private createVAO(uv1: GeometryUV1Buffer | null): WebGLVertexArrayObject | null {
    const { gl2, state } = this.webGL;
    if (gl2 === null) return null;
    const vao = gl2.createVertexArray();
    state.bindVertexArray(vao);
    this.setAttribPointers(uv1);
    return vao;
  }

  private setAttribPointers(uv1: GeometryUV1Buffer | null): void {
    const { state } = this.webGL;
    for (let slot = 0; slot < ATTRIBUTE_COUNT; slot++) {
      const pointer = this.vertexAttribPointers[slot];
      if (uv1 !== null && slot === TriangleSlot.UV1) state.setAttribute(slot, uv1.buffer, UV1_POINTER);
      else if (pointer !== undefined) state.setAttribute(slot, this.buffer!, pointer);
      else state.setAttributeEnabled(slot, false);
    }
  }
}

/** Light-map UVs, which belong to one instance of a geometry and so lie apart from it. */
export class GeometryUV1Buffer {
  unusedCounter = 0;
  vertexCount = 0;
  revision = -1;
  readonly buffer: WebGLBuffer;
  /** Those that have a vertex array with this buffer. */
  readonly geometries = new Set<GeometryBuffer>();

  constructor(private readonly webGL: WebGLContext) {
    this.buffer = webGL.gl.createBuffer();
  }

  setUVs(uvs: ArrayLike<number>, revision: number): void {
    const { gl, state } = this.webGL;
    state.bindArrayBuffer(this.buffer);
    gl.bufferData(
      gl.ARRAY_BUFFER,
      uvs instanceof Float32Array ? uvs : Float32Array.from(uvs),
      gl.STATIC_DRAW,
    );
    this.vertexCount = uvs.length / 2;
    this.revision = revision;
  }

  dispose(): void {
    for (const geometry of this.geometries) geometry.removeUV1Buffer(this);
    this.webGL.gl.deleteBuffer(this.buffer);
  }
}
