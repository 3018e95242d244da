/*
 * Softens light inside chosen materials with three full-screen draws. The first takes light from
 * `source` into `temp1`, the second blurs that into `temp2` with the help of depth, and the third
 * combines the blur with `source` in `destination`. Ahead of them, `render` settles the array and
 * loop sizes of the shaders and packs the scene's materials into two arrays that follow the order
 * of the scene's list.
 */
import type { MaterialPBR } from "../../../materials/materialPbr";
import type { RenderInfo } from "../../frame/renderInfo";
import { BLEND, type DrawState, NO_TESTS } from "../../gl/drawState";
import { bindRenderTarget } from "../../gl/framebuffers";
import type { RenderTarget2D } from "../../gl/renderTargets";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { Uniform } from "../../gl/uniform";
import type { WebGLContext } from "../../gl/webglContext";
import { NO_DEFINES, toLoopCount } from "../defines";
import { fillTarget } from "../fillTarget";
import SSS_BLUR_FRAGMENT_SHADER from "./sssBlur.frag.glsl?raw";
import SSS_COMBINE_FRAGMENT_SHADER from "./sssCombine.frag.glsl?raw";
import sssCommon from "./sssCommon.glsl?raw";
import SSS_EXTRACT_FRAGMENT_SHADER from "./sssExtract.frag.glsl?raw";

/** The index has 8 bits, and 0 means no material. */
const SSS_MAX_MATERIALS_WEBGL2 = 255;
const SSS_MAX_MATERIALS_WEBGL1 = 32;
/** What the blur needs besides one vector for each material. */
const OTHER_UNIFORM_VECTORS = 16;
/** At the distance of one radius, a channel of the subsurface colour has fallen to this power of itself. */
const TRANSFORM_POW = 4.4;

const BLENDED: DrawState = { blend: BLEND.over };

export interface SubsurfaceTargets {
  /** Diffuse and specular light in a checkerboard, from the colour pass. */
  readonly source: RenderTarget2D;
  readonly depth: RenderTarget2D;
  /** The material indices. Null on WebGL 1, where they are in the alpha of `depth`. */
  readonly index: RenderTarget2D | null;
  /**
   * Must differ from `temp2`: the blur samples this one while it draws into the other, and WebGL
   * refuses to sample a texture that is being drawn to.
   */
  readonly temp1: RenderTarget2D;
  readonly temp2: RenderTarget2D;
  /** Keeps its pixels where there is no subsurface item. */
  readonly destination: RenderTarget2D;
  readonly blend: boolean;
  readonly alphaMultiplier: number;
}

/** Blurs and tints the diffuse light of materials that light travels through. */
export class SubsurfaceScatteringPass {
  private readonly extract;
  private readonly blur;
  private readonly combine;
  private readonly blurDefines = { MAX_MATERIALS: 4, SAMPLE_COUNT: 20, ORTHOGRAPHIC: false };
  private readonly combineDefines = { MAX_MATERIALS: 4 };
  private samples = 20;
  private samplesOnStatic = 20;
  /**
   * Four numbers for each material: three falloff rates, then the radius. Entries are overwritten
   * in place, so the array keeps its length when the list gets shorter.
   */
  private readonly colorRadius: number[] = [];
  private readonly strength: number[] = [];

  constructor(private readonly webGL: WebGLContext) {
    const chunks = { sssCommon };
    this.extract = new ShaderVariants(webGL, {
      fragment: SSS_EXTRACT_FRAGMENT_SHADER,
      uniforms: ["sSourceTexture", "sIndexTexture", "uInvResolution_temporalOffset"],
      chunks,
    });
    this.blur = new ShaderVariants(webGL, {
      fragment: SSS_BLUR_FRAGMENT_SHADER,
      uniforms: [
        "sDiffuseTexture",
        "sDepthTexture",
        "uProjectionMatrix",
        "uInvResolution_temporalOffset",
        "uColor_radius",
      ],
      chunks,
    });
    this.combine = new ShaderVariants(webGL, {
      fragment: SSS_COMBINE_FRAGMENT_SHADER,
      uniforms: [
        "sSourceTexture",
        "uSSSTexture",
        "uInvResolution_temporalOffset",
        "uStrength",
        "uAlphaMultiplier",
      ],
      chunks,
    });
  }

  render(info: RenderInfo, targets: SubsurfaceTargets): void {
    const { webGL } = this;
    const nearest = webGL.samplers.samplerNearestClampNoMips;
    // Has to come before the first use of the blur and combine programs, because it may dispose of
    // them and change the defines that select them.
    this.updateDefines(info);
    this.packMaterials(info.scene.subsurfaceMaterials);

    const extract = this.extract.use(NO_DEFINES);
    extract.sSourceTexture.bind(targets.source, nearest);
    // Indices must be read without filtering: a mean of 2 and 4 would name material 3, which is
    // neither.
    extract.sIndexTexture.bind(targets.index ?? targets.depth, nearest);
    setGrid(extract.uInvResolution_temporalOffset, info);
    fillTarget(webGL, targets.temp1);

    const blur = this.blur.use(this.blurDefines);
    blur.sDiffuseTexture.bind(targets.temp1, nearest);
    blur.sDepthTexture.bind(targets.depth);
    blur.uProjectionMatrix.setMatrix(info.projMatrix);
    blur.uColor_radius.setArray(this.colorRadius);
    setGrid(blur.uInvResolution_temporalOffset, info);
    fillTarget(webGL, targets.temp2);

    const combine = this.combine.use(this.combineDefines);
    combine.sSourceTexture.bind(targets.source, nearest);
    combine.uSSSTexture.bind(targets.temp2, nearest);
    combine.uStrength.setArray(this.strength);
    combine.uAlphaMultiplier.set(targets.alphaMultiplier);
    setGrid(combine.uInvResolution_temporalOffset, info);
    bindRenderTarget(targets.destination);
    webGL.state.apply(targets.blend ? BLENDED : NO_TESTS);
    webGL.drawFullscreen();
  }

  dispose(): void {
    this.extract.dispose();
    this.blur.dispose();
    this.combine.dispose();
  }

  /** Drops the programs when the sample counts have changed or the materials have outgrown them. */
  private updateDefines(info: RenderInfo): void {
    const { blurDefines } = this;
    const settings = info.settings.twoRendererSettings.sssSettings;
    const samples = toLoopCount(settings.samples);
    const samplesOnStatic = toLoopCount(settings.samplesOnStatic);
    // On WebGL 2 the uniform budget may set the limit: 224 vectors leave room for 224 - 16 = 208
    // materials, while 1024 vectors stop at 255.
    const limit = this.webGL.gl2
      ? Math.min(SSS_MAX_MATERIALS_WEBGL2, this.webGL.gl_maxFragmentUniformVectors - OTHER_UNIFORM_VECTORS)
      : SSS_MAX_MATERIALS_WEBGL1;
    // At least 1, since GLSL has no arrays of length zero.
    const needed = Math.min(Math.max(info.scene.subsurfaceMaterials.length, 1), limit);
    // Spare room is kept: going from 4 to 6 materials rebuilds the programs, going back to 3 does
    // not. When a sample count changes they are rebuilt anyway, and the size may then shrink.
    if (
      needed > blurDefines.MAX_MATERIALS ||
      samples !== this.samples ||
      samplesOnStatic !== this.samplesOnStatic
    ) {
      this.blur.dispose();
      this.combine.dispose();
      this.samples = samples;
      this.samplesOnStatic = samplesOnStatic;
      blurDefines.MAX_MATERIALS = needed;
      this.combineDefines.MAX_MATERIALS = needed;
    }
    // Stays outside the condition, so a scene that stops or starts moving selects another variant
    // without disposing of any.
    blurDefines.SAMPLE_COUNT = info.staticScene ? samplesOnStatic : samples;
    blurDefines.ORTHOGRAPHIC = info.orthographic;
  }

  private packMaterials(materials: readonly MaterialPBR[]): void {
    for (let i = 0; i < materials.length; i++) {
      const { subsurfaceColor, subsurfaceRadius, subsurface } = materials[i];
      for (let channel = 0; channel < 3; channel++) {
        // The negative logarithm gives the rate k for which exp(-k) remains at one radius. A
        // channel of 0.5 leaves 0.5 ** 4.4 = 0.047, so k is 3.05; a channel of 1 gives 0. The
        // floor keeps a black channel finite, at about 69.
        const remaining = Math.max(subsurfaceColor.getComponent(channel) ** TRANSFORM_POW, 1e-30);
        this.colorRadius[4 * i + channel] = -Math.log(remaining);
      }
      this.colorRadius[4 * i + 3] = subsurfaceRadius;
      this.strength[i] = subsurface;
    }
  }
}

/** The size of a pixel and the phase of the checkerboard. */
function setGrid(uniform: Uniform, info: RenderInfo): void {
  uniform.set(info.pixelSize.x, info.pixelSize.y, info.temporalOffset);
}
