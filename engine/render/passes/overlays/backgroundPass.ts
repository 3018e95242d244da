/*
 * Draws one fullscreen triangle whose shader variant follows from the type of the frame's
 * background. `render` selects the variant first, because that yields the uniforms which the
 * helpers then fill, and sets the draw state last. The pass binds no target itself, so the caller
 * decides where the background goes and whether the depth there may mask it.
 */
import { OBJECT_FIT } from "../../../core/enums";
import type { Color } from "../../../core/math";
import { BackgroundType } from "../../../materials/bgOptions";
import { FULLSCREEN_VERTEX_SHADER_FAR } from "../../../shaders/fullscreen";
import type { RenderBackgroundHDR, RenderBackgroundImage } from "../../frame/renderBackground";
import type { RenderInfo } from "../../frame/renderInfo";
import { type DrawState, NO_TESTS } from "../../gl/drawState";
import type { Uniforms } from "../../gl/shaderProgram";
import { ShaderVariants } from "../../gl/shaderVariants";
import { gammaToLinear, setUvTransformUniform } from "../../gl/uniformHelpers";
import type { WebGLContext } from "../../gl/webglContext";
import fragment from "./background.frag.glsl?raw";

const UNIFORMS = [
  "uColor",
  "sSourceTexture",
  "uFit",
  "uUvTransformR0",
  "uUvTransformR1",
  "uProjectionMatrix",
  "uViewMatrix",
  "uRotationMatrix",
  "uMaxIntensity",
  "uIntensity",
  "uCameraPosition",
  "uGroundSize",
] as const;
type Name = (typeof UNIFORMS)[number];

/**
 * The triangle lies on the far plane, so it needs "lequal" to pass where the depth is still at its
 * cleared value of 1. Writing depth would gain nothing there.
 */
const BEHIND_SURFACES: DrawState = { depthTest: "lequal", depthWrite: false };

/** Fills the bound target with nothing, a colour, an image or the environment. */
export class BackgroundPass {
  private readonly shader: ShaderVariants<Name>;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, {
      vertex: FULLSCREEN_VERTEX_SHADER_FAR,
      fragment,
      uniforms: UNIFORMS,
    });
  }

  /** With the depth test, only the pixels without a surface. */
  render(info: RenderInfo, depthTest: boolean): void {
    const { background } = info;
    const isEnvironment = background.type === BackgroundType.HDR_ENVIRONMENT;
    // The projected ground is a variant of the environment, so the flag is tied to that type.
    const uniforms = this.shader.use({
      IMAGE: background.type === BackgroundType.IMAGE,
      ENVIRONMENT: isEnvironment,
      PROJECTED_GROUND: isEnvironment && background.projected,
    });
    // The fourth value of uColor works against the habit of alpha: 1 stands for no background,
    // which leaves the pixels transparent, and 0 for an opaque colour.
    if (isEnvironment) bindEnvironment(uniforms, background, info);
    else if (background.type === BackgroundType.NONE) uniforms.uColor.set(0, 0, 0, 1);
    else setColor(uniforms, background.color);
    // An image has been through the last branch above as well, so its variant gets the background
    // colour along with the texture.
    if (background.type === BackgroundType.IMAGE) this.bindImage(uniforms, background, info);
    this.webGL.state.apply(depthTest ? BEHIND_SURFACES : NO_TESTS);
    this.webGL.drawFullscreen();
  }

  dispose(): void {
    this.shader.dispose();
  }

  private bindImage(
    uniforms: Uniforms<Name>,
    image: RenderBackgroundImage,
    { resolution }: RenderInfo,
  ): void {
    // Above 1 when the target is wider than the image: a target of 16:9 and a square image give
    // 1.78.
    const widerBy = resolution.x / resolution.y / image.aspectRatio;
    // uFit is the share of the image that spans the target in each direction. With 1.78, covering
    // takes (1, 0.56), the full width and a part of the height, while containing takes (1.78, 1),
    // which reaches past the image's sides. For a narrow target the two cases swap, and at exactly
    // 1 they agree.
    if (image.fit === OBJECT_FIT.FILL) uniforms.uFit.set(1, 1);
    else if (widerBy > 1 === (image.fit === OBJECT_FIT.COVER)) uniforms.uFit.set(1, 1 / widerBy);
    else uniforms.uFit.set(widerBy, 1);
    uniforms.sSourceTexture.bind(image.texture, this.webGL.samplers.samplerBilinearRepeatMips);
    setUvTransformUniform(uniforms.uUvTransformR0, uniforms.uUvTransformR1, image.transform);
  }
}

/**
 * The channels are made linear before they reach the shader.
 */
function setColor({ uColor }: Uniforms<Name>, { r, g, b }: Color): void {
  uColor.set(gammaToLinear(r), gammaToLinear(g), gammaToLinear(b), 0);
}

function bindEnvironment(uniforms: Uniforms<Name>, environment: RenderBackgroundHDR, info: RenderInfo): void {
  // The blurred look costs no extra filtering, as it reuses the texture that serves diffuse light.
  uniforms.sSourceTexture.bind(environment.blur ? info.envDiffuseTexture : info.envSpecularTexture);
  uniforms.uProjectionMatrix.setMatrix(info.projMatrix);
  uniforms.uViewMatrix.setMatrix(info.viewMatrix);
  uniforms.uRotationMatrix.setMatrix(environment.transform);
  uniforms.uMaxIntensity.set(info.envMaxIntensity);
  uniforms.uIntensity.set(environment.intensity);
  uniforms.uCameraPosition.setVector(info.cameraPosition);
  uniforms.uGroundSize.set(environment.groundSize);
}
