/*
 * Draws a frame on WebGL 1 in a fixed order: opaque surfaces, the transparent layer, overlays and
 * outlines, bloom, and last the output. The image grows in `mainRT`, while the steps hand each
 * other intermediate results through the other targets of the set. Those targets are reused within
 * a frame: `temp1RT` holds shaded subsurface surfaces, then the bloom extract, and finally the
 * image to read back. A step that moves must therefore not overwrite what a later one still reads.
 */
import { BackgroundType } from "../../materials/environment/bgOptions";
import { compileColorShaders } from "../frame/colorShaders";
import { RenderInfo } from "../frame/renderInfo";
import type { RenderRequest } from "../frame/renderRequest";
import { bindRenderTarget } from "../gl/framebuffers";
import type { RenderTarget2D } from "../gl/renderTargets";
import { BlurDirection } from "../passes/effects/blurPass";
import { RendererBase } from "../rendererBase";
import type { GlRenderScene } from "../scene/glRenderScene";
import { FallbackFramebufferSet } from "./fallbackFramebufferSet";

type Targets = FallbackFramebufferSet;

/**
 * The renderer for devices without WebGL 2 or float targets. It has one transparent layer, and no shadows, screen-space
 * effects, depth of field, anti-aliasing, caps on clipping planes or splats.
 */
export class FallbackRenderer extends RendererBase<Targets> {
  constructor(gl: WebGLRenderingContext, requestRender: () => void) {
    super(gl, requestRender, FallbackFramebufferSet);
  }

  render(request: RenderRequest): void {
    const { passes, resources } = this;
    const targets = this.beginFrame(request);
    targets.currentFrame++;
    // Comes before the scene is prepared and the shaders are chosen, so that both see the final
    // light lists.
    simplifyLights(request.scene, resources.no_lights_mode);
    const bounds = this.prepareScene(request);
    // The scene is drawn without the XR view, which only `renderOutput` takes from the request.
    // The targets serve as the history, and keep the matrices of the previous frame until the end
    // of this method.
    const info = new RenderInfo(resources, { ...request, xrView: null }, { bounds, history: targets });
    compileColorShaders(passes.colorPassPBR, info, this.getShadowResolution());

    this.renderOpaque(info, targets);
    this.renderTransparent(info, targets);
    bindRenderTarget(targets.mainRT, targets.depthRB);
    passes.overlays.renderFrame(info);
    passes.overlays.renderOutlines(info, request.outlines ?? [], request.viewport.canvasSize, targets.mainRT);
    if (info.settings.postprocessOptions.bloom.isUsed()) this.renderBloom(info, targets);
    if (request.toReadback || request.toScreen) this.renderOutput(request, info, targets);

    // Stored only after all drawing, since until then the passes may need the matrices of the
    // frame before.
    targets.oldViewMatrix.copy(info.viewMatrix);
    targets.oldProjMatrix.copy(info.projMatrix);
  }

  getTransparentLayerCount(): number {
    return 1;
  }

  /**
   * `compileColorShaders` takes 0 to mean that there are no shadow maps, and then avoids dividing
   * by it.
   */
  getShadowResolution(): number {
    return 0;
  }

  /**
   * Lays down the depth of all opaque items first, then colours them against that same depth
   * buffer.
   */
  private renderOpaque(info: RenderInfo, targets: Targets): void {
    const { depthPass, colorPassPBR, background, bakedShadowCatcher } = this.passes;
    const {
      opaqueTrianglePBR: plain,
      opaqueTrianglePBRSSS: subsurface,
      opaqueTriangleBakedShadowCatchers,
    } = info.scene;
    const { mainRT, depthRB } = targets;
    bindRenderTarget(targets.depthSSSOpaqueRT, depthRB);
    // The only clear of `depthRB` in a frame. The passes after this one bind the buffer again and
    // rely on the depth it holds. In the texture, alpha 0 leaves the empty pixels without a
    // subsurface index.
    this.webGL.state.clearColorAndDepth(1, 1, 1, 0);
    for (const items of [plain, subsurface, opaqueTriangleBakedShadowCatchers]) depthPass.render(items, info);

    // Fading surfaces and shadow catchers blend with the background; otherwise it fills only what they leave.
    const backgroundFirst = info.fadingDensity > 0 || info.scene.shadowCatcher;
    const blending = { blend: backgroundFirst, alphaMultiplier: backgroundFirst ? 1 : 0 };
    bindRenderTarget(mainRT, depthRB);
    if (backgroundFirst) background.render(info, false);
    colorPassPBR.render(plain, info, {}, blending);
    bakedShadowCatcher.render(info);
    // These surfaces are shaded into a target of their own, because scattering reads them as a
    // texture while it writes to the image. Afterwards the image is bound again for the
    // background.
    if (subsurface.length > 0) {
      bindRenderTarget(targets.temp1RT, depthRB);
      colorPassPBR.render(subsurface, info, {}, { alphaMultiplier: 1 });
      this.scatter(info, targets, targets.depthSSSOpaqueRT, blending);
      bindRenderTarget(mainRT, depthRB);
    }
    if (!backgroundFirst) background.render(info, true);
  }

  private renderTransparent(info: RenderInfo, targets: Targets): void {
    const { state } = this.webGL;
    const { depthPass, colorPassPBR } = this.passes;
    const {
      transparentTrianglePBR: plain,
      transparentTrianglePBRSSS: subsurface,
      refractionTrianglePBR: refracting,
    } = info.scene;
    const { mainRT, depthRB, depthSSSTransparentRT: depth } = targets;
    // Only items of these two lists get coloured here. The refracting list just decides whether
    // the extra inputs are prepared.
    if (plain.length + subsurface.length === 0) return;

    bindRenderTarget(depth, depthRB);
    // Clears the colour alone. The opaque depth stays, so transparent surfaces behind it remain
    // hidden, and the nearest transparent one then adds its own depth, which leaves a single
    // layer.
    state.clearColor(0, 0, 0, 0);
    for (const items of [plain, subsurface]) depthPass.render(items, info, { alphaCutoff: true });
    if (refracting.length > 0) {
      // Has to happen before anything transparent reaches `mainRT`: refraction shows the opaque
      // scene, and a target can't be sampled while it is drawn to.
      this.renderBlurredTexture(mainRT, targets);
      // The back faces use the spare depth buffer, since `depthRB` is still needed for the colour
      // pass.
      bindRenderTarget(targets.temp2RT, targets.tempRB);
      state.clearColorAndDepth(1, 1, 1, 0);
      depthPass.renderRefractionBackfaces(refracting, info);
    }

    // Without refracting items the first two hold whatever was last drawn to them. The highest
    // level equals the number of blurred copies, because level 0 is the sharp image.
    const inputs = {
      refractionBackFaceDepth: targets.temp2RT,
      reflectionRefractionColor: targets.mipmapRT,
      reflectionRefractionDepth: targets.depthSSSOpaqueRT,
      maxRefractionLod: targets.blurLevels.length,
    };
    bindRenderTarget(mainRT, depthRB);
    colorPassPBR.render(plain, info, inputs, { transparent: true, blend: true, alphaMultiplier: 1 });
    if (subsurface.length === 0) return;
    bindRenderTarget(targets.temp1RT, depthRB);
    colorPassPBR.render(subsurface, info, inputs, { transparent: true, alphaMultiplier: 1 });
    // Overwrites `temp2RT`, which held the back faces, so it must follow the last colour pass that
    // reads them.
    this.scatter(info, targets, depth, { blend: true, alphaMultiplier: 1 });
  }

  /** From the shaded surfaces in `temp1RT` into the image. */
  private scatter(
    info: RenderInfo,
    targets: Targets,
    depth: RenderTarget2D,
    blending: { blend: boolean; alphaMultiplier: number },
  ): void {
    const { temp1RT: source, temp2RT: temp1, temp3RT: temp2, mainRT: destination } = targets;
    this.passes.subsurfaceScattering.render(info, {
      source,
      depth,
      index: null,
      temp1,
      temp2,
      destination,
      ...blending,
    });
  }

  private renderBloom(info: RenderInfo, targets: Targets): void {
    // From here on `temp1RT` and the atlas are free, as subsurface scattering and refraction are
    // done with them. The extract is blurred in the atlas and added to the image.
    this.passes.bloom.renderExtract(info, targets.mainRT, targets.temp1RT);
    this.renderBlurredTexture(targets.temp1RT, targets);
    this.passes.bloom.renderCombine(info, targets.mipmapRT, targets.mainRT);
  }

  private renderOutput(request: RenderRequest, info: RenderInfo, targets: Targets): void {
    // The bloom is null because `renderBloom` has already combined it with the source.
    this.passes.postProcess.render({
      source: targets.mainRT,
      bloom: null,
      prepassTarget: targets.temp2RT,
      output: request.toReadback ? targets.readbackRT : null,
      external: request.xrView ?? null,
      options: info.settings.postprocessOptions,
      fxaa: false,
      resolution: info.resolution,
      canvasSize: request.viewport.canvasSize,
      transparentBackground: info.backgroundType === BackgroundType.NONE,
      premultiplied: request.premultipliedAlpha ?? false,
      additive: false,
    });
  }

  /** Fills the atlas with an image and, above it, its ever smaller and more blurred copies. */
  private renderBlurredTexture(source: RenderTarget2D, { mipmapRT: atlas, blurLevels }: Targets): void {
    // For an image of 256 x 128 the atlas is 256 x 256. The image takes the rows from 0, and the
    // five copies, 64, 32, 16, 8 and 4 rows high, start at 128, 192, 224, 240 and 248.
    const { gl, state } = this.webGL;
    let y = 0;
    const append = (image: RenderTarget2D) => {
      // The copy reads from the bound framebuffer, so the image has to be the current target.
      bindRenderTarget(image);
      state.editTexture(atlas.getOrCreateTexture());
      // The levels of a very flat image stay one row high, and so outgrow the atlas.
      if (y + image.height <= atlas.height)
        gl.copyTexSubImage2D(gl.TEXTURE_2D, 0, 0, y, 0, 0, image.width, image.height);
      y += image.height;
    };
    // An image of 8192 x 1 has an atlas of two rows: it fills the first, its first copy the
    // second, and the other four copies are left out.
    append(source);
    blurLevels.forEach(({ horizontal, vertical }, level) => {
      bindRenderTarget(horizontal);
      // Each level starts from the finished level before it. At level 0 there is none, so the
      // index -1 yields undefined and the source is used.
      this.passes.blur.render(blurLevels[level - 1]?.vertical ?? source, level, BlurDirection.Horizontal);
      bindRenderTarget(vertical);
      this.passes.blur.render(horizontal, level + 1, BlurDirection.Vertical);
      append(vertical);
    });
  }
}

/** Lights lose their shadows; on the weakest devices they go altogether. */
function simplifyLights(scene: GlRenderScene, dropAll: boolean): void {
  // Works on the scene's own arrays. `splice(0)` empties the shadowed list while it returns its
  // lights, so a second call with the same scene adds no light twice.
  const simplify = <Light>(plain: Light[], shadowed: Light[]) => {
    plain.push(...shadowed.splice(0));
    if (dropAll) plain.length = 0;
  };
  simplify(scene.directionalLights, scene.shadowsDirectionalLights);
  simplify(scene.rectangleLights, scene.shadowsRectangleLights);
  simplify(scene.sphereLights, scene.shadowsSphereLights);
  simplify(scene.spotLights, scene.shadowsSpotLights);
}
