import { GLState } from "./glState";
import { MatrixTextures } from "./matrixTextures";
import { QuadVertexBuffer } from "./quadVertexBuffer";
import { SamplerSet } from "./samplerSet";

const COLOR_ATTACHMENT0 = 0x8ce0;
const DEPTH_ATTACHMENT = 0x8d00;
const ATTACHMENTS = {
  color: [COLOR_ATTACHMENT0],
  depth: [DEPTH_ATTACHMENT],
  all: [COLOR_ATTACHMENT0, DEPTH_ATTACHMENT],
};

/** A drawing context with its limits, extensions and state. Every GPU object of a renderer shares it. */
export class WebGLContext {
  readonly gl: WebGLRenderingContext;
  /** The same context, if it is one of WebGL 2. */
  readonly gl2: WebGL2RenderingContext | null;
  readonly state: GLState;
  readonly samplers: SamplerSet;
  readonly matrixTextures = new MatrixTextures(this);
  /** Whether vertex shaders can read float textures. */
  readonly hasVertexFloatTextures: boolean;

  readonly gl_maxCombinedTextureImageUnits: number;
  /** The samplers of one fragment shader. */
  readonly gl_maxTextureImageUnits: number;
  readonly gl_maxFragmentUniformVectors: number;
  readonly gl_maxVertexUniformVectors: number;
  readonly gl_maxTextureSize: number;
  /** 0 on WebGL 1. */
  readonly gl_maxSamples: number;
  /** -1 without the extension. */
  readonly gl_maxTextureAnisotropy: number;
  readonly gl_ext_texture_filter_anisotropic: EXT_texture_filter_anisotropic | null;
  readonly gl_ext_shader_texture_lod: EXT_shader_texture_lod | null = null;
  readonly gl_oes_texture_half_float_linear: OES_texture_half_float_linear | null = null;
  readonly gl_oes_texture_float_linear: OES_texture_float_linear | null = null;

  /** The bytes that render targets hold. */
  renderTargetMemory = 0;
  private readonly quadVB: QuadVertexBuffer | null;

  constructor(context: WebGLRenderingContext | WebGL2RenderingContext) {
    const gl: WebGLRenderingContext = context;
    const gl2 = "texStorage2D" in context ? context : null;
    this.gl = gl;
    this.gl2 = gl2;

    const anisotropic = gl.getExtension("EXT_texture_filter_anisotropic");
    this.gl_ext_texture_filter_anisotropic = anisotropic;
    if (gl2 !== null) {
      // Either makes half floats renderable; a restored context has lost both.
      gl.getExtension("EXT_color_buffer_half_float");
      gl.getExtension("EXT_color_buffer_float");
      this.gl_oes_texture_half_float_linear = gl.getExtension("OES_texture_half_float_linear");
      this.gl_oes_texture_float_linear = gl.getExtension("OES_texture_float_linear");
    } else {
      this.gl_ext_shader_texture_lod = gl.getExtension("EXT_shader_texture_lod");
      gl.getExtension("OES_standard_derivatives");
    }
    this.hasVertexFloatTextures =
      gl2 !== null ||
      (gl.getExtension("OES_texture_float") !== null &&
        gl.getParameter(gl.MAX_VERTEX_TEXTURE_IMAGE_UNITS) > 0);

    this.gl_maxCombinedTextureImageUnits = gl.getParameter(gl.MAX_COMBINED_TEXTURE_IMAGE_UNITS);
    this.gl_maxTextureImageUnits = gl.getParameter(gl.MAX_TEXTURE_IMAGE_UNITS);
    this.gl_maxFragmentUniformVectors = gl.getParameter(gl.MAX_FRAGMENT_UNIFORM_VECTORS);
    this.gl_maxVertexUniformVectors = gl.getParameter(gl.MAX_VERTEX_UNIFORM_VECTORS);
    this.gl_maxTextureSize = gl.getParameter(gl.MAX_TEXTURE_SIZE);
    this.gl_maxSamples = gl2?.getParameter(gl2.MAX_SAMPLES) ?? 0;
    this.gl_maxTextureAnisotropy = anisotropic
      ? gl.getParameter(anisotropic.MAX_TEXTURE_MAX_ANISOTROPY_EXT)
      : -1;

    this.state = new GLState(gl, gl2, this.gl_maxCombinedTextureImageUnits);
    this.samplers = new SamplerSet(gl2, anisotropic, this.gl_maxTextureAnisotropy);
    this.quadVB = gl2 === null ? new QuadVertexBuffer(gl, this.state) : null;
  }

  /** Covers the viewport with the current program, which has one of the full-screen vertex shaders. */
  drawFullscreen(): void {
    if (this.quadVB !== null) {
      this.quadVB.draw();
      return;
    }
    this.state.bindVertexArray(null);
    this.gl.drawArrays(this.gl.TRIANGLE_STRIP, 0, 4);
  }

  /** Declares that the bound target is about to be overwritten, which spares tiled GPUs loading it. */
  invalidate(attachments: keyof typeof ATTACHMENTS): void {
    if (this.state.framebuffer === null) return;
    this.gl2?.invalidateFramebuffer(this.gl2.DRAW_FRAMEBUFFER, ATTACHMENTS[attachments]);
  }

  dispose(): void {
    this.state.useProgram(null); // a deleted program lives on while it is current
    this.samplers.dispose();
    this.matrixTextures.dispose();
    this.quadVB?.dispose();
  }
}
