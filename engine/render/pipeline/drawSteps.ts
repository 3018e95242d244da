import { bindDepthTarget, bindRenderTarget, bindRenderTargetPair, blitColor } from "../gl/framebuffers";
import type { RenderTarget2D } from "../gl/renderTargets";
import type { DepthOptions } from "../passes/depth/depthPass";
import { BlurDirection } from "../passes/effects/blurPass";
import type { ColorPassInputs, ColorPassOptions } from "../passes/shading/colorPassPbr";
import type { RenderClippingPlane } from "../scene/clippingPlanes";
import type { GlRenderScene } from "../scene/glRenderScene";
import type { RenderTrianglesItemPBR } from "../scene/renderItems";
import type { Frame } from "./frame";

// The steps that several passes of the frame share.

/** Items, and the clipping planes whose caps are drawn like them. */
export interface Surfaces {
  readonly items: readonly RenderTrianglesItemPBR[];
  readonly planes: readonly RenderClippingPlane[];
}

/** The surfaces without and with subsurface scattering. */
export type SurfacePair = readonly [plain: Surfaces, subsurface: Surfaces];

export function getOpaque(scene: GlRenderScene): SurfacePair {
  return [
    { items: scene.opaqueTrianglePBR, planes: scene.opaqueClippingPlanesPBR },
    { items: scene.opaqueTrianglePBRSSS, planes: scene.opaqueClippingPlanesPBRSSS },
  ];
}

export function getTransparent(scene: GlRenderScene): SurfacePair {
  return [
    { items: scene.transparentTrianglePBR, planes: scene.transparentClippingPlanesPBR },
    { items: scene.transparentTrianglePBRSSS, planes: scene.transparentClippingPlanesPBRSSS },
  ];
}

/** Marks in the stencil buffer where the plane's cap shows. `normal` says that a colour target is bound. */
export function drawMask({ webGL, passes, info }: Frame, plane: RenderClippingPlane, normal = false): void {
  webGL.state.setColorWrite(false);
  passes.depthPass.renderClippingPlaneMask(plane, info, normal);
  webGL.state.setColorWrite(true);
}

/** Draws the depth of all items and then of all caps, into the bound target. */
export function drawDepth(frame: Frame, groups: readonly Surfaces[], options: DepthOptions = {}): void {
  const { passes, info } = frame;
  for (const { items } of groups) passes.depthPass.render(items, info, options);
  for (const { planes } of groups) {
    for (const plane of planes) {
      drawMask(frame, plane, options.normal);
      passes.depthPass.render([plane.itemPBR], info, { ...options, stencil: true });
    }
  }
}

/** The same where the bound colour target has to stay as it is. */
export function drawDepthOnly(
  { webGL, passes, info }: Frame,
  { items, planes }: Surfaces,
  alphaCutoff = false,
): void {
  webGL.state.setColorWrite(false);
  passes.depthPass.render(items, info, { normal: true, alphaCutoff });
  for (const plane of planes) {
    passes.depthPass.renderClippingPlaneMask(plane, info, true);
    passes.depthPass.render([plane.itemPBR], info, { normal: true, alphaCutoff, stencil: true });
  }
  webGL.state.setColorWrite(true);
}

/** Shades items and caps into the bound target. */
export function drawColor(
  frame: Frame,
  surfaces: Surfaces,
  inputs: ColorPassInputs,
  options: ColorPassOptions,
): void {
  const { passes, info } = frame;
  passes.colorPassPBR.render(surfaces.items, info, inputs, options);
  for (const plane of surfaces.planes) {
    drawMask(frame, plane, true);
    passes.colorPassPBR.render([plane.itemPBR], info, inputs, { ...options, clippingPlaneCaps: true });
  }
}

export interface SubsurfaceDraw {
  readonly inputs: ColorPassInputs;
  readonly options: ColorPassOptions;
  readonly depth: RenderTarget2D;
  /** Takes the shaded surfaces before their light is scattered. */
  readonly source: RenderTarget2D;
  readonly destination: RenderTarget2D;
  readonly blend: boolean;
  readonly alphaMultiplier: number;
  /** A free HDR target; `hdrMips2RT` by default. */
  readonly scratch?: RenderTarget2D;
}

/** Shades surfaces with subsurface scattering. Leaves the destination bound, without depth. */
export function drawSubsurface(frame: Frame, surfaces: Surfaces, draw: SubsurfaceDraw): void {
  const { r1RT: index, hdrMips1RT: temp1 } = frame.targets;
  const temp2 = draw.scratch ?? frame.targets.hdrMips2RT;
  clearTarget(index);
  bindRenderTargetPair(draw.source, index, draw.depth);
  drawColor(frame, surfaces, draw.inputs, draw.options);
  frame.passes.subsurfaceScattering.render(frame.info, { ...draw, index, temp1, temp2 });
}

export interface ReflectionDraw {
  readonly depth: RenderTarget2D;
  /** What the rays are traced through. */
  readonly scene: { readonly depth: RenderTarget2D; readonly color: RenderTarget2D };
  /** A free HDR target, which then changes places with the history. */
  readonly trace: "hdr1RT" | "hdr2RT";
  readonly history: "ssrOpaqueRT" | "ssrTransparentRT";
  readonly oldDepth: RenderTarget2D;
}

/** Traces and denoises the reflections of surfaces whose depth has been drawn, and leaves them in the history target. */
export function drawReflections(frame: Frame, groups: SurfacePair, draw: ReflectionDraw): void {
  const { webGL, passes, info, targets } = frame;
  const { depth, oldDepth } = draw;
  const color = targets[draw.trace];
  bindRenderTargetPair(color, targets.rgbaRT, depth);
  webGL.state.clearColor(0, 0, 0, 0);
  for (const { items } of groups) passes.ssrPass.render(items, info, draw.scene);
  for (const plane of groups.flatMap(({ planes }) => planes)) {
    bindDepthTarget(depth);
    drawMask(frame, plane);
    bindRenderTargetPair(color, targets.rgbaRT, depth);
    passes.ssrPass.render([plane.itemPBR], info, { ...draw.scene, clipped: true });
  }
  passes.ssrPass.denoiser(info, {
    color,
    normalRoughness: targets.rgbaRT,
    depth,
    oldDepth,
    history: targets[draw.history],
    mean: targets.ssrHelper1RT,
    deviation: targets.ssrHelper2RT,
    spatial: targets.hdrMips1RT,
  });
  targets.swap(draw.trace, draw.history);
}

/** Makes the soft-shadow layers describe the surfaces of a half-resolution depth. */
export function renderSoftShadows(frame: Frame, depth: RenderTarget2D, normals: RenderTarget2D): void {
  const { r1HalfResRT: scratch1, r2HalfResRT: scratch2, softShadowsRT: softShadows } = frame.targets;
  const shadowMaps = frame.shadowMapsRT;
  frame.passes.softShadows.render(frame.info, {
    shadowMaps,
    depth,
    normals,
    scratch1,
    scratch2,
    softShadows,
  });
}

export interface DepthOfFieldDraw {
  readonly image: RenderTarget2D;
  readonly depth: RenderTarget2D;
  readonly halfResDepth: RenderTarget2D;
  readonly destination: RenderTarget2D;
  readonly blend: boolean;
}

export function drawDepthOfField({ passes, info, flags, targets }: Frame, draw: DepthOfFieldDraw): void {
  const circles = flags.halfResDepthOfField
    ? { depth: draw.halfResDepth, coc1: targets.r1HalfResRT, coc2: targets.r2HalfResRT }
    : { coc1: targets.r1RT, coc2: targets.r2RT };
  passes.depthOfField.render(info, { ...draw, ...circles, blur: targets.hdrMips1RT });
}

/** Applies depth of field to the image so far, by the opaque depth. */
export function blurImageByDepth(frame: Frame): void {
  const {
    hdr1RT: image,
    hdr2RT: destination,
    newDepthRT: depth,
    newDepthHalfResRT: halfResDepth,
  } = frame.targets;
  drawDepthOfField(frame, { image, depth, halfResDepth, destination, blend: false });
  frame.targets.swap("hdr1RT", "hdr2RT");
}

/** Fills a mip chain in which each level is a blurred, halved copy of the one before. */
export function renderBlurredTexture(
  frame: Frame,
  source: RenderTarget2D,
  destination: RenderTarget2D,
): void {
  const { webGL, passes } = frame;
  const scratch = frame.targets.hdrMips1RT;
  blitColor(source, destination);
  for (let level = 1; level < destination.mipmapCount; level++) {
    bindRenderTarget(scratch, null, level);
    webGL.invalidate("color");
    passes.blur.render(destination, level - 1, BlurDirection.Horizontal);
    bindRenderTarget(destination, null, level); // not invalidated: some drivers would discard the levels before
    passes.blur.render(scratch, level, BlurDirection.Vertical);
  }
}

/** Keeps the image so far for transparent surfaces to look through; rough refraction needs it blurred too. */
export function copyImage(frame: Frame, destination: RenderTarget2D): void {
  if (frame.flags.refraction) renderBlurredTexture(frame, frame.targets.hdr1RT, destination);
  else blitColor(frame.targets.hdr1RT, destination);
}

export function clearTarget(target: RenderTarget2D): void {
  bindRenderTarget(target);
  target.webGL.state.clearColor(0, 0, 0, 0);
}

/** Both leave the target bound. */
export function clearDepth(target: RenderTarget2D): void {
  bindDepthTarget(target);
  target.webGL.state.clearDepth();
}

export function copyDepth({ passes }: Frame, source: RenderTarget2D, destination: RenderTarget2D): void {
  bindDepthTarget(destination);
  passes.passthrough.render({ depth: source });
}
