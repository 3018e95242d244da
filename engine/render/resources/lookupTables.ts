import { fetchAssetBlob } from "../../core/page/assets";
import { AppContext } from "../../core/settings/appContext";
import { NO_TESTS } from "../gl/drawState";
import { bindRenderTarget } from "../gl/framebuffers";
import { RenderTarget2D } from "../gl/renderTargets";
import { ShaderProgram } from "../gl/shaderProgram";
import { createDataTexture } from "../gl/textures";
import type { WebGLContext } from "../gl/webglContext";
import fragment from "./integrateBrdf.glsl?raw";

const BRDF_SIZE = 64;
const LTC_SIZE = { width: 64, height: 128 };
const LTC_BYTES = LTC_SIZE.width * LTC_SIZE.height * 8;

/** The specular BRDF integrated over the hemisphere, which image-based lighting looks up. */
export function createIntegratedBRDF(webGL: WebGLContext): RenderTarget2D {
  const target = new RenderTarget2D(webGL, webGL.gl2?.RGBA16F ?? webGL.gl.RGBA, { linearFilter: true });
  const shader = new ShaderProgram(webGL, { fragment });
  target.resize(BRDF_SIZE, BRDF_SIZE);
  bindRenderTarget(target);
  webGL.state.apply(NO_TESTS);
  shader.use();
  webGL.drawFullscreen();
  webGL.state.useProgram(null);
  shader.dispose();
  return target;
}

/** The half floats of the area lights' linearly transformed cosines. */
export async function fetchLtcTable(): Promise<Uint16Array> {
  const url = `${AppContext.conf.assetsPath}/textures/ltc_mat.bin`;
  const bytes = await (await fetchAssetBlob(url)).arrayBuffer();
  if (bytes.byteLength !== LTC_BYTES)
    throw new Error(`${url} has ${bytes.byteLength} bytes, not ${LTC_BYTES}`);
  return new Uint16Array(bytes);
}

/**
 * Every lit pixel reads the table several times, and software renderers spend more on decoding half floats than on the
 * rest of that. On WebGL 1 the values from -0.3 to 1.7 are spread over a byte, which its shaders undo.
 */
export function createLtcTexture(webGL: WebGLContext, table: Uint16Array): WebGLTexture {
  const { gl, gl2 } = webGL;
  const common = { ...LTC_SIZE, filter: gl.LINEAR };
  if (gl2 && webGL.gl_oes_texture_float_linear) {
    const data = Float32Array.from(table, halfToFloat);
    return createDataTexture(webGL, { ...common, data, format: [gl2.RGBA32F, gl.RGBA, gl.FLOAT] });
  }
  if (gl2)
    return createDataTexture(webGL, {
      ...common,
      data: table,
      format: [gl2.RGBA16F, gl.RGBA, gl2.HALF_FLOAT],
    });
  const data = Uint8ClampedArray.from(table, (half) => Math.round(((halfToFloat(half) + 0.3) / 2) * 255));
  return createDataTexture(webGL, { ...common, data });
}

/** Decodes an IEEE 754 binary16 value. */
export function halfToFloat(half: number): number {
  const sign = half & 0x8000 ? -1 : 1;
  const exponent = (half >> 10) & 31;
  const fraction = (half & 1023) / 1024;
  if (exponent === 31) return fraction > 0 ? Number.NaN : sign * Number.POSITIVE_INFINITY;
  return sign * (exponent === 0 ? fraction * 2 ** -14 : (1 + fraction) * 2 ** (exponent - 15));
}
