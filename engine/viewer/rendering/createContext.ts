import { FallbackRenderer } from "../../render/fallback/fallbackRenderer";
import { LogType, logRender } from "../../render/gl/renderLog";
import type { RendererBase } from "../../render/rendererBase";
import { WebGL2Renderer } from "../../render/webgl2Renderer";

export type AnyContext = WebGLRenderingContext | WebGL2RenderingContext;

const FLOAT_TARGETS = ["EXT_color_buffer_half_float", "EXT_color_buffer_float"];

/** A failed probe isn't remembered: the page may only have run out of contexts. */
let hasFullSupport = false;

export function isWebGL2(gl: AnyContext): gl is WebGL2RenderingContext {
  return "texStorage2D" in gl;
}

function supportsFullRenderer(gl: AnyContext): gl is WebGL2RenderingContext {
  return isWebGL2(gl) && FLOAT_TARGETS.some((name) => gl.getExtension(name) !== null);
}

/** Browsers keep only a few contexts alive, and free one that is dropped only when it is collected. */
export function loseContext(gl: AnyContext): void {
  gl.getExtension("WEBGL_lose_context")?.loseContext();
}

/** Uses a separate canvas, because one that has a WebGL 2 context can't get another kind. */
function probeWebGL2(): boolean {
  try {
    const probe = document.createElement("canvas").getContext("webgl2");
    logRender("WebGL2 available", probe ? LogType.TEST_GOOD : LogType.TEST_BAD);
    if (!probe) return false;
    const isSupported = supportsFullRenderer(probe);
    loseContext(probe);
    return isSupported;
  } catch (error) {
    console.warn("Issue when checking canvas context:", error);
    return false;
  }
}

export function createContext(canvas: HTMLCanvasElement, antialias: boolean): AnyContext {
  const attributes: WebGLContextAttributes = { antialias, depth: true, premultipliedAlpha: true };
  hasFullSupport ||= probeWebGL2();
  const gl =
    (hasFullSupport && canvas.getContext("webgl2", { ...attributes, xrCompatible: "xr" in navigator })) ||
    canvas.getContext("webgl", attributes);
  if (!gl) throw new Error("3D graphics (WebGL) are not available on this device.");
  return gl;
}

export function createRenderer(gl: AnyContext, requestRender: () => void): RendererBase {
  return supportsFullRenderer(gl)
    ? new WebGL2Renderer(gl, requestRender)
    : new FallbackRenderer(gl, requestRender);
}
