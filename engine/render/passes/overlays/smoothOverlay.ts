import type { Vector2Like } from "../../../core/math";
import { BLEND } from "../../gl/drawState";
import { bindCanvas, bindRenderTarget, blitColor } from "../../gl/framebuffers";
import { RenderbufferTarget, RenderTarget2D } from "../../gl/renderTargets";
import type { WebGLContext } from "../../gl/webglContext";
import { PassthroughPass } from "../surfaces/passthroughPass";

const SAMPLES = 4;
/** Larger canvases have pixels too fine to show steps. */
const MAX_PIXELS = 2560 * 1600;
/** Each pixel takes 36 bytes. */
const PIXELS_AT_ONCE = 512 * 1024;

/**
 * Draws over the canvas with smooth edges, which the canvas itself, having one sample per pixel, can't. A large canvas is
 * drawn strip by strip, since the samples of all of it would take hundreds of megabytes.
 */
export class SmoothOverlay {
  private readonly targets: readonly [RenderbufferTarget, RenderbufferTarget, RenderTarget2D] | null;
  private readonly passthrough: PassthroughPass;

  constructor(private readonly webGL: WebGLContext) {
    const { gl2 } = webGL;
    const samples = Math.min(SAMPLES, webGL.gl_maxSamples);
    this.passthrough = new PassthroughPass(webGL);
    this.targets = gl2 && [
      new RenderbufferTarget(webGL, gl2.RGBA8, samples),
      new RenderbufferTarget(webGL, gl2.DEPTH_COMPONENT24, samples),
      new RenderTarget2D(webGL, gl2.RGBA8),
    ];
  }

  /** `draw` gets a bound target with cleared depth, once for each strip. */
  render(canvasSize: Vector2Like, draw: () => void): void {
    const { webGL, targets } = this;
    if (!targets || canvasSize.x * canvasSize.y > MAX_PIXELS) {
      bindCanvas(webGL, canvasSize);
      webGL.state.clearDepth();
      draw();
      return;
    }
    const { x: width, y: height } = canvasSize;
    const stripCount = Math.ceil((width * height) / PIXELS_AT_ONCE);
    const stripHeight = Math.ceil(height / stripCount);
    for (const target of targets) target.resize(width, stripHeight);
    const [color, depth, resolved] = targets;
    for (let y = 0; y < height; y += stripHeight) {
      bindRenderTarget(color, depth);
      webGL.state.clearColorAndDepth(0, 0, 0, 0);
      webGL.state.setViewport(0, -y, width, height);
      draw();
      blitColor(color, resolved);
      bindCanvas(webGL, canvasSize);
      webGL.state.setViewport(0, y, width, stripHeight);
      this.passthrough.render({ color: resolved, blend: BLEND.premultiplied });
    }
  }

  releaseGPUResources(): void {
    for (const target of this.targets ?? []) target.dispose();
  }

  dispose(): void {
    this.releaseGPUResources();
    this.passthrough.dispose();
  }
}
