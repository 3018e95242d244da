/*
 * Owns the shaders for grids, lines, points, flat colours and outlines, and fixes their order in
 * three stages: the frame's scene, the outlines and the gizmos. Since these passes blend, the
 * order of the calls is part of the picture. The first and the last stage draw into whatever is
 * bound, while the outlines get their target passed in. The smooth overlay is created and freed
 * here, but none of the stages runs it.
 */
import type { Vector2Like } from "../../../core/math";
import type { OutlineSettings } from "../../frame/outlineSettings";
import type { RenderInfo } from "../../frame/renderInfo";
import type { RenderViewport } from "../../frame/renderViewport";
import type { RenderTarget2D } from "../../gl/renderTargets";
import type { WebGLContext } from "../../gl/webglContext";
import type { RenderResources } from "../../resources/renderResources";
import type { DepthPass } from "../depth/depthPass";
import { LineShader } from "../linesAndPoints/lineShader";
import { LineSpriteShader } from "../linesAndPoints/lineSpriteShader";
import { PointSpriteShader } from "../linesAndPoints/pointSpriteShader";
import { FlatColorShader } from "../surfaces/flatColorShader";
import { MatcapShader } from "../surfaces/matcapShader";
import { AspectRatioBarsPass } from "./aspectRatioBarsPass";
import { InfiniteGridShader } from "./infiniteGridShader";
import { OutlineLayers } from "./outlineLayers";
import { SmoothOverlay } from "./smoothOverlay";

/** The unlit passes that follow the shaded surfaces, and the order in which both renderers run them. */
export class OverlayPasses {
  /**
   * Public, like the smooth overlay below, for callers that use it outside the three stages.
   */
  readonly pointSpriteShader: PointSpriteShader;
  readonly smoothOverlay: SmoothOverlay;
  private readonly infiniteGridShader: InfiniteGridShader;
  private readonly lineShader: LineShader;
  private readonly matcapShader: MatcapShader;
  private readonly flatColorShader: FlatColorShader;
  private readonly lineSpriteShader: LineSpriteShader;
  private readonly outlineLayers: OutlineLayers;
  private readonly aspectRatioBars: AspectRatioBarsPass;

  constructor(
    webGL: WebGLContext,
    private readonly resources: RenderResources,
    depthPass: DepthPass,
  ) {
    this.pointSpriteShader = new PointSpriteShader(webGL);
    this.smoothOverlay = new SmoothOverlay(webGL);
    this.infiniteGridShader = new InfiniteGridShader(webGL);
    this.lineShader = new LineShader(webGL);
    this.matcapShader = new MatcapShader(webGL);
    this.flatColorShader = new FlatColorShader(webGL);
    this.lineSpriteShader = new LineSpriteShader(webGL);
    // Gets the depth pass as well, which it needs to mask the caps of cut meshes. The depth pass
    // stays the caller's and isn't disposed of here.
    this.outlineLayers = new OutlineLayers(webGL, resources, depthPass);
    this.aspectRatioBars = new AspectRatioBarsPass(webGL);
  }

  /** Into the bound scene image, with the scene's depth. */
  renderFrame(info: RenderInfo): void {
    // The grid comes first, so that the lines, points and sprites after it are blended over it and
    // not under it.
    this.renderGrid(info);
    this.lineShader.renderLines(info, "opaque", "frame");
    this.lineShader.renderBBox(info, "opaque", "frame");
    this.matcapShader.render(info, "opaque");
    this.flatColorShader.render(info, "opaque", "frame");
    this.pointSpriteShader.renderVertices(info, "frame");
    // Transparent draws follow the opaque ones of the same shaders, so that they blend with what
    // is already there. Lines and boxes come after the faces here, too.
    this.matcapShader.render(info, "transparent");
    this.flatColorShader.render(info, "transparent", "frame");
    this.lineShader.renderLines(info, "transparent", "frame");
    this.lineShader.renderBBox(info, "transparent", "frame");
    this.pointSpriteShader.renderSprites(info, "frame");
    this.lineSpriteShader.render(info, "frame");
    // The selection goes last, to tint what the steps before have drawn. Its faces come before its
    // points, which would otherwise be covered.
    this.flatColorShader.renderSelection(info);
    this.pointSpriteShader.renderSelection(info);
  }

  /**
   * The canvas's size is passed on apart from the target, because the two can differ when the
   * frame has a lower resolution.
   */
  renderOutlines(
    info: RenderInfo,
    layers: readonly OutlineSettings[],
    canvasSize: Vector2Like,
    target: RenderTarget2D,
  ): void {
    // Later layers are blended over earlier ones, so the array's order decides which colour wins
    // where they overlap.
    for (const layer of layers) this.outlineLayers.render(info, layer, canvasSize, target);
  }

  /** The scene of the gizmos, over the finished image in the bound canvas or XR view. */
  renderOverlay(info: RenderInfo, viewport: RenderViewport): void {
    // The same order as in `renderFrame`, without grid, matcaps and selection. The "overlay"
    // argument tells the shaders that they draw into the finished image.
    this.lineShader.renderLines(info, "opaque", "overlay");
    this.lineShader.renderBBox(info, "opaque", "overlay");
    this.flatColorShader.render(info, "opaque", "overlay");
    this.pointSpriteShader.renderVertices(info, "overlay");
    this.flatColorShader.render(info, "transparent", "overlay");
    this.pointSpriteShader.renderSprites(info, "overlay");
    this.lineSpriteShader.render(info, "overlay");
    // Both switches have to be on: a custom aspect ratio can apply without its bars. They come
    // after the gizmos, which are therefore darkened as well.
    if (viewport.customAspectRatioEnabled && viewport.showAspectRatioBars) {
      this.aspectRatioBars.render(viewport.customAspectRatio, viewport.resolution.x / viewport.resolution.y);
    }
  }

  /**
   * Covers the two members that hold render targets or other memory that can be freed early. The
   * shaders remain, unlike after `dispose`.
   */
  releaseGPUResources(): void {
    this.outlineLayers.releaseGPUResources();
    this.smoothOverlay.releaseGPUResources();
  }

  /**
   * Frees the nine members that the constructor made. The resources were passed in and stay with
   * their owner.
   */
  dispose(): void {
    this.pointSpriteShader.dispose();
    this.smoothOverlay.dispose();
    this.infiniteGridShader.dispose();
    this.lineShader.dispose();
    this.matcapShader.dispose();
    this.flatColorShader.dispose();
    this.lineSpriteShader.dispose();
    this.outlineLayers.dispose();
    this.aspectRatioBars.dispose();
  }

  /** A scene has one grid; further ones are ignored. */
  private renderGrid({ scene, viewProjMatrix, pixelSize }: RenderInfo): void {
    // An empty list gives undefined, and the frame goes without a grid.
    const grid = scene.transparentTriangleGrid.at(0);
    if (grid === undefined) return;
    // The buffer belongs to the geometry cache, which is why `dispose` doesn't free it.
    const buffer = this.resources.geometryCache.getGeometryBuffer(grid.geometry);
    this.infiniteGridShader.render(buffer, grid.material, viewProjMatrix, pixelSize);
  }
}
