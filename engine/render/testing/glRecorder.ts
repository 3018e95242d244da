/** Calls that set state, with the number of leading arguments that say which piece of it. */
const SETTERS: Readonly<Record<string, number>> = {
  useProgram: 0,
  bindVertexArray: 0,
  bindBuffer: 1,
  bindRenderbuffer: 1,
  bindSampler: 1,
  activeTexture: 0,
  viewport: 0,
  scissor: 0,
  depthFunc: 0,
  depthMask: 0,
  colorMask: 0,
  cullFace: 0,
  frontFace: 0,
  polygonOffset: 0,
  blendFuncSeparate: 0,
  stencilFunc: 0,
  stencilOpSeparate: 1,
  clearColor: 0,
  pixelStorei: 1,
  vertexAttrib4f: 1,
};
const UPLOADS = /^(buffer(Sub)?Data|tex(Sub)?Image[23]D)$/;
const CREATE_OR_DELETE =
  /^(create|delete)(Buffer|Texture|Framebuffer|Renderbuffer|Sampler|VertexArray|Program|Shader|Query)$/;

/** Watches a context from now on: calls that change nothing, uploaded bytes and objects that haven't been deleted. */
export class GLRecorder {
  repeatedCalls: string[] = [];
  uploadedBytes = 0;
  drawCalls = 0;
  /** With their kinds. */
  readonly liveObjects = new Map<unknown, string>();
  private readonly state = new Map<unknown, unknown[]>();

  constructor(private readonly gl: WebGLRenderingContext) {
    for (const name in gl) {
      const original = Reflect.get(gl, name);
      if (typeof original !== "function") continue;
      Reflect.set(gl, name, (...args: unknown[]) => {
        const result = original.apply(gl, args);
        this.record(name, args, result);
        return result;
      });
    }
  }

  resetCounts(): void {
    this.repeatedCalls = [];
    this.uploadedBytes = this.drawCalls = 0;
  }

  private record(name: string, args: unknown[], result: unknown): void {
    const lifetime = CREATE_OR_DELETE.exec(name);
    if (lifetime?.[1] === "create") this.liveObjects.set(result, lifetime[2]);
    else if (lifetime) this.liveObjects.delete(args[0]);
    else if (UPLOADS.test(name))
      this.uploadedBytes += args.reduce((sum: number, arg) => sum + countBytes(arg), 0);
    else if (/^draw(Arrays|Elements)/.test(name)) this.drawCalls++;
    else if (this.repeats(name, args)) this.repeatedCalls.push(name);
  }

  private repeats(name: string, args: unknown[]): boolean {
    if (name in SETTERS) return this.store(`${name} ${args.slice(0, SETTERS[name])}`, args);
    if (name === "enable" || name === "disable") return this.store(`capability ${args[0]}`, [name]);
    if (name === "bindTexture") return this.store(`${this.state.get("activeTexture ")} ${args[0]}`, args);
    if (name === "bindFramebuffer") {
      const targets = args[0] === this.gl.FRAMEBUFFER ? [0x8ca8, 0x8ca9] : [args[0]];
      return targets.map((target) => this.store(`framebuffer ${target}`, [args[1]])).every(Boolean);
    }
    if (!/^uniform(\d|Matrix)/.test(name)) return false;
    return this.store(
      args[0],
      args.flatMap((arg) => (ArrayBuffer.isView(arg) ? [...(arg as Float32Array)] : [arg])),
    );
  }

  /** Returns whether the piece of state had these values already. */
  private store(key: unknown, values: unknown[]): boolean {
    const isSame = this.state.get(key)?.every((value, i) => value === values[i]) ?? false;
    this.state.set(key, values);
    return isSame;
  }
}

function countBytes(source: unknown): number {
  if (ArrayBuffer.isView(source)) return source.byteLength;
  return source instanceof HTMLCanvasElement ? 4 * source.width * source.height : 0;
}
