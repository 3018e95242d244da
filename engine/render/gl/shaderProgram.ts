/*
 * Turns a pair of shader sources into a linked program and a typed table of its uniforms. The
 * constructor issues all compile and link calls without asking for results. The first `use` reads
 * the link status, logs errors, frees the shaders and looks up the active uniforms; later calls
 * only make the program current and return the same table.
 */
import { FULLSCREEN_VERTEX_SHADER } from "../../shaders/fullscreen";
import { buildShaderSource, type Chunks, type Defines } from "../../shaders/shaderSource";
import { LogType, logRender } from "./renderLog";
import { type ActiveUniform, isSamplerType, Uniform } from "./uniform";
import type { WebGLContext } from "./webglContext";

export type Uniforms<Name extends string> = { readonly [Key in Name]: Uniform };

export interface ShaderSources<Name extends string> {
  /** The full-screen shader by default. */
  readonly vertex?: string;
  readonly fragment: string;
  /** Arrays go by their bare name. */
  readonly uniforms?: readonly Name[];
  /** What `#include` finds besides the files of `engine/shaders/`. */
  readonly chunks?: Chunks;
}

/**
 * `ATTRIBUTE(0) vec2 corner;` yields the location 0 and the name `corner`, the last word before
 * the semicolon.
 */
const ATTRIBUTE_DECLARATION = /^\s*ATTRIBUTE\((\d+)\)[^;]*?(\w+)\s*;/gm;
const ERROR_LINE = "ERROR: 0:";
const EXCERPT_RADIUS = 5;

/**
 * A linked program. Its status is first read when it is first used, so the driver can compile it in the background.
 * Failures go to the render log, and the program then draws nothing.
 */
export class ShaderProgram<Name extends string = never> {
  readonly program: WebGLProgram;
  /**
   * Kept until the first `use`, because a failure is explained from their logs and sources.
   */
  private shaders: WebGLShader[];
  private readonly uniformNames: readonly Name[];
  private uniforms: Uniforms<Name> | null = null;

  constructor(
    private readonly webGL: WebGLContext,
    options: ShaderSources<Name> & { readonly defines?: Defines | null },
  ) {
    const { gl } = webGL;
    const { vertex = FULLSCREEN_VERTEX_SHADER, fragment, defines, chunks } = options;
    const version = webGL.gl2 ? 2 : 1;
    // The two device values come after the spread, so they win over defines of the same name.
    const vertexDefines = {
      ...defines,
      MAX_VERTEX_UNIFORM_VECTORS: webGL.gl_maxVertexUniformVectors,
      VERTEX_FLOAT_TEXTURES: webGL.hasVertexFloatTextures,
    };
    const vertexSource = buildShaderSource(vertex, {
      stage: "vertex",
      version,
      defines: vertexDefines,
      chunks,
    });
    const fragmentSource = buildShaderSource(fragment, { stage: "fragment", version, defines, chunks });
    this.uniformNames = options.uniforms ?? [];
    this.program = gl.createProgram();
    this.shaders = [
      this.compileShader(vertexSource, gl.VERTEX_SHADER),
      this.compileShader(fragmentSource, gl.FRAGMENT_SHADER),
    ].filter((shader) => shader !== null);
    // Shaders of WebGL 1 can't state locations themselves. A binding takes effect only at the next
    // link, so it has to precede `linkProgram`.
    if (version === 1) {
      for (const [, location, name] of vertexSource.matchAll(ATTRIBUTE_DECLARATION)) {
        gl.bindAttribLocation(this.program, Number(location), name);
      }
    }
    gl.linkProgram(this.program);
  }

  /** Makes the program current. Its samplers have their own texture units: bind all of them after a switch. */
  use(): Uniforms<Name> {
    this.uniforms ??= this.finishCompilation();
    this.webGL.state.useProgram(this.program);
    return this.uniforms;
  }

  dispose(): void {
    // Needed for a program that is disposed before its first use; after that the list is empty.
    this.deleteShaders();
    this.webGL.gl.deleteProgram(this.program);
  }

  /** Null on a lost context. */
  private compileShader(source: string, stage: number): WebGLShader | null {
    const { gl } = this.webGL;
    const shader = gl.createShader(stage);
    if (shader === null) return null;
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    gl.attachShader(this.program, shader);
    return shader;
  }

  private finishCompilation(): Uniforms<Name> {
    const { webGL, program } = this;
    const { gl } = webGL;
    // This query waits for the driver to finish, which is why the constructor doesn't make it.
    const isLinked = gl.getProgramParameter(program, gl.LINK_STATUS);
    if (!isLinked && !gl.isContextLost()) this.logFailure();
    this.deleteShaders();
    // Uniform values go to the current program, so it is made current before the `Uniform` objects
    // are created.
    webGL.state.useProgram(program);
    const active = isLinked ? this.findActiveUniforms() : null;
    for (const name of active?.keys() ?? []) {
      if (!this.uniformNames.includes(name as Name))
        logRender(`The uniform ${name} isn't listed, so nothing sets it`, LogType.ERROR);
    }
    // Each listed name gets a `Uniform`, even if the compiler dropped it or linking failed, so
    // callers can use the whole table without checks.
    const entries = this.uniformNames.map((name) => [name, new Uniform(webGL, active?.get(name) ?? null)]);
    return Object.fromEntries(entries);
  }

  private findActiveUniforms(): Map<string, ActiveUniform> {
    const { gl } = this.webGL;
    const uniforms = new Map<string, ActiveUniform>();
    let nextUnit = 0;
    for (let i = 0, count = gl.getProgramParameter(this.program, gl.ACTIVE_UNIFORMS); i < count; i++) {
      const info = gl.getActiveUniform(this.program, i);
      const location = info && gl.getUniformLocation(this.program, info.name);
      // Members of uniform blocks, for instance, have no location.
      if (info === null || location === null) continue;
      const { type, size } = info;
      // Samplers get units in the order in which GL lists them: with a sampler, a float and a
      // sampler, the units are 0, 0 and 1, and the float's 0 means nothing.
      const unit = isSamplerType(type) ? nextUnit++ : 0;
      // GL reports an array as `name[0]`, while the listed names are bare.
      uniforms.set(info.name.replace(/\[0\]$/, ""), { location, type, size, unit });
    }
    return uniforms;
  }

  private deleteShaders(): void {
    for (const shader of this.shaders) this.webGL.gl.deleteShader(shader);
    this.shaders = [];
  }

  private logFailure(): void {
    const { gl } = this.webGL;
    for (const shader of this.shaders) {
      if (gl.getShaderParameter(shader, gl.COMPILE_STATUS)) continue;
      logCompileErrors(gl.getShaderInfoLog(shader), gl.getShaderSource(shader));
    }
    const log = gl.getProgramInfoLog(this.program);
    logRender(log || "Program linking failed: Unable to retrieve program log", LogType.ERROR);
  }
}

function logCompileErrors(log: string | null, source: string | null): void {
  if (!log || !source) {
    logRender("Shader compilation failed: Unable to retrieve shader info or source", LogType.ERROR);
    return;
  }
  const lines = source.split("\n");
  for (const message of log.split("\n")) {
    if (!message.startsWith(ERROR_LINE)) continue;
    const failed = Number.parseInt(message.slice(ERROR_LINE.length), 10) - 1;
    const last = Math.min(failed + EXCERPT_RADIUS, lines.length - 1);
    let excerpt = `${message}\n`;
    for (let i = Math.max(failed - EXCERPT_RADIUS, 0); i <= last; i++) {
      excerpt += `${i === failed ? ">" : " "}${i + 1}:${lines[i]}\n`;
    }
    logRender(excerpt);
  }
  logRender(log, LogType.ERROR);
  logRender(source);
}
