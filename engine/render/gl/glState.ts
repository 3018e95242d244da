import {
  BLEND_FACTORS,
  type Blend,
  type Cull,
  DEPTH_FUNCTIONS,
  type DepthTest,
  type DrawState,
  type Stencil,
} from "./drawState";

export { BLEND, type Blend, type DepthTest, type DrawState, NO_TESTS } from "./drawState";

export interface PixelRect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** Where a float attribute lies in its buffer; stride and offset are in bytes. */
export interface VertexAttribPointer {
  readonly size: number;
  readonly stride: number;
  readonly offset: number;
}

/** The attribute locations that the renderer's programs use. WebGL 1 guarantees no more. */
export const ATTRIBUTE_COUNT = 8;

/** Stores four numbers and returns whether they differ from the stored ones. */
function update(values: Float64Array, at: number, x: number, y: number, z: number, w: number): boolean {
  if (values[at] === x && values[at + 1] === y && values[at + 2] === z && values[at + 3] === w) return false;
  values[at] = x;
  values[at + 1] = y;
  values[at + 2] = z;
  values[at + 3] = w;
  return true;
}

/** What the context is known to hold. `undefined` and NaN stand for unknown, and so differ from every request. */
class Known {
  depthTest = false;
  depthFunction: DepthTest = "less";
  depthWrite = true;
  blend = false;
  readonly blendFactors = new Float64Array(4).fill(Number.NaN);
  cull = false;
  cullFace: Cull = "back";
  clockwise = false;
  stencil = false;
  stencilMode: Stencil | undefined;
  polygonOffset = false;
  polygonOffsetAmount = 0;
  colorWrite: boolean | "alpha" = true;
  readonly viewport = new Float64Array(4).fill(Number.NaN);
  readonly clearColor = new Float64Array(4).fill(Number.NaN);
  program: WebGLProgram | null | undefined;
  drawFramebuffer: WebGLFramebuffer | null = null;
  readFramebuffer: WebGLFramebuffer | null = null;
  vertexArray: WebGLVertexArrayObject | null = null;
  arrayBuffer: WebGLBuffer | null = null;
  activeUnit = 0;
  flipY = false;
  /** By texture target, then by unit. */
  readonly textures = new Map<number, (WebGLTexture | null)[]>();
  readonly samplers: (WebGLSampler | null)[] = [];
  // WebGL 1 has no vertex arrays to hold these.
  readonly attributeEnabled: boolean[] = [];
  readonly attributeBuffers: WebGLBuffer[] = [];
  readonly attributePointers: VertexAttribPointer[] = [];
}

/**
 * The one place where the state of a context changes. It drops every call that would repeat the current state, so a
 * pass states all that it needs before it draws and restores nothing afterwards.
 */
export class GLState {
  private known = new Known();

  constructor(
    private readonly gl: WebGLRenderingContext,
    private readonly gl2: WebGL2RenderingContext | null,
    private readonly unitCount: number,
  ) {
    this.reset();
  }

  /** Brings the context to its defaults, whatever other code has done to it. */
  reset(): void {
    const { gl, gl2 } = this;
    this.known = new Known();
    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
    gl2?.bindVertexArray(null);
    gl.bindBuffer(gl.ARRAY_BUFFER, null);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, null);
    for (const name of [
      "DEPTH_TEST",
      "BLEND",
      "DITHER",
      "CULL_FACE",
      "SCISSOR_TEST",
      "STENCIL_TEST",
    ] as const) {
      gl.disable(gl[name]);
    }
    gl.disable(gl.POLYGON_OFFSET_FILL);
    gl.colorMask(true, true, true, true);
    gl.depthMask(true);
    gl.depthFunc(gl.LESS);
    gl.stencilMask(0xff);
    gl.clearDepth(1);
    gl.clearStencil(0);
    gl.blendEquation(gl.FUNC_ADD);
    gl.cullFace(gl.BACK);
    gl.frontFace(gl.CCW);
    gl.activeTexture(gl.TEXTURE0);
    gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false);
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, 4);
    this.setAttributeEnabled(0, true);
    for (let unit = 0; unit < this.unitCount; unit++) this.bindSampler(unit, null);
  }

  // Fixed-function state

  /** Leaves colour writes alone: they belong to the caller of the pass. */
  apply(state: DrawState): void {
    const { depthTest = null, depthWrite = true, blend = null, cull = null, stencil = null } = state;
    this.setDepthTest(depthTest);
    this.setDepthWrite(depthWrite);
    this.setBlend(blend);
    this.setCull(cull);
    this.setWinding(1);
    this.setStencil(stencil);
    this.setPolygonOffset(state.polygonOffset ?? 0);
  }

  private setPolygonOffset(amount: number): void {
    const { gl, known } = this;
    if (known.polygonOffset !== (amount !== 0))
      known.polygonOffset = this.toggle(gl.POLYGON_OFFSET_FILL, amount !== 0);
    if (amount === 0 || amount === known.polygonOffsetAmount) return;
    known.polygonOffsetAmount = amount;
    gl.polygonOffset(amount, amount);
  }

  setDepthTest(test: DepthTest | null): void {
    const { gl, known } = this;
    if (known.depthTest !== (test !== null)) known.depthTest = this.toggle(gl.DEPTH_TEST, test !== null);
    if (test === null || test === known.depthFunction) return;
    known.depthFunction = test;
    gl.depthFunc(DEPTH_FUNCTIONS[test]);
  }

  setDepthWrite(write: boolean): void {
    if (write === this.known.depthWrite) return;
    this.known.depthWrite = write;
    this.gl.depthMask(write);
  }

  setBlend(blend: Blend | null): void {
    const { gl, known } = this;
    if (known.blend !== (blend !== null)) known.blend = this.toggle(gl.BLEND, blend !== null);
    if (blend === null) return;
    const srcRGB = BLEND_FACTORS[blend[0]];
    const dstRGB = BLEND_FACTORS[blend[1]];
    const srcAlpha = BLEND_FACTORS[blend[2]];
    const dstAlpha = BLEND_FACTORS[blend[3]];
    if (update(known.blendFactors, 0, srcRGB, dstRGB, srcAlpha, dstAlpha)) {
      gl.blendFuncSeparate(srcRGB, dstRGB, srcAlpha, dstAlpha);
    }
  }

  setCull(cull: Cull | null): void {
    const { gl, known } = this;
    if (known.cull !== (cull !== null)) known.cull = this.toggle(gl.CULL_FACE, cull !== null);
    if (cull === null || cull === known.cullFace) return;
    known.cullFace = cull;
    gl.cullFace(cull === "back" ? gl.BACK : gl.FRONT);
  }

  /** A matrix with a negative determinant mirrors, which makes front faces run clockwise. */
  setWinding(determinant: number): void {
    const clockwise = determinant < 0;
    if (clockwise === this.known.clockwise) return;
    this.known.clockwise = clockwise;
    this.gl.frontFace(clockwise ? this.gl.CW : this.gl.CCW);
  }

  setStencil(mode: Stencil | null): void {
    const { gl, known } = this;
    if (known.stencil !== (mode !== null)) known.stencil = this.toggle(gl.STENCIL_TEST, mode !== null);
    if (mode === null || mode === known.stencilMode) return;
    known.stencilMode = mode;
    const counts = mode === "count";
    const front = counts ? gl.DECR_WRAP : gl.KEEP;
    const back = counts ? gl.INCR_WRAP : gl.KEEP;
    const marks = mode === "mark";
    // A marked 1 has the highest bit too, which no sum of faces comes to.
    gl.stencilFunc(counts ? gl.ALWAYS : gl.EQUAL, marks || mode === "marked" ? 0x81 : 1, marks ? 0x7f : 0xff);
    gl.stencilOpSeparate(gl.FRONT, front, front, marks ? gl.REPLACE : front);
    gl.stencilOpSeparate(gl.BACK, back, back, marks ? gl.REPLACE : back);
  }

  setColorWrite(write: boolean | "alpha"): void {
    if (write === this.known.colorWrite) return;
    this.known.colorWrite = write;
    const rgb = write === true;
    this.gl.colorMask(rgb, rgb, rgb, write !== false);
  }

  setViewport(x: number, y: number, width: number, height: number): void {
    if (update(this.known.viewport, 0, x, y, width, height)) this.gl.viewport(x, y, width, height);
  }

  private toggle(capability: number, enabled: boolean): boolean {
    if (enabled) this.gl.enable(capability);
    else this.gl.disable(capability);
    return enabled;
  }

  // Clearing the bound framebuffer

  clearColor(r: number, g: number, b: number, a: number): void {
    this.setClearColor(r, g, b, a);
    this.gl.clear(this.gl.COLOR_BUFFER_BIT);
  }

  /** To the far plane. */
  clearDepth(): void {
    this.setDepthWrite(true);
    this.gl.clear(this.gl.DEPTH_BUFFER_BIT);
  }

  clearColorAndDepth(r: number, g: number, b: number, a: number): void {
    this.setClearColor(r, g, b, a);
    this.setDepthWrite(true);
    this.gl.clear(this.gl.COLOR_BUFFER_BIT | this.gl.DEPTH_BUFFER_BIT);
  }

  clearStencil(): void {
    this.gl.clear(this.gl.STENCIL_BUFFER_BIT);
  }

  private setClearColor(r: number, g: number, b: number, a: number): void {
    if (update(this.known.clearColor, 0, r, g, b, a)) this.gl.clearColor(r, g, b, a);
  }

  // Programs and framebuffers

  useProgram(program: WebGLProgram | null): void {
    if (program === this.known.program) return;
    this.known.program = program;
    this.gl.useProgram(program);
  }

  /** The framebuffer that is drawn into; null for the canvas. */
  get framebuffer(): WebGLFramebuffer | null {
    return this.known.drawFramebuffer;
  }

  bindFramebuffer(framebuffer: WebGLFramebuffer | null): void {
    const { known } = this;
    if (framebuffer === known.drawFramebuffer && framebuffer === known.readFramebuffer) return;
    known.drawFramebuffer = known.readFramebuffer = framebuffer;
    this.gl.bindFramebuffer(this.gl.FRAMEBUFFER, framebuffer);
  }

  /** WebGL 2: the two ends of a blit. */
  bindReadAndDrawFramebuffers(read: WebGLFramebuffer, draw: WebGLFramebuffer): void {
    const { known } = this;
    const gl = this.gl2!;
    if (read !== known.readFramebuffer) gl.bindFramebuffer(gl.READ_FRAMEBUFFER, read);
    if (draw !== known.drawFramebuffer) gl.bindFramebuffer(gl.DRAW_FRAMEBUFFER, draw);
    known.readFramebuffer = read;
    known.drawFramebuffer = draw;
  }

  /** A deleted framebuffer leaves the canvas bound in its place. */
  deleteFramebuffer(framebuffer: WebGLFramebuffer): void {
    const { known } = this;
    if (framebuffer === known.drawFramebuffer) known.drawFramebuffer = null;
    if (framebuffer === known.readFramebuffer) known.readFramebuffer = null;
    this.gl.deleteFramebuffer(framebuffer);
  }

  // Textures

  bindTexture(unit: number, target: number, texture: WebGLTexture | null): void {
    let bound = this.known.textures.get(target);
    if (bound === undefined) {
      bound = new Array(this.unitCount);
      this.known.textures.set(target, bound);
    }
    if (bound[unit] === texture) return;
    bound[unit] = texture;
    this.activateUnit(unit);
    this.gl.bindTexture(target, texture);
  }

  bindSampler(unit: number, sampler: WebGLSampler | null): void {
    if (this.known.samplers[unit] === sampler) return;
    this.known.samplers[unit] = sampler;
    this.gl2?.bindSampler(unit, sampler);
  }

  /** Binds a texture for uploads and parameters. Programs take units from 0 up, so the last one disturbs none. */
  editTexture(texture: WebGLTexture | null, target: number = this.gl.TEXTURE_2D): void {
    this.bindTexture(this.unitCount - 1, target, texture);
    this.activateUnit(this.unitCount - 1);
  }

  setUnpackFlipY(flip: boolean): void {
    if (flip === this.known.flipY) return;
    this.known.flipY = flip;
    this.gl.pixelStorei(this.gl.UNPACK_FLIP_Y_WEBGL, flip);
  }

  private activateUnit(unit: number): void {
    if (unit === this.known.activeUnit) return;
    this.known.activeUnit = unit;
    this.gl.activeTexture(this.gl.TEXTURE0 + unit);
  }

  // Vertex input

  bindVertexArray(vertexArray: WebGLVertexArrayObject | null): void {
    if (vertexArray === this.known.vertexArray) return;
    this.known.vertexArray = vertexArray;
    this.gl2?.bindVertexArray(vertexArray);
  }

  bindArrayBuffer(buffer: WebGLBuffer | null): void {
    if (buffer === this.known.arrayBuffer) return;
    this.known.arrayBuffer = buffer;
    this.gl.bindBuffer(this.gl.ARRAY_BUFFER, buffer);
  }

  /** Feeds a location from a buffer. On WebGL 2 this fills the bound vertex array, which has to be a new one. */
  setAttribute(slot: number, buffer: WebGLBuffer, pointer: VertexAttribPointer): void {
    const { gl, known } = this;
    if (this.gl2 !== null) {
      gl.enableVertexAttribArray(slot);
    } else {
      this.setAttributeEnabled(slot, true);
      if (known.attributeBuffers[slot] === buffer && known.attributePointers[slot] === pointer) return;
      known.attributeBuffers[slot] = buffer;
      known.attributePointers[slot] = pointer;
    }
    this.bindArrayBuffer(buffer);
    gl.vertexAttribPointer(slot, pointer.size, gl.FLOAT, false, pointer.stride, pointer.offset);
  }

  /** For WebGL 1; on WebGL 2 the vertex array decides. */
  setAttributeEnabled(slot: number, enabled: boolean): void {
    if (this.gl2 !== null || this.known.attributeEnabled[slot] === enabled) return;
    this.known.attributeEnabled[slot] = enabled;
    if (enabled) this.gl.enableVertexAttribArray(slot);
    else this.gl.disableVertexAttribArray(slot);
  }
}
