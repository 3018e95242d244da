/*
 * Turns what a WebXR session reports about the room's lighting into a directional light and a cube
 * map. An instance exists once the session has granted a light probe, and `update` is meant to run
 * with the frames of that same session. The light follows the estimate of the current frame, while
 * the cube map is fetched again after the probe has announced a change. The event handler and
 * `update` share one flag for this, so the GL work stays inside `update`.
 */
import { type Matrix4, Quaternion, Vector3 } from "../../core/math";
import { DirectionalLight } from "../../scene/lights/directionalLight";

// The lighting estimation module, which the WebXR typings lack.
type LightProbe = EventTarget;
interface EstimatingSession {
  requestLightProbe(options: { reflectionFormat: string }): Promise<LightProbe>;
}
interface EstimatingFrame {
  getLightEstimate(
    probe: LightProbe,
  ): Record<"primaryLightIntensity" | "primaryLightDirection", DOMPointReadOnly> | null;
}
interface EstimatingBinding {
  getReflectionCubeMap(probe: LightProbe): WebGLTexture | null;
}

/** A light shines along -z, so this axis points at its source. */
const TOWARDS_SOURCE = new Vector3(0, 0, 1);

/** The real room's main light and reflections, during one AR session. */
export class XRLightEstimation {
  readonly directionalLight = new DirectionalLight();
  environmentTexture: WebGLTexture | null = null;
  private hasNewReflections = false;

  private constructor(
    private readonly probe: LightProbe,
    private readonly gl: WebGL2RenderingContext,
  ) {
    this.directionalLight.settings.intensityInput = "0"; // until the first estimate
    probe.addEventListener("reflectionchange", () => {
      this.hasNewReflections = true;
    });
  }

  static async request(session: XRSession, gl: WebGL2RenderingContext): Promise<XRLightEstimation | null> {
    // Where the session has no `requestLightProbe`, the call throws a TypeError, which ends in
    // null just like a rejected request.
    try {
      const estimating = session as unknown as EstimatingSession;
      return new XRLightEstimation(await estimating.requestLightProbe({ reflectionFormat: "rgba16f" }), gl);
    } catch {
      console.log("light probe not available");
      return null;
    }
  }

  /** Binds a texture behind the renderer's back. */
  update(frame: XRFrame, sceneTransform: Matrix4): void {
    if (this.hasNewReflections) this.updateReflections(frame.session);
    const estimate = (frame as unknown as EstimatingFrame).getLightEstimate(this.probe);
    if (!estimate) {
      console.log("light estimate not available");
      return;
    }
    const { settings } = this.directionalLight;
    const color = new Vector3().copy(estimate.primaryLightIntensity);
    // The strongest channel becomes the intensity and the rest a colour of at most 1: (4, 2, 1)
    // gives 4 and (1, 0.5, 0.25).
    const intensity = Math.max(color.x, color.y, color.z);
    settings.intensityInput = intensity.toFixed(6);
    // At zero intensity the previous colour stays, which avoids dividing by zero.
    if (intensity > 0) settings.color = color.divideScalar(intensity);
    // The estimate is in XR space, so the inverse transform takes it to scene space.
    const source = new Vector3()
      .copy(estimate.primaryLightDirection)
      .transformDirection(sceneTransform.clone().invert());
    this.directionalLight.setQuaternion(new Quaternion().setFromUnitVectors(TOWARDS_SOURCE, source));
  }

  private updateReflections(session: XRSession): void {
    const { gl } = this;
    // Cleared before the fetch: if no cube map comes back, the old texture stays until the next
    // event.
    this.hasNewReflections = false;
    const binding = new XRWebGLBinding(session, gl) as unknown as EstimatingBinding;
    const texture = binding.getReflectionCubeMap(this.probe);
    if (!texture) return;
    this.environmentTexture = texture;
    gl.activeTexture(gl.TEXTURE0);
    gl.bindTexture(gl.TEXTURE_CUBE_MAP, texture);
    // This filter reads mip levels, so they have to be generated as well.
    gl.texParameteri(gl.TEXTURE_CUBE_MAP, gl.TEXTURE_MIN_FILTER, gl.LINEAR_MIPMAP_LINEAR);
    gl.generateMipmap(gl.TEXTURE_CUBE_MAP);
  }
}
