/*
 * Highlights one layer of meshes and lines at a time. An outline takes two steps: the meshes are
 * filled in white into a mask, and the outline shader then draws a rim around that silhouette into
 * the target. Overlay layers skip the mask and fill the target directly with their colour. Lines
 * come last in both cases, straight into the target. The buffers and textures of the items have to
 * be prepared before any of this, since `fill` may draw an item several times.
 */
import { type Vector2Like, Vector4 } from "../../../core/math";
import type { OutlineSettings, SelectionRenderItem } from "../../frame/outlineSettings";
import { RenderDataPBR } from "../../frame/renderData";
import type { RenderInfo } from "../../frame/renderInfo";
import { BLEND, type Blend } from "../../gl/drawState";
import { bindRenderTarget } from "../../gl/framebuffers";
import { RenderbufferTarget, RenderTarget2D } from "../../gl/renderTargets";
import type { WebGLContext } from "../../gl/webglContext";
import { getColorOpacityTexture, needSeparateLookups } from "../../resources/materialTextures";
import type { RenderResources } from "../../resources/renderResources";
import type { DepthPass } from "../depth/depthPass";
import { SingleColorShader } from "../surfaces/singleColorShader";
import { OutlineShader } from "./outlineShader";

/**
 * The outline shader reads the red channel, so a covered pixel has to hold a full 1 there,
 * whatever the layer's colour.
 */
const WHITE = new Vector4(1, 1, 1, 1);

/** Outlines or fills highlighted meshes. Nothing hides them, not even what lies in front. */
export class OutlineLayers {
  private readonly singleColorShader: SingleColorShader;
  private readonly outlineShader: OutlineShader;
  /** Of the canvas's size, so that rims keep their width when the frame's resolution drops. */
  private readonly mask: RenderTarget2D;
  /** For the caps of cut meshes. */
  private readonly stencil: RenderbufferTarget;

  constructor(
    private readonly webGL: WebGLContext,
    private readonly resources: RenderResources,
    private readonly depthPass: DepthPass,
  ) {
    this.singleColorShader = new SingleColorShader(webGL);
    this.outlineShader = new OutlineShader(webGL);
    // WebGL 1 has no sized RGBA8, so the unsized format takes its place. The stencil below falls
    // back likewise.
    this.mask = new RenderTarget2D(webGL, webGL.gl2?.RGBA8 ?? webGL.gl.RGBA);
    this.stencil = new RenderbufferTarget(webGL, webGL.gl2?.DEPTH24_STENCIL8 ?? webGL.gl.DEPTH_STENCIL);
  }

  render(info: RenderInfo, layer: OutlineSettings, canvasSize: Vector2Like, target: RenderTarget2D): void {
    const { webGL, mask, singleColorShader } = this;
    const { outlineColor: color, triangleItems, lineItems } = layer;
    // Looked up again on each render, which picks up geometry and materials that have changed
    // since the last.
    for (const item of triangleItems) this.prepareTriangles(item);
    for (const item of lineItems)
      item.geometryBuffer = this.resources.geometryCache.getLinesGeometryBuffer(item.geometry);

    // A layer of lines alone also goes this way, which saves clearing and searching an empty mask.
    if (layer.overlay || triangleItems.length === 0) {
      bindRenderTarget(target);
      // Blended even when opaque, which marks the pixels as covered.
      this.fill(info, triangleItems, color, target, BLEND.over);
    } else {
      // A canvas that is hidden or collapsed can have a size of 0, which no attachment may have.
      mask.resize(Math.max(canvasSize.x, 1), Math.max(canvasSize.y, 1));
      bindRenderTarget(mask);
      // The old content is dropped first, so that a tiled GPU needn't load it just to have it
      // cleared.
      webGL.invalidate("color");
      webGL.state.clearColor(0, 0, 0, 0);
      // No blending is needed, as overlapping meshes write the same white.
      this.fill(info, triangleItems, WHITE, mask, null);
      bindRenderTarget(target);
      this.outlineShader.render(color, layer.outlineWeight, mask);
    }
    // Both branches end with `target` bound, which this draw relies on.
    singleColorShader.render(color, lineItems, info.viewProjMatrix, "LINES", { blend: BLEND.over });
  }

  /**
   * Frees the two targets but keeps the shaders, so the object can go on rendering.
   */
  releaseGPUResources(): void {
    this.mask.dispose();
    this.stencil.dispose();
  }

  dispose(): void {
    this.singleColorShader.dispose();
    this.outlineShader.dispose();
    this.releaseGPUResources();
  }

  /** Fills the meshes, and where the frame shows the cap of a cut one, also what can be seen of its inside. */
  private fill(
    info: RenderInfo,
    items: readonly SelectionRenderItem[],
    color: Vector4,
    target: RenderTarget2D,
    blend: Blend | null,
  ): void {
    const { webGL, stencil, singleColorShader } = this;
    // Without a stencil this covers what clipping leaves of the surfaces. The caps are added to it
    // below.
    singleColorShader.render(color, items, info.viewProjMatrix, "TRIANGLES", { blend });
    // A set, because meshes often share a plane, and its mask needs to be drawn just once.
    const planes = new Set(items.flatMap(({ clippingPlanes }) => clippingPlanes));
    if (webGL.gl2 === null || planes.size === 0) return;
    // Sized after the target at hand, which is either the mask at the canvas's size or the frame's
    // own image.
    stencil.resize(target.width, target.height);
    bindRenderTarget(target, stencil);
    for (const plane of planes) {
      if (!plane.showsCap(info)) continue;
      // The mask pass is there for the stencil and must not touch the colours. Writing has to be
      // on again before the fill, or the cap would stay empty.
      webGL.state.setColorWrite(false);
      this.depthPass.renderClippingPlaneMask(plane, info, true);
      webGL.state.setColorWrite(true);
      // A mesh that this plane doesn't cut has no cap in it, so it must not be filled through this
      // stencil.
      const cut = items.filter(({ clippingPlanes }) => clippingPlanes.includes(plane));
      singleColorShader.render(color, cut, info.viewProjMatrix, "TRIANGLES", { blend, stencil: "inside" });
    }
    // Takes the stencil off again, so that the caller's next draw finds the target as it was bound
    // before.
    bindRenderTarget(target);
  }

  private prepareTriangles(item: SelectionRenderItem): void {
    const { geometryCache, textureCache } = this.resources;
    const { geometry, material } = item;
    item.geometryBuffer = geometryCache.getGeometryBuffer(geometry);
    // Created once and then kept on the item, while its fields are refreshed.
    item.data ??= new RenderDataPBR();
    item.data.morph = geometryCache.getMorphTargetTexture(geometry);
    // Without a material there is no opacity to cut holes, and the plain shape is used.
    if (material === null) return;
    item.data.textures.colorOpacity = getColorOpacityTexture(textureCache, material);
    item.data.separateColorOpacity = needSeparateLookups(material.colorConfig, material.opacityConfig);
  }
}
