import type { Matrix4 } from "../../core/math";
import { RenderInfoSelector, type SceneView } from "../frame/renderInfo";
import { bindRenderTarget, readTargetPixels } from "../gl/framebuffers";
import { RenderbufferTarget, RenderTarget2D } from "../gl/renderTargets";
import type { WebGLContext } from "../gl/webglContext";
import type { RenderResources } from "../resources/renderResources";
import { type IndexKind, SelectIndexShader } from "./selectIndexShader";
import { createEmptySelectorIndex, type SelectorIndex } from "./selectorIndex";
import { type SelectRenderScene, SelectTargets } from "./selectRenderScene";

export interface PickingOptions {
  readonly useEdges: boolean;
  /** Meshes write their sub-index in place of the indices of their faces and edges. */
  readonly useSubobjectIndex: boolean;
  /** In place of the viewport's, as for an XR view. */
  readonly viewMatrix?: Matrix4 | null;
  readonly projMatrix?: Matrix4 | null;
}

/** The two index textures that picking reads, of the canvas's size. */
export class PickingTargets {
  private readonly selectIndexShader: SelectIndexShader;
  private readonly subobjectTexture: RenderTarget2D;
  private readonly objectTexture: RenderTarget2D;
  private readonly depth: RenderbufferTarget;
  /** A copy, because the scene may be collected again before the textures are read. */
  private readonly drawn = new SelectTargets();

  constructor(
    private readonly webGL: WebGLContext,
    resources: RenderResources,
  ) {
    const { gl, gl2 } = webGL;
    this.selectIndexShader = new SelectIndexShader(webGL, resources.geometryCache);
    this.subobjectTexture = new RenderTarget2D(webGL, gl2?.RGBA8 ?? gl.RGBA);
    this.objectTexture = new RenderTarget2D(webGL, gl2?.RGBA8 ?? gl.RGBA);
    // With 16 bits and the usual clip range, surfaces some units apart would be equally deep.
    this.depth = new RenderbufferTarget(webGL, gl2?.DEPTH24_STENCIL8 ?? gl.DEPTH_STENCIL);
  }

  render(view: SceneView<SelectRenderScene>, options: PickingOptions): void {
    const { x: width, y: height } = view.viewport.canvasSize;
    if (width < 1 || height < 1) return;
    const info = new RenderInfoSelector(view, options.viewMatrix, options.projMatrix);
    this.depth.resize(width, height);
    this.fill(
      this.subobjectTexture,
      info,
      options.useSubobjectIndex ? "subobject" : "element",
      options.useEdges,
    );
    this.fill(this.objectTexture, info, "object", options.useEdges);
    this.drawn.copy(view.scene);
  }

  /** The square around a canvas pixel, counted from the lower left. What lies outside the canvas is empty. */
  read(x: number, y: number, size: number): SelectorIndex {
    if (this.objectTexture.texture === null) return createEmptySelectorIndex(size);
    const rect = { x: Math.round(x - size / 2), y: Math.round(y - size / 2), width: size, height: size };
    return {
      subobject: readTargetPixels(this.subobjectTexture, rect),
      object: readTargetPixels(this.objectTexture, rect),
      targets: new SelectTargets().copy(this.drawn),
    };
  }

  releaseGPUResources(): void {
    this.subobjectTexture.dispose();
    this.objectTexture.dispose();
    this.depth.dispose();
    this.drawn.clear();
  }

  dispose(): void {
    this.releaseGPUResources();
    this.selectIndexShader.dispose();
  }

  private fill(
    target: RenderTarget2D,
    info: RenderInfoSelector<SelectRenderScene>,
    kind: IndexKind,
    useEdges: boolean,
  ): void {
    target.resize(this.depth.width, this.depth.height);
    bindRenderTarget(target, this.depth);
    this.webGL.invalidate("all");
    this.webGL.state.clearColorAndDepth(0, 0, 0, 0);
    this.selectIndexShader.render(info, kind);
    if (useEdges) this.selectIndexShader.renderLines(info, kind);
  }
}
