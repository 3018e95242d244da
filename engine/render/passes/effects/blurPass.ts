import { NO_TESTS } from "../../gl/drawState";
import type { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import BLUR_FRAGMENT_SHADER from "./blur.frag.glsl?raw";

export const BlurDirection = { Horizontal: 0, Vertical: 1 } as const;
export type BlurDirection = (typeof BlurDirection)[keyof typeof BlurDirection];

/**
 * The binomial rows 4, 6, 8, 10 and 12: the weight of the centre, then the weight and offset of each pair of taps.
 * The second and fourth leave out their outermost taps and darken a little, which existing scenes were tuned to.
 */
const KERNELS = [
  [0.375, 0.3125, 6 / 5],
  [0.3125, 0.328125, 9 / 7],
  [0.2734375, 0.328125, 9 / 7, 0.03515625, 28 / 9],
  [0.24609375, 0.322265625, 15 / 11, 0.0537109375, 35 / 11],
  [0.2255859375, 0.314208984375, 18 / 13, 0.06982421875, 42 / 13, 0.003173828125, 66 / 13],
].map(([center, ...pairs]) => ({ center, pairs, defines: { PAIR_COUNT: pairs.length / 2 } }));

/** One direction of the blur between two levels of a mip chain. The kernel widens from level to level. */
export class BlurPass {
  private readonly shader;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, {
      fragment: BLUR_FRAGMENT_SHADER,
      uniforms: ["sSourceTexture", "uSourceLod", "uStep", "uCenterWeight", "uPairs"],
    });
  }

  /** Draws into the bound target. On WebGL 1 each level is a texture of its own, and `lod` only selects the kernel. */
  render(source: RenderTarget2D, lod: number, direction: BlurDirection): void {
    const { webGL } = this;
    const level = webGL.gl2 ? lod : 0;
    const kernel = KERNELS[Math.min(lod, KERNELS.length - 1)];
    const u = this.shader.use(kernel.defines);
    u.sSourceTexture.bind(source, webGL.samplers.samplerBilinearClampMips);
    u.uSourceLod.set(level);
    if (direction === BlurDirection.Horizontal) u.uStep.set(1 / Math.max(source.width >> level, 1), 0);
    else u.uStep.set(0, 1 / Math.max(source.height >> level, 1));
    u.uCenterWeight.set(kernel.center);
    u.uPairs.setArray(kernel.pairs);
    webGL.state.apply(NO_TESTS);
    webGL.drawFullscreen();
  }

  dispose(): void {
    this.shader.dispose();
  }
}
