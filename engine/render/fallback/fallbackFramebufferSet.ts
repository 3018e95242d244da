import { Matrix4 } from "../../core/math";
import type { FrameHistory } from "../frame/renderInfo";
import { RenderbufferTarget, RenderTarget2D, type RenderTargetBase } from "../gl/renderTargets";
import { mipLevelCount, mipSize } from "../gl/textureMemory";
import type { WebGLContext } from "../gl/webglContext";
import type { TargetSet } from "../rendererBase";

const MAX_BLUR_LEVELS = 5;

/** The two steps of one level of a blur. */
export interface BlurLevel {
  readonly horizontal: RenderTarget2D;
  readonly vertical: RenderTarget2D;
}

/** The targets of one view on WebGL 1, all of 8 bits. A target takes memory only once a pass has used it. */
export class FallbackFramebufferSet implements TargetSet, FrameHistory {
  width = 1;
  height = 1;
  currentFrame = 0;
  readonly oldViewMatrix = new Matrix4();
  readonly oldProjMatrix = new Matrix4();

  readonly depthRB: RenderbufferTarget;
  /** For the back faces of refracting items. */
  readonly tempRB: RenderbufferTarget;
  /** Both hold packed depth in RGB and the subsurface index in alpha, because depth buffers can't be sampled. */
  readonly depthSSSOpaqueRT: RenderTarget2D;
  readonly depthSSSTransparentRT: RenderTarget2D;
  /** The image so far. */
  readonly mainRT: RenderTarget2D;
  readonly temp1RT: RenderTarget2D;
  readonly temp2RT: RenderTarget2D;
  readonly temp3RT: RenderTarget2D;
  /** An image and its blurred levels, one above the other, in place of a mip chain. */
  readonly mipmapRT: RenderTarget2D;
  blurLevels: readonly BlurLevel[] = [];
  private readonly fullSize: RenderTargetBase[] = [];

  constructor(private readonly webGL: WebGLContext) {
    const { RGBA, DEPTH_STENCIL } = webGL.gl;
    this.depthRB = this.add(new RenderbufferTarget(webGL, DEPTH_STENCIL));
    this.tempRB = this.add(new RenderbufferTarget(webGL, DEPTH_STENCIL));
    this.depthSSSOpaqueRT = this.add(new RenderTarget2D(webGL, RGBA));
    this.depthSSSTransparentRT = this.add(new RenderTarget2D(webGL, RGBA));
    this.mainRT = this.add(new RenderTarget2D(webGL, RGBA));
    this.temp1RT = this.add(new RenderTarget2D(webGL, RGBA));
    this.temp2RT = this.add(new RenderTarget2D(webGL, RGBA));
    this.temp3RT = this.add(new RenderTarget2D(webGL, RGBA));
    this.mipmapRT = this.createFiltered(1, 2);
  }

  get readbackRT(): RenderTarget2D {
    return this.temp1RT;
  }

  resize(width: number, height: number): void {
    if (width === this.width && height === this.height) return;
    this.dispose();
    this.width = width;
    this.height = height;
    for (const target of this.fullSize) target.resize(width, height);
    this.mipmapRT.resize(width, 2 * height);
    const length = Math.min(mipLevelCount(width, height) - 1, MAX_BLUR_LEVELS);
    this.blurLevels = Array.from({ length }, (_, i) => {
      const create = () => this.createFiltered(mipSize(width, i + 1), mipSize(height, i + 1));
      return { horizontal: create(), vertical: create() };
    });
  }

  releaseTempTextures(): void {
    for (const target of this.fullSize) if (target !== this.readbackRT) target.dispose();
    this.mipmapRT.dispose();
    for (const { horizontal, vertical } of this.blurLevels) {
      horizontal.dispose();
      vertical.dispose();
    }
  }

  dispose(): void {
    this.releaseTempTextures();
    this.readbackRT.dispose();
  }

  private add<Target extends RenderTargetBase>(target: Target): Target {
    this.fullSize.push(target);
    return target;
  }

  private createFiltered(width: number, height: number): RenderTarget2D {
    const target = new RenderTarget2D(this.webGL, this.webGL.gl.RGBA, { linearFilter: true });
    target.resize(width, height);
    return target;
  }
}
