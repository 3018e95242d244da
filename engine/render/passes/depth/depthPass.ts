import type { RenderInfo } from "../../frame/renderInfo";
import type { DrawState } from "../../gl/drawState";
import type { RenderTarget2D } from "../../gl/renderTargets";
import type { WebGLContext } from "../../gl/webglContext";
import type { RenderClippingPlane } from "../../scene/clippingPlanes";
import type { RenderTrianglesItemPBR } from "../../scene/renderItems";
import DEPTH_PASS_FRAGMENT_SHADER from "./depth.frag.glsl?raw";
import { AlphaCutoffMode, DepthDrawer, type DepthStyle } from "./depthDrawer";

export interface DepthOptions {
  /** The previous layer of depth peeling: only what lies behind it is drawn. */
  readonly refDepth?: RenderTarget2D | null;
  /** Writes view-space face normals to the colour target. */
  readonly normal?: boolean;
  /** Cuts the invisible parts out of every item, not only out of masked ones. */
  readonly alphaCutoff?: boolean;
  /** Draws only inside the mask of a clipping plane. */
  readonly stencil?: boolean;
}

const NO_OPTIONS: DepthOptions = {};
const NEAREST: DrawState = { depthTest: "less" };
const NEAREST_IN_MASK: DrawState = { depthTest: "less", stencil: "inside" };
const COUNT_FACES: DrawState = { stencil: "count" };

const cullBySides: DepthStyle["cull"] = (item) => (item.doubleSided ? null : "back");
const OPAQUE: DepthStyle = { alphaCutoff: AlphaCutoffMode.FromMaterial, cull: cullBySides };
const TRANSPARENT: DepthStyle = { alphaCutoff: AlphaCutoffMode.Enabled, cull: cullBySides };
const ALL_FACES: DepthStyle = { alphaCutoff: AlphaCutoffMode.Disabled, cull: () => null };
const EXITS: DepthStyle = { alphaCutoff: AlphaCutoffMode.Disabled, cull: () => "front", isExit: true };

/**
 * Draws the depth of PBR items into the bound target. On WebGL 1 it also writes packed depth and the subsurface index
 * as a colour.
 */
export class DepthPass {
  private readonly drawer: DepthDrawer;

  constructor(private readonly webGL: WebGLContext) {
    this.drawer = new DepthDrawer(webGL, DEPTH_PASS_FRAGMENT_SHADER);
  }

  render(items: readonly RenderTrianglesItemPBR[], info: RenderInfo, options = NO_OPTIONS): void {
    this.renderItems(items, info, options, options.alphaCutoff ? TRANSPARENT : OPAQUE);
  }

  /** Keeps the nearest back face behind `refDepth`: where light leaves a refracting body. */
  renderRefractionBackfaces(
    items: readonly RenderTrianglesItemPBR[],
    info: RenderInfo,
    options = NO_OPTIONS,
  ): void {
    this.renderItems(items, info, options, EXITS);
  }

  /**
   * Sets the stencil to 1 where one looks into a solid that the plane has cut open: there one more back face is left
   * than front faces. `normal` is for when a colour target is bound, whose writes the caller turns off.
   */
  renderClippingPlaneMask(plane: RenderClippingPlane, info: RenderInfo, normal = false): void {
    const { drawer } = this;
    this.webGL.state.apply(COUNT_FACES);
    this.webGL.state.clearStencil();
    drawer.refDepth = null;
    drawer.normalView = normal ? info.viewMatrix : null;
    if (plane.opensAny) drawer.draw(plane.objects, info.viewProjMatrix, ALL_FACES);
  }

  dispose(): void {
    this.drawer.dispose();
  }

  private renderItems(
    items: readonly RenderTrianglesItemPBR[],
    info: RenderInfo,
    options: DepthOptions,
    style: DepthStyle,
  ): void {
    if (items.length === 0) return;
    const { drawer } = this;
    this.webGL.state.apply(options.stencil ? NEAREST_IN_MASK : NEAREST);
    drawer.refDepth = options.refDepth ?? null;
    drawer.normalView = options.normal ? info.viewMatrix : null;
    drawer.draw(items, info.viewProjMatrix, style);
  }
}
