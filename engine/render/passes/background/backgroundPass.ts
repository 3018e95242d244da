/*
 * Draws what lies behind the scene, either by a plain clear or by one full-screen draw. Both ways
 * start from the background in the frame's RenderInfo: clear deals with no background or a flat
 * colour and otherwise returns false, which leaves the target to render. There the type of
 * background picks one of three shader programs, whose uniforms are set before the depth state is
 * applied and the draw is issued.
 */
import { BackgroundType } from "../../../materials/environment/bgOptions";
import { FULLSCREEN_VERTEX_SHADER_FAR as vertex } from "../../../shaders/fullscreen";
import type { RenderBackgroundHDR, RenderBackgroundImage, RenderInfo } from "../../frame/renderInfo";
import { type DrawState, NO_TESTS } from "../../gl/drawState";
import { ShaderVariants } from "../../gl/shaderVariants";
import { gammaToLinear, setUvTransformUniform } from "../../gl/uniformHelpers";
import type { WebGLContext } from "../../gl/webglContext";
import { NO_DEFINES } from "../defines";
import { setColor } from "../drawTarget";
import SOLID_COLOR_FRAGMENT_SHADER from "../surfaces/solidColor.frag.glsl?raw";
import BACKGROUND_CUBE_FRAGMENT_SHADER from "./backgroundCube.frag.glsl?raw";
import BACKGROUND_IMAGE_FRAGMENT_SHADER from "./backgroundImage.frag.glsl?raw";

/**
 * Equal depths pass too, and the depth buffer keeps its values because the background writes none.
 */
const BEHIND_SURFACES: DrawState = { depthTest: "lequal", depthWrite: false };

/** The width of all directions in degrees, in sizes of their height. */
const SPHERE_RATIO = 360 / 180;

/** Fills the bound target with a colour, an image or the environment. No background at all is black with alpha 1. */
export class BackgroundPass {
  private readonly shaderColor;
  private readonly shaderTex2D;
  private readonly shaderTexCube;
  /**
   * Both define objects are reused between calls, so each bind method must set its flag before it
   * asks for the program.
   */
  private readonly imageDefines = { AROUND_VIEWER: false };
  private readonly cubeDefines = { PROJECTED_GROUND: false };

  constructor(private readonly webGL: WebGLContext) {
    this.shaderColor = new ShaderVariants(webGL, {
      vertex,
      fragment: SOLID_COLOR_FRAGMENT_SHADER,
      uniforms: ["uColor"],
    });
    this.shaderTex2D = new ShaderVariants(webGL, {
      vertex,
      fragment: BACKGROUND_IMAGE_FRAGMENT_SHADER,
      uniforms: [
        "sSourceTexture",
        "uFitScale",
        "uUvTransformR0",
        "uUvTransformR1",
        "uColor",
        "uProjectionMatrix",
        "uViewMatrix",
      ],
    });
    this.shaderTexCube = new ShaderVariants(webGL, {
      vertex,
      fragment: BACKGROUND_CUBE_FRAGMENT_SHADER,
      uniforms: [
        "sSourceTexture",
        "uProjectionMatrix",
        "uViewMatrix",
        "uRotationMatrix",
        "uMaxIntensity",
        "uIntensity",
        "uCameraPosition",
        "uGroundSize",
      ],
    });
  }

  /** Clears the bound target to a background of one colour, which costs less than a draw. False for any other. */
  clear({ background }: RenderInfo): boolean {
    const { state } = this.webGL;
    if (background.type === BackgroundType.NONE) state.clearColor(0, 0, 0, 1);
    else if (background.type === BackgroundType.COLOR) {
      const { r, g, b } = background.color;
      // The components are raised to the power of 2.2, so 0.5 is cleared as about 0.218.
      state.clearColor(gammaToLinear(r), gammaToLinear(g), gammaToLinear(b), 0);
    } else return false;
    return true;
  }

  /** With `depthTest`, only the pixels without a surface are filled. */
  render(info: RenderInfo, depthTest: boolean): void {
    const { background } = info;
    switch (background.type) {
      case BackgroundType.COLOR:
        setColor(this.shaderColor.use(NO_DEFINES).uColor, background.color, 0);
        break;
      case BackgroundType.IMAGE:
        this.bindImage(info, background);
        break;
      case BackgroundType.HDR_ENVIRONMENT:
        this.bindEnvironment(info, background);
        break;
      // Gives the same black with alpha 1 as clear does for no background.
      default:
        this.shaderColor.use(NO_DEFINES).uColor.set(0, 0, 0, 1);
    }
    // By now the chosen program is current, which the draw below relies on.
    this.webGL.state.apply(depthTest ? BEHIND_SURFACES : NO_TESTS);
    this.webGL.drawFullscreen();
  }

  dispose(): void {
    this.shaderColor.dispose();
    this.shaderTex2D.dispose();
    this.shaderTexCube.dispose();
  }

  private bindImage(info: RenderInfo, image: RenderBackgroundImage): void {
    this.imageDefines.AROUND_VIEWER = info.isXR;
    const uniforms = this.shaderTex2D.use(this.imageDefines);
    // Around a viewer in XR the image is measured against the whole sphere, so one of ratio 2 gets
    // a scale of 1 on both axes whatever the resolution.
    const viewRatio = info.isXR ? SPHERE_RATIO : info.resolution.x / info.resolution.y;
    const widthRatio = viewRatio / image.aspectRatio;
    const isViewWider = widthRatio > 1;
    if (image.fit === "fill") uniforms.uFitScale.set(1, 1);
    else if (isViewWider === (image.fit === "cover")) uniforms.uFitScale.set(1, 1 / widthRatio);
    else uniforms.uFitScale.set(widthRatio, 1);
    setUvTransformUniform(uniforms.uUvTransformR0, uniforms.uUvTransformR1, image.transform);
    setColor(uniforms.uColor, image.color, 0);
    uniforms.uProjectionMatrix.setMatrix(info.projMatrix);
    uniforms.uViewMatrix.setMatrix(info.viewMatrix);
    uniforms.sSourceTexture.bind(image.texture, this.webGL.samplers.samplerBilinearRepeatMips);
  }

  private bindEnvironment(info: RenderInfo, environment: RenderBackgroundHDR): void {
    this.cubeDefines.PROJECTED_GROUND = environment.projected;
    const uniforms = this.shaderTexCube.use(this.cubeDefines);
    // No sampler object is passed, so the parameters of the texture itself decide the filtering,
    // unlike for the image above.
    uniforms.sSourceTexture.bind(environment.blur ? info.envDiffuseTexture : info.envSpecularTexture);
    uniforms.uProjectionMatrix.setMatrix(info.projMatrix);
    uniforms.uViewMatrix.setMatrix(info.viewMatrix);
    uniforms.uRotationMatrix.setMatrix(environment.transform);
    uniforms.uMaxIntensity.set(info.envMaxIntensity);
    uniforms.uIntensity.set(environment.intensity);
    uniforms.uCameraPosition.setVector(info.cameraPosition);
    // Set whether or not the ground is projected, as a uniform that the program doesn't use
    // ignores its value.
    uniforms.uGroundSize.set(environment.groundSize);
  }
}
