import { readTargetPixels } from "../../gl/framebuffers";
import { RenderTarget2D } from "../../gl/renderTargets";
import { mipSize } from "../../gl/textureMemory";
import type { WebGLContext } from "../../gl/webglContext";

/** A result is read this many frames after its test, so with as many targets every frame can start one. */
const OCCLUSION_TARGET_COUNT = 3;
/** Both sides of a result are shorter. */
const MAX_RESULT_SIZE = 32;

interface OcclusionTestResult {
  readonly layer: number;
  readonly target: RenderTarget2D;
  framesLeft: number;
}

/** The targets of `OcclusionTest` for one view, and the tests that are in flight. */
export class OcclusionTargets {
  /** Each a quarter of the one before on both sides, the first a quarter of the view. */
  chain: RenderTarget2D[] = [];
  private readonly free: RenderTarget2D[];
  private readonly pending: OcclusionTestResult[] = [];
  private resultSize: [width: number, height: number] = [1, 1];

  constructor(private readonly webGL: WebGLContext) {
    this.free = Array.from({ length: OCCLUSION_TARGET_COUNT }, () => this.createTarget());
  }

  resize(width: number, height: number): void {
    this.releaseTempTextures();
    this.chain = [];
    for (let shift = 2; ; shift += 2) {
      this.resultSize = [mipSize(width, shift), mipSize(height, shift)];
      if (Math.max(...this.resultSize) < MAX_RESULT_SIZE) return;
      const level = this.createTarget();
      level.resize(...this.resultSize);
      this.chain.push(level);
    }
  }

  /** The target for a new test; null while all are in flight. */
  begin(layer: number): RenderTarget2D | null {
    const target = this.free.pop();
    if (target === undefined) return null;
    target.resize(...this.resultSize);
    this.pending.push({ layer, target, framesLeft: OCCLUSION_TARGET_COUNT });
    return target;
  }

  /** Once per frame: reports the tests that are old enough to be read without waiting. */
  evaluate(report: (layer: number, isUsed: boolean) => void): void {
    for (const test of this.pending) test.framesLeft--;
    while (this.pending[0]?.framesLeft === 0) {
      const [{ layer, target }] = this.pending.splice(0, 1);
      this.free.push(target);
      report(layer, anyNonZeroPixel(target));
    }
  }

  releaseTempTextures(): void {
    for (const level of this.chain) level.dispose();
  }

  dispose(): void {
    this.releaseTempTextures();
    this.free.push(...this.pending.splice(0).map(({ target }) => target));
    for (const target of this.free) target.dispose();
  }

  private createTarget(): RenderTarget2D {
    return new RenderTarget2D(this.webGL, this.webGL.gl2!.R8);
  }
}

/** RGBA is the one read format that every device has for a one-channel target. */
function anyNonZeroPixel(target: RenderTarget2D): boolean {
  const { width, height } = target;
  return readTargetPixels(target, { x: 0, y: 0, width, height }).some((byte, i) => i % 4 === 0 && byte > 0);
}
