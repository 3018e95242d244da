import { NO_TESTS } from "../gl/drawState";
import { bindRenderTarget } from "../gl/framebuffers";
import { type RenderTarget2D, RenderTarget2DArray } from "../gl/renderTargets";
import type { WebGLContext } from "../gl/webglContext";

/** Overwrites a level or layer of a target with the current full-screen program. */
export function fillTarget(
  webGL: WebGLContext,
  target: RenderTarget2D | RenderTarget2DArray,
  mip = 0,
  layer = 0,
): void {
  bindRenderTarget(target, null, mip, layer);
  webGL.state.apply(NO_TESTS);
  // Some drivers would discard all layers of an array.
  if (!(target instanceof RenderTarget2DArray)) webGL.invalidate("color");
  webGL.drawFullscreen();
}
