import { Matrix3, Matrix4, Vector2, Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import type { RendererSettings } from "../../library/settings/rendererSettings";
import type { BackgroundType } from "../../materials/environment/bgOptions";
import { isOrthographic } from "../gl/uniformHelpers";
import type { RenderResources } from "../resources/renderResources";
import type { GlRenderScene } from "../scene/glRenderScene";
import type { FrustumBounds } from "./frustumBounds";
import { applyJitter } from "./jitter";
import { createRenderBackground, type RenderBackground } from "./renderBackground";
import type { RenderViewport, XRRenderView } from "./renderViewport";
import { calcOrthoShadowVolume } from "./shadowVolume";

export type { RenderBackgroundHDR, RenderBackgroundImage } from "./renderBackground";
export type { XRRenderView } from "./renderViewport";

/** Noise patterns repeat after this many frames. */
const TEMPORAL_PERIOD = 200;

/** What to draw, and from where. */
export interface SceneView<Scene = GlRenderScene> {
  readonly scene: Scene;
  readonly viewport: RenderViewport;
  readonly settings: RendererSettings;
}

/** The camera and the size of a frame. */
export abstract class RenderInfoBase<Scene = unknown> {
  readonly scene: Scene;
  readonly settings: RendererSettings;
  readonly viewProjMatrix: Matrix4;
  readonly cameraPosition: Vector3;
  readonly orthographic: boolean;
  readonly zNear: number;
  readonly zFar: number;
  readonly pixelSize: Vector2;

  constructor(
    view: SceneView<Scene>,
    readonly viewMatrix: Matrix4,
    readonly projMatrix: Matrix4,
    readonly resolution: Vector2,
  ) {
    this.scene = view.scene;
    this.settings = view.settings;
    this.viewProjMatrix = new Matrix4().multiplyMatrices(projMatrix, viewMatrix);
    this.cameraPosition = new Vector3().setFromMatrixPosition(viewMatrix.clone().invert());
    this.orthographic = isOrthographic(projMatrix);
    this.zNear = view.viewport.clipNear;
    this.zFar = view.viewport.clipFar;
    this.pixelSize = new Vector2(1 / resolution.x, 1 / resolution.y);
  }
}

/** The frame of the picking targets. */
export class RenderInfoSelector<Scene> extends RenderInfoBase<Scene> {
  readonly sceneRadius = 1;

  constructor(view: SceneView<Scene>, viewMatrix?: Matrix4 | null, projMatrix?: Matrix4 | null) {
    const { viewport } = view;
    super(view, viewMatrix ?? viewport.viewMatrix, projMatrix ?? viewport.projMatrix, viewport.resolution);
  }
}

export interface RenderInfoView extends SceneView {
  /** Nothing moves, so passes may take more samples. */
  readonly staticScene?: boolean;
  readonly xrView?: XRRenderView | null;
  readonly lightmapPreviewTexture?: WebGLTexture | null;
}

/** What a set of targets remembers of its last frame. */
export interface FrameHistory {
  readonly currentFrame: number;
  readonly oldViewMatrix: Matrix4;
  readonly oldProjMatrix: Matrix4;
}

export interface RenderInfoOptions {
  /** Without them there is no environment shadow. */
  readonly bounds?: FrustumBounds | null;
  readonly history?: FrameHistory | null;
  /** The number of the still frame that is being accumulated; -1 for no jitter. */
  readonly jitterIndex?: number;
}

/** All that the passes of one render call read. */
export class RenderInfo extends RenderInfoBase<GlRenderScene> {
  readonly oldViewMatrix: Matrix4 | null;
  readonly oldProjMatrix: Matrix4 | null;
  readonly oldOrthographic: boolean;
  /** Seeds the noise of the passes. */
  readonly temporalOffset: number;
  readonly staticScene: boolean;
  /** The view of one eye, or of a phone's camera. */
  readonly isXR: boolean;
  /** The share of a pixel that the frame stands for. Still frames add detail one by one, so that none of them glitters. */
  readonly sampleSize: number;
  readonly dofOffset: number;
  readonly dofSize: number;
  readonly exposure: number;
  /** 0 without fading. */
  readonly fadingDensity: number;
  readonly fadingNearPlane: number;
  readonly orderIndependentTransparency: boolean;
  readonly backgroundType: BackgroundType;
  readonly background: RenderBackground;

  /** Null until the table has loaded. */
  readonly ltcTexture: WebGLTexture | null;
  readonly envBRDFTexture: WebGLTexture | null;
  readonly lightmapPreviewTexture: WebGLTexture | null;

  /** Both null while there is no filtered environment. */
  readonly envDiffuseTexture: WebGLTexture | null;
  readonly envSpecularTexture: WebGLTexture | null;
  /** Set when the specular map is that of an XR view. */
  readonly envXRRotation: Matrix3 | null;
  readonly envSpecularMaxLod: number;
  readonly envMaxIntensity: number;
  readonly envIntensity: number;
  readonly envRotationMatrix: Matrix3;

  /** Both null where the environment casts no shadow. The direction points towards its light, in the world. */
  readonly envShadowViewProjMatrix: Matrix4 | null = null;
  readonly envShadowDirection: Vector3 | null = null;
  readonly envShadowIntensity: number = 0;
  /** In radians. */
  readonly envShadowSoftness: number = 0;

  private readonly bounds: FrustumBounds | null;

  constructor(resources: RenderResources, view: RenderInfoView, options: RenderInfoOptions = {}) {
    const { viewport, settings, xrView } = view;
    const { bounds = null, history, jitterIndex = -1 } = options;
    const resolution = new Vector2(1, 1).max(viewport.internalResolution);
    const projMatrix = (xrView?.projectionMatrix ?? viewport.projMatrix).clone();
    if (jitterIndex >= 0) applyJitter(projMatrix, jitterIndex, resolution);
    super(view, xrView?.viewMatrix ?? viewport.viewMatrix, projMatrix, resolution);

    this.isXR = Boolean(xrView);
    const { fadingSettings } = settings.twoRendererSettings;
    const { adjustments } = settings.postprocessOptions;
    this.bounds = bounds;
    this.oldViewMatrix = history?.oldViewMatrix ?? null;
    this.oldProjMatrix = history?.oldProjMatrix ?? null;
    this.oldOrthographic = this.oldProjMatrix === null || isOrthographic(this.oldProjMatrix);
    this.temporalOffset = (history?.currentFrame ?? 0) % TEMPORAL_PERIOD;
    this.staticScene = view.staticScene ?? false;
    this.sampleSize = 0.25 ** Math.max(jitterIndex, 0);
    this.dofOffset = viewport.dofOffset;
    this.dofSize = viewport.dofSize;
    this.exposure = adjustments.isUsed() ? adjustments.exposure : 1;
    this.fadingDensity = fadingSettings.isUsed() ? fadingSettings.density : 0;
    this.fadingNearPlane = fadingSettings.nearPlane;
    this.orderIndependentTransparency = needsDepthPeeling(view.scene, settings);
    this.ltcTexture = resources.ltcTexture;
    this.envBRDFTexture = resources.integratedBRDF.texture;
    this.lightmapPreviewTexture = view.lightmapPreviewTexture ?? null;

    const { hdrOptions } = settings.background;
    const cubemap = hdrOptions.hdrImage && resources.cubemapCache.getCubemap(hdrOptions.hdrImage);
    const [cos, sin] = [Math.cos(hdrOptions.rotation), Math.sin(hdrOptions.rotation)];
    this.envDiffuseTexture = cubemap?.diffuse ?? null;
    this.envXRRotation = xrView?.cubemap ? xrView.cubemapRotation : null;
    this.envSpecularTexture = xrView?.cubemap ?? cubemap?.specular ?? null;
    this.envSpecularMaxLod = cubemap?.specularMaxLod ?? 0;
    this.envMaxIntensity = cubemap?.maxIntensity ?? 0;
    this.envIntensity = resources.no_lights_mode ? 1 : hdrOptions.intensity;
    this.envRotationMatrix = new Matrix3(cos, sin, 0, -sin, cos, 0, 0, 0, 1);

    const brightest = cubemap?.highestPDFdirection;
    if (brightest && bounds && !xrView && hdrOptions.shadowIntensitySingle > 0 && hdrOptions.intensity > 0) {
      const direction = brightest.clone().applyMatrix3(this.envRotationMatrix.clone().transpose());
      this.envShadowViewProjMatrix = fitEnvironmentShadow(direction, bounds);
      this.envShadowDirection = direction;
      this.envShadowIntensity = hdrOptions.shadowIntensitySingle;
      this.envShadowSoftness = toRad(hdrOptions.shadowSoftnessDegrees);
    }

    this.background = createRenderBackground(settings.background, this, resources.textureCache);
    this.backgroundType = this.background.type;
  }

  /** Half the diagonal of the box around all items. */
  get sceneRadius(): number {
    return this.bounds?.sceneRadius ?? 0;
  }
}

/** Without peeling, transparent items are sorted as wholes and drawn in one pass. */
export function needsDepthPeeling(scene: GlRenderScene, settings: RendererSettings): boolean {
  const { renderSettings } = settings.twoRendererSettings;
  return renderSettings.orderIndependentTransparencyForOpacity || scene.refractionTrianglePBR.length > 0;
}

function fitEnvironmentShadow(direction: Vector3, bounds: FrustumBounds): Matrix4 {
  const forward = direction.clone().negate();
  const side = Math.abs(forward.x) < Math.SQRT1_2 ? new Vector3(1, 0, 0) : new Vector3(0, 1, 0);
  const up = side.clone().cross(forward).normalize();
  const viewProj = new Matrix4();
  calcOrthoShadowVolume([side.crossVectors(forward, up), up, forward], bounds, viewProj);
  return viewProj;
}
