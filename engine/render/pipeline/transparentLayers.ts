import { RenderTarget2D } from "../gl/renderTargets";
import { mipSize } from "../gl/textureMemory";
import type { WebGLContext } from "../gl/webglContext";
import type { Frame } from "./frame";
import { OcclusionTargets } from "./probes/occlusionTargets";
import { TransparentLayerQueryQueue, TransparentLayerQueryResult } from "./probes/transparentLayerQueryQueue";

const TRANSPARENT_LAYER_START = 1;
const TRANSPARENT_LAYER_MAX = 4;

/** The n-th transparent surface of every pixel. */
export class TransparentLayer {
  depth: RenderTarget2D;
  readonly halfResDepth: RenderTarget2D;
  readonly halfResNormals: RenderTarget2D;
  readonly queries: TransparentLayerQueryQueue;

  constructor(webGL: WebGLContext, queryPool: WebGLQuery[]) {
    const gl = webGL.gl2!;
    this.depth = new RenderTarget2D(webGL, gl.DEPTH24_STENCIL8);
    this.halfResDepth = new RenderTarget2D(webGL, gl.DEPTH24_STENCIL8);
    this.halfResNormals = new RenderTarget2D(webGL, gl.RGBA8);
    this.queries = new TransparentLayerQueryQueue(gl, queryPool);
  }

  resize(width: number, height: number): void {
    this.depth.resize(width, height);
    this.halfResDepth.resize(mipSize(width, 1), mipSize(height, 1));
    this.halfResNormals.resize(mipSize(width, 1), mipSize(height, 1));
  }

  releaseTempTextures(): void {
    for (const target of [this.depth, this.halfResDepth, this.halfResNormals]) target.dispose();
  }

  dispose(): void {
    this.releaseTempTextures();
    this.queries.dispose();
  }
}

/**
 * As many layers of depth peeling as the view needs. The count follows what earlier frames found in the layers, and so
 * never waits for the GPU. One more layer than is shown is peeled, to notice when the count has to grow.
 */
export class TransparentLayers {
  /** The layers that are shown. */
  count = 0;
  readonly layers: TransparentLayer[] = [];
  readonly occlusion: OcclusionTargets;
  private readonly queryPool: WebGLQuery[] = [];
  private width = 1;
  private height = 1;

  constructor(private readonly webGL: WebGLContext) {
    this.occlusion = new OcclusionTargets(webGL);
    this.adjustTransparentLayerCount(TRANSPARENT_LAYER_START);
  }

  resize(width: number, height: number): void {
    this.width = width;
    this.height = height;
    for (const layer of this.layers) layer.resize(width, height);
    this.occlusion.resize(width, height);
  }

  /** Once per frame: takes in the results that have arrived. */
  updateCount(useQueries: boolean): void {
    if (!useQueries) {
      this.occlusion.evaluate((layer, isUsed) => {
        this.adjustTransparentLayerCount(
          isUsed ? Math.max(layer + 1, this.count) : Math.min(layer, this.count),
        );
      });
      return;
    }
    let count = this.count;
    for (const [index, { queries }] of this.layers.entries()) {
      const result = queries.evaluate();
      if (result === TransparentLayerQueryResult.Unknown) continue;
      count = result === TransparentLayerQueryResult.Used ? Math.max(index + 1, this.count) : index;
      if (result === TransparentLayerQueryResult.Empty) break;
    }
    this.adjustTransparentLayerCount(count);
  }

  /** In place of queries, frames take turns to test whether the last shown layer is empty and the extra one used. */
  testOcclusion(index: number, { passes, info, targets }: Frame): void {
    const tested = (info.temporalOffset % 2 === 1 ? this.count : this.layers.length) - 1;
    const result = index === tested ? this.occlusion.begin(index) : null;
    if (result)
      passes.occlusionTest.render(this.layers[index].depth, targets.newDepthRT, [
        ...this.occlusion.chain,
        result,
      ]);
  }

  adjustTransparentLayerCount(count: number): void {
    count = Math.min(count, TRANSPARENT_LAYER_MAX);
    if (count === this.count) return;
    const { layers } = this;
    const peeled = Math.min(count + 1, TRANSPARENT_LAYER_MAX);
    for (const layer of layers.splice(peeled)) layer.dispose();
    if (count < this.count) layers[count].releaseTempTextures();
    while (layers.length < peeled) layers.push(new TransparentLayer(this.webGL, this.queryPool));
    for (const layer of layers) layer.resize(this.width, this.height);
    this.count = count;
  }

  releaseTempTextures(): void {
    for (const layer of this.layers) layer.releaseTempTextures();
    this.occlusion.releaseTempTextures();
  }

  dispose(): void {
    for (const layer of this.layers) layer.dispose();
    for (const query of this.queryPool.splice(0)) this.webGL.gl2?.deleteQuery(query);
    this.occlusion.dispose();
  }
}
