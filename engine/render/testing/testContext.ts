import { NO_TESTS } from "../gl/drawState";
import { bindRenderTarget } from "../gl/framebuffers";
import { RenderLog } from "../gl/renderLog";
import { RenderTarget2D } from "../gl/renderTargets";
import { ShaderProgram } from "../gl/shaderProgram";
import { mipSize } from "../gl/textureMemory";
import { WebGLContext } from "../gl/webglContext";

export interface TestContextOptions {
  readonly webgl1?: boolean;
  readonly width?: number;
  readonly height?: number;
}

export function createTestGL({ webgl1 = false, width = 64, height = 64 }: TestContextOptions = {}) {
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  const attributes: WebGLContextAttributes = { antialias: false, preserveDrawingBuffer: true };
  return canvas.getContext(webgl1 ? "webgl" : "webgl2", attributes) as WebGLRenderingContext;
}

/** Errors in the log go to the console, which fails the test. */
export function createTestContext(options: TestContextOptions = {}): { webGL: WebGLContext; log: RenderLog } {
  return { log: new RenderLog(), webGL: new WebGLContext(createTestGL(options)) };
}

/** RGBA, bottom row first; bytes come as fractions. Throws if the context has recorded an error. */
export function readPixels(target: RenderTarget2D, mip = 0): Float32Array {
  const { gl, gl2 } = target.webGL;
  const [width, height] = [mipSize(target.width, mip), mipSize(target.height, mip)];
  const floatFormats: unknown[] = [gl2?.RGBA16F, gl2?.RGBA32F, gl2?.RG16F, gl2?.R16F, gl2?.R32F];
  const isFloat = floatFormats.includes(target.format);
  const pixels = new (isFloat ? Float32Array : Uint8Array)(width * height * 4);
  bindRenderTarget(target, null, mip);
  gl.readPixels(0, 0, width, height, gl.RGBA, isFloat ? gl.FLOAT : gl.UNSIGNED_BYTE, pixels);
  throwOnGLError(gl);
  return Float32Array.from(pixels, (value) => (isFloat ? value : value / 255));
}

export function throwOnGLError(gl: WebGLRenderingContext): void {
  const error = gl.getError();
  if (error !== gl.NO_ERROR) throw new Error(`WebGL error 0x${error.toString(16)}`);
}

/** The colour that a fragment shader writes to one pixel: floats on WebGL 2, bytes as fractions on WebGL 1. */
export function drawFragment(webGL: WebGLContext, fragment: string, texture?: WebGLTexture | null): number[] {
  const target = new RenderTarget2D(webGL, webGL.gl2?.RGBA32F ?? webGL.gl.RGBA);
  const program = new ShaderProgram(webGL, { fragment, uniforms: ["sTexture"] });
  bindRenderTarget(target);
  webGL.state.apply(NO_TESTS);
  program.use().sTexture.bind(texture);
  webGL.drawFullscreen();
  const color = [...readPixels(target)];
  program.dispose();
  target.dispose();
  return color;
}
