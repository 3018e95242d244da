/*
 * Builds one set of render passes on a single WebGL context and derives the type of the set from
 * the function that builds it. A renderer takes its passes from this object, so a pass added to
 * the returned literal reaches the type without another declaration. Only the overlays and the
 * picking targets also need the shared render resources.
 */
import type { WebGLContext } from "./gl/webglContext";
import { BackgroundPass } from "./passes/background/backgroundPass";
import { DepthPass } from "./passes/depth/depthPass";
import { DepthOfFieldPass } from "./passes/depthOfField/depthOfFieldPass";
import { BloomPass } from "./passes/effects/bloomPass";
import { BlurPass } from "./passes/effects/blurPass";
import { PostProcessPass } from "./passes/effects/postProcessPass";
import { OverlayPasses } from "./passes/overlays/overlayPasses";
import { ColorPassPBR } from "./passes/shading/colorPassPbr";
import { SubsurfaceScatteringPass } from "./passes/subsurface/subsurfaceScatteringPass";
import { BakedShadowCatcherPass } from "./passes/surfaces/bakedShadowCatcherPass";
import { PassthroughPass } from "./passes/surfaces/passthroughPass";
import { PickingTargets } from "./picking/pickingTargets";
import type { RenderResources } from "./resources/renderResources";

/** The passes that both renderers draw with. */
export function createCommonShaders(webGL: WebGLContext, resources: RenderResources) {
  // Created ahead of the literal because the overlays take the same instance that the set offers
  // as `depthPass`.
  const depthPass = new DepthPass(webGL);
  return {
    background: new BackgroundPass(webGL),
    passthrough: new PassthroughPass(webGL),
    depthPass,
    colorPassPBR: new ColorPassPBR(webGL),
    blur: new BlurPass(webGL),
    postProcess: new PostProcessPass(webGL),
    subsurfaceScattering: new SubsurfaceScatteringPass(webGL),
    depthOfField: new DepthOfFieldPass(webGL),
    bloom: new BloomPass(webGL),
    bakedShadowCatcher: new BakedShadowCatcherPass(webGL),
    overlays: new OverlayPasses(webGL, resources, depthPass),
    picking: new PickingTargets(webGL, resources),
  };
}

/**
 * `Readonly` keeps the members from being replaced; the passes themselves can still change their
 * state.
 */
export type CommonPasses = Readonly<ReturnType<typeof createCommonShaders>>;
