import { FRAME_LIMITS } from "../../core/limits/frameBudget";
import type { RenderInfo } from "../frame/renderInfo";
import { RenderTarget2DArray } from "../gl/renderTargets";
import type { WebGLContext } from "../gl/webglContext";
import { CUBE_FACE_COUNT } from "../passes/shadows/cubeFaces";

/** The storage of the shadow maps, which both views share: one layer for each light, or six for one that shines all around. */
export class ShadowMaps {
  readonly target: RenderTarget2DArray;
  private isForSoftShadows = false;

  constructor(private readonly webGL: WebGLContext) {
    this.target = new RenderTarget2DArray(webGL, webGL.gl.DEPTH_COMPONENT16);
  }

  /** Fits the array, and a view's array of soft shadows, to the lights of a frame. */
  updateShadowData(
    { scene, settings, envShadowViewProjMatrix }: RenderInfo,
    softShadows: RenderTarget2DArray,
  ): void {
    const { target, webGL } = this;
    const { pcssSettings, renderSettings } = settings.twoRendererSettings;
    const cubic = scene.shadowsRectangleLights.length + scene.shadowsSphereLights.length;
    const planar =
      scene.shadowsSpotLights.length +
      scene.shadowsDirectionalLights.length +
      (envShadowViewProjMatrix ? 1 : 0);
    const isSoft = pcssSettings.isUsed() && cubic + planar > 0;
    const layers = CUBE_FACE_COUNT * cubic + planar;
    const size = Math.min(
      Math.max(Math.floor(renderSettings.shadowMapSize) || 1, 1),
      webGL.gl_maxTextureSize,
      Math.floor(Math.sqrt(FRAME_LIMITS.shadowTexels / Math.max(layers, 1))),
    );

    softShadows.resize(softShadows.width, softShadows.height, isSoft ? cubic + planar : 0);
    target.resize(size, size, layers);
    if (target.layers === 0 || (target.texture !== null && isSoft === this.isForSoftShadows)) return;

    // Hard shadows use the hardware's filtered comparison; the soft-shadow pass filters by itself.
    const gl = webGL.gl2!;
    const array = gl.TEXTURE_2D_ARRAY;
    this.isForSoftShadows = isSoft;
    webGL.state.editTexture(target.getOrCreateTexture(), array);
    gl.texParameteri(array, gl.TEXTURE_MIN_FILTER, isSoft ? gl.NEAREST : gl.LINEAR);
    gl.texParameteri(array, gl.TEXTURE_MAG_FILTER, isSoft ? gl.NEAREST : gl.LINEAR);
    gl.texParameteri(array, gl.TEXTURE_COMPARE_FUNC, gl.LEQUAL);
    gl.texParameteri(array, gl.TEXTURE_COMPARE_MODE, gl.COMPARE_REF_TO_TEXTURE);
  }

  /** The next update allocates again. */
  dispose(): void {
    this.target.dispose();
  }
}
