import { type Vector2Like, Vector4 } from "../../../core/math";
import type { OutlineSettings, SelectionRenderItem } from "../../frame/outlineSettings";
import { RenderDataPBR } from "../../frame/renderData";
import type { RenderInfo } from "../../frame/renderInfo";
import { BLEND } from "../../gl/drawState";
import { bindRenderTarget } from "../../gl/framebuffers";
import { RenderTarget2D } from "../../gl/renderTargets";
import type { WebGLContext } from "../../gl/webglContext";
import { getColorOpacityTexture, needSeparateLookups } from "../../resources/materialTextures";
import type { RenderResources } from "../../resources/renderResources";
import { SingleColorShader } from "../surfaces/singleColorShader";
import { OutlineShader } from "./outlineShader";

const WHITE = new Vector4(1, 1, 1, 1);

/** Outlines or fills highlighted meshes. Nothing hides them, not even what lies in front. */
export class OutlineLayers {
  private readonly singleColorShader: SingleColorShader;
  private readonly outlineShader: OutlineShader;
  /** Of the canvas's size, so that rims keep their width when the frame's resolution drops. */
  private readonly mask: RenderTarget2D;

  constructor(
    private readonly webGL: WebGLContext,
    private readonly resources: RenderResources,
  ) {
    this.singleColorShader = new SingleColorShader(webGL);
    this.outlineShader = new OutlineShader(webGL);
    this.mask = new RenderTarget2D(webGL, webGL.gl2?.RGBA8 ?? webGL.gl.RGBA);
  }

  render(info: RenderInfo, layer: OutlineSettings, canvasSize: Vector2Like, target: RenderTarget2D): void {
    const { webGL, mask, singleColorShader } = this;
    const { outlineColor: color, triangleItems, lineItems } = layer;
    const { viewProjMatrix } = info;
    for (const item of triangleItems) this.prepareTriangles(item);
    for (const item of lineItems)
      item.geometryBuffer = this.resources.geometryCache.getLinesGeometryBuffer(item.geometry);

    if (layer.overlay || triangleItems.length === 0) {
      bindRenderTarget(target);
      // Blended even when opaque, which marks the pixels as covered.
      singleColorShader.render(color, triangleItems, viewProjMatrix, "TRIANGLES", BLEND.over);
    } else {
      mask.resize(Math.max(canvasSize.x, 1), Math.max(canvasSize.y, 1));
      bindRenderTarget(mask);
      webGL.invalidate("color");
      webGL.state.clearColor(0, 0, 0, 0);
      singleColorShader.render(WHITE, triangleItems, viewProjMatrix, "TRIANGLES", null);
      bindRenderTarget(target);
      this.outlineShader.render(color, layer.outlineWeight, mask);
    }
    singleColorShader.render(color, lineItems, viewProjMatrix, "LINES", BLEND.over);
  }

  releaseGPUResources(): void {
    this.mask.dispose();
  }

  dispose(): void {
    this.singleColorShader.dispose();
    this.outlineShader.dispose();
    this.mask.dispose();
  }

  private prepareTriangles(item: SelectionRenderItem): void {
    const { geometryCache, textureCache } = this.resources;
    const { geometry, material } = item;
    item.geometryBuffer = geometryCache.getGeometryBuffer(geometry);
    item.data ??= new RenderDataPBR();
    item.data.morph = geometryCache.getMorphTargetTexture(geometry);
    if (material === null) return;
    item.data.colorOpacityTexture = getColorOpacityTexture(textureCache, material);
    item.data.separateColorOpacity = needSeparateLookups(material.colorConfig, material.opacityConfig);
  }
}
