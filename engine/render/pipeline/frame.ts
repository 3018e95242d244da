import type { CommonPasses } from "../commonPasses";
import type { RenderInfo } from "../frame/renderInfo";
import type { RenderRequest } from "../frame/renderRequest";
import type { RenderTarget2DArray, RenderTargetBase } from "../gl/renderTargets";
import type { WebGLContext } from "../gl/webglContext";
import { ClearDepthPass } from "../passes/depth/clearDepthPass";
import { RenormalizationShader } from "../passes/effects/renormalizationShader";
import { SSRPass } from "../passes/reflections/ssrPass";
import { HBAOPass } from "../passes/shadows/hbaoPass";
import { ShadowMapPass } from "../passes/shadows/shadowMapPass";
import { SoftShadowsPass } from "../passes/shadows/softShadowsPass";
import { SplatStage } from "../passes/splats/splatStage";
import type { GlRenderScene } from "../scene/glRenderScene";
import type { FrameBufferSet } from "./frameBufferSet";
import { OcclusionTest } from "./probes/occlusionTest";
import { PointVisibilityTest } from "./probes/pointVisibilityTest";

/** The passes that only WebGL 2 has. */
export function createPipelinePasses(webGL: WebGLContext, common: CommonPasses, requestRender: () => void) {
  return {
    visibilityTest: new PointVisibilityTest(webGL),
    shadowMapPass: new ShadowMapPass(webGL),
    occlusionTest: new OcclusionTest(webGL),
    clearShader: new ClearDepthPass(webGL),
    renormalizationShader: new RenormalizationShader(webGL),
    hbao: new HBAOPass(webGL),
    ssrPass: new SSRPass(webGL),
    softShadows: new SoftShadowsPass(webGL),
    splats: new SplatStage(webGL, common.overlays.pointSpriteShader, requestRender),
  };
}

/** One render call of the WebGL 2 renderer, prepared for drawing. */
export interface Frame {
  readonly webGL: WebGLContext;
  readonly passes: CommonPasses & Readonly<ReturnType<typeof createPipelinePasses>>;
  readonly request: RenderRequest;
  readonly scene: GlRenderScene;
  readonly info: RenderInfo;
  readonly flags: FrameFlags;
  readonly targets: FrameBufferSet;
  readonly shadowMapsRT: RenderTarget2DArray;
}

type SetTargetName = {
  [Name in keyof FrameBufferSet]: FrameBufferSet[Name] extends RenderTargetBase ? Name : never;
}[keyof FrameBufferSet];
export type TargetName = SetTargetName | "transparentLayers" | "shadowMapsRT" | "canvas";

/** A step of the frame. */
export interface FramePass {
  readonly name: string;
  /** What it takes from earlier passes or from the previous frame. */
  readonly reads: readonly TargetName[];
  /** What it leaves for later ones. */
  readonly writes: readonly TargetName[];
  /** What it overwrites along the way. */
  readonly scratch?: readonly TargetName[];
  /** Without this, it runs in every frame. */
  when?(frame: Frame): boolean;
  draw(frame: Frame): void;
}

export type FrameFlags = Readonly<ReturnType<typeof getFrameFlags>>;

/** The scene has been sorted. */
export function getFrameFlags(
  { scene, settings, viewport }: RenderRequest,
  info: RenderInfo,
  device: { readonly useQueries: boolean; readonly msaaAvailable: boolean },
) {
  const { pcssSettings, ssaoSettings, ssrSettings, msaaSettings } = settings.twoRendererSettings;
  const hasAny = (...lists: readonly unknown[][]) => lists.some((list) => list.length > 0);
  const transparentSubsurface = hasAny(
    scene.transparentTrianglePBRSSS,
    scene.transparentClippingPlanesPBRSSS,
  );
  return {
    depthOfField: viewport.dofEnabled,
    halfResDepthOfField: viewport.dofEnabled && !info.staticScene,
    /** Opaque surfaces are blended over the background, instead of leaving it the uncovered pixels. */
    backgroundFirst: info.fadingDensity > 0 || scene.shadowCatcher,
    softShadows: pcssSettings.isUsed(),
    ambientOcclusion: ssaoSettings.isUsed(),
    reflections: ssrSettings.isUsed(),
    refraction: hasAny(scene.refractionTrianglePBR),
    opaqueSubsurface: hasAny(scene.opaqueTrianglePBRSSS, scene.opaqueClippingPlanesPBRSSS),
    transparentSubsurface,
    transparency:
      transparentSubsurface || hasAny(scene.transparentTrianglePBR, scene.transparentClippingPlanesPBR),
    depthPeeling: info.orderIndependentTransparency,
    multisampling: device.msaaAvailable && msaaSettings.isUsed() && msaaSettings.samples > 0,
    bloom: settings.postprocessOptions.bloom.isUsed(),
    /** Transparent layers are counted with queries, not by comparing depth images. */
    useQueries: device.useQueries,
  };
}
