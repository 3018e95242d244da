/*
 * Goes through the shadow casters one after another and writes how much of each light arrives into
 * a layer of its own in `softShadows`. For every caster `use` picks the program for the light type
 * and binds the shared inputs, the method for that type adds its own uniforms, and `drawLayer`
 * draws, blurs and advances the two layer counters. Nothing but the order of the casters ties a
 * light to its layers, so it must agree with the order in which the shadow maps were filled.
 */
import { Matrix3, Matrix4, Vector3 } from "../../../core/math";
import { toRad } from "../../../core/math/mathHelpers";
import type { RenderInfo } from "../../frame/renderInfo";
import type { RenderTarget2D, RenderTarget2DArray } from "../../gl/renderTargets";
import type { Uniforms } from "../../gl/shaderProgram";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import type { RenderShadowsRectangleLight } from "../../scene/lights/renderRectangleLight";
import type { RenderShadowsSphereLight } from "../../scene/lights/renderSphereLight";
import type { RenderShadowsSpotLight } from "../../scene/lights/renderSpotLight";
import { toConstant, toLoopCount } from "../defines";
import { fillTarget } from "../fillTarget";
import { BilateralBlur, type HalfResSurfaces } from "./bilateralBlur";
import { CUBE_FACE_COUNT, type CubeCaster, calcProjFactors } from "./cubeFaces";
import SOFT_SHADOWS_SAMPLE_FRAGMENT_SHADER from "./softShadows.frag.glsl?raw";

/** The values of the program's `LIGHT_TYPE`. */
const LightType = { Rectangle: 0, Sphere: 1, Spot: 2, Directional: 3 } as const;
type LightType = (typeof LightType)[keyof typeof LightType];

/**
 * Applies to the cosine alone. An angle of 0 would give a cosine of 1 and so a cone without any
 * width; with this floor it stays near 0.99985.
 */
const MIN_CONE_ANGLE = toRad(1);
/**
 * The tangent grows without bound towards 90 degrees: at 89.95 it is already about 1146, and is
 * cut to 1000.
 */
const MAX_TANGENT = 1000;

const UNIFORMS = [
  "sDepth",
  "sNormal",
  "sShadowMaps",
  "sShadowMapsDistance",
  "uProjectionMatrix",
  "uShadowMapOffset",
  "uInvViewMatrix",
  "uLightPosition",
  "uShadowProjFactors",
  "uViewToShadowProjMatrix",
  "uShadowProjMatrix",
  "uLightRotation",
  "uLightHalfSize",
  "uLightRadius_radiusSquared",
  "uLightCosAngle_tanAngleMulDist",
] as const;
/**
 * Ties the uniform names to the list above, so a misspelt one fails to compile.
 */
type Name = (typeof UNIFORMS)[number];

export interface SoftShadowTargets extends HalfResSurfaces {
  /**
   * Six layers for each rectangle or sphere light and one for any other caster, packed without
   * gaps in the order that `render` follows.
   */
  readonly shadowMaps: RenderTarget2DArray;
  /**
   * Both scratch targets are touched only when the blur is on.
   */
  readonly scratch1: RenderTarget2D;
  readonly scratch2: RenderTarget2D;
  /** Gets one layer for each caster, in the order of the shadow maps. */
  readonly softShadows: RenderTarget2DArray;
}

/**
 * Filled once at the start of `render` and read for every caster, so the methods that use it rely
 * on being called from there.
 */
const inverseView = new Matrix4();
const viewToShadow = new Matrix4();
const rotation = new Matrix3();
const axis = new Vector3();

/** Works out, at half resolution, how much of each shadow-casting light the visible surfaces receive. */
export class SoftShadowsPass {
  private readonly shader: ShaderVariants<Name>;
  private readonly blur: BilateralBlur;
  /**
   * The first four entries follow the settings and change in `checkParams`. The last two are set
   * by `use` for each caster.
   */
  private readonly defines = {
    BLOCKER_SEARCH_RADIUS: 200,
    BLOCKER_SAMPLE_COUNT: 17,
    BLOCKER_RING_COUNT: 11,
    BLOCKER_POW: 5,
    ORTHOGRAPHIC: false,
    LIGHT_TYPE: 0,
  };
  /** Of the caster that is being drawn. */
  private shadowLayer = 0;
  /**
   * Moves by one per caster, while `shadowLayer` moves by six for a cube. An environment, a
   * rectangle and a spot light start at shadow layers 0, 1 and 7, but at soft layers 0, 1 and 2.
   */
  private softLayer = 0;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, {
      fragment: SOFT_SHADOWS_SAMPLE_FRAGMENT_SHADER,
      uniforms: UNIFORMS,
    });
    this.blur = new BilateralBlur(webGL);
  }

  render(info: RenderInfo, targets: SoftShadowTargets): void {
    const { scene } = info;
    this.checkParams(info);
    inverseView.copy(info.viewMatrix).invert();
    this.shadowLayer = 0;
    this.softLayer = 0;
    // The environment takes the first layer when it casts. Without it, the first light starts at
    // layer 0.
    if (info.envShadowViewProjMatrix) this.renderEnvironment(info, targets, info.envShadowViewProjMatrix);
    for (const light of scene.shadowsRectangleLights) this.renderRectangle(info, targets, light);
    for (const light of scene.shadowsSphereLights) this.renderSphere(info, targets, light);
    for (const light of scene.shadowsSpotLights) this.renderSpot(info, targets, light);
    for (const light of scene.shadowsDirectionalLights) {
      this.renderDirectional(
        info,
        targets,
        light.finalShadowViewProjMatrix,
        light.angle,
        light.shadowDistance,
      );
    }
  }

  dispose(): void {
    this.shader.dispose();
    this.blur.dispose();
  }

  /** Drops the programs when the settings that are compiled into them have changed. */
  private checkParams(info: RenderInfo): void {
    const { defines } = this;
    const settings = info.settings.twoRendererSettings.pcssSettings;
    const radius = toConstant(settings.searchRadius);
    const samples = toLoopCount(settings.samples, 0);
    const rings = toConstant(settings.rings);
    const power = toConstant(settings.blockerPow);
    const isCurrent =
      radius === defines.BLOCKER_SEARCH_RADIUS &&
      samples === defines.BLOCKER_SAMPLE_COUNT &&
      rings === defines.BLOCKER_RING_COUNT &&
      power === defines.BLOCKER_POW;
    // Without this return the programs would be thrown away and built again in every frame.
    if (isCurrent) return;
    this.shader.dispose();
    defines.BLOCKER_SEARCH_RADIUS = radius;
    defines.BLOCKER_SAMPLE_COUNT = samples;
    defines.BLOCKER_RING_COUNT = rings;
    defines.BLOCKER_POW = power;
  }

  private renderEnvironment(info: RenderInfo, targets: SoftShadowTargets, viewProj: Matrix4): void {
    // The softness is scaled by the size of the scene. For a wide, flat scene that would wash the shadow away.
    const { elements } = viewProj;
    // Elements 2, 6 and 10 are the third row of the column-major matrix: how fast clip-space z
    // changes per world unit. An orthographic volume spans 2 in clip z, so a row length of 0.01
    // means a depth of 200 units. If the scene's radius is 1000, the smaller 200 is used below.
    const volumeDepth = 2 / Math.hypot(elements[2], elements[6], elements[10]);
    this.renderDirectional(
      info,
      targets,
      viewProj,
      info.envShadowSoftness,
      Math.min(info.sceneRadius, volumeDepth),
    );
  }

  private renderRectangle(
    info: RenderInfo,
    targets: SoftShadowTargets,
    light: RenderShadowsRectangleLight,
  ): void {
    const u = this.use(LightType.Rectangle, info, targets);
    setCube(u, light);
    // The light's own axes become the columns of the rotation, at offsets 0, 3 and 6. Their
    // lengths are taken out here and passed on as the half size; `direction` is copied as it is,
    // so it has to be a unit vector already.
    axis.copy(light.halfWidth).normalize().toArray(rotation.elements, 0);
    axis.copy(light.halfHeight).normalize().toArray(rotation.elements, 3);
    light.direction.toArray(rotation.elements, 6);
    u.uLightRotation.setMatrix(rotation);
    u.uLightHalfSize.set(light.halfWidth.length(), light.halfHeight.length());
    this.drawLayer(info, targets, CUBE_FACE_COUNT);
  }

  private renderSphere(info: RenderInfo, targets: SoftShadowTargets, light: RenderShadowsSphereLight): void {
    const u = this.use(LightType.Sphere, info, targets);
    setCube(u, light);
    u.uLightRadius_radiusSquared.set(light.radius, light.radius ** 2);
    this.drawLayer(info, targets, CUBE_FACE_COUNT);
  }

  private renderSpot(info: RenderInfo, targets: SoftShadowTargets, light: RenderShadowsSpotLight): void {
    const u = this.use(LightType.Spot, info, targets);
    // The right-hand factor applies first: from view space to the world, and from there into the
    // light's clip space.
    u.uViewToShadowProjMatrix.setMatrix(
      viewToShadow.multiplyMatrices(light.shadowViewProjMatrix, inverseView),
    );
    u.uShadowProjMatrix.setMatrix(light.shadowProjMatrix);
    u.uLightRadius_radiusSquared.set(light.radius, light.radius ** 2);
    this.drawLayer(info, targets, 1);
  }

  /** `angle` is the light's angular radius, `distance` the depth of its shadow volume. */
  private renderDirectional(
    info: RenderInfo,
    targets: SoftShadowTargets,
    viewProj: Matrix4,
    angle: number,
    distance: number,
  ): void {
    const u = this.use(LightType.Directional, info, targets);
    u.uViewToShadowProjMatrix.setMatrix(viewToShadow.multiplyMatrices(viewProj, inverseView));
    // For an angle of 0.1 and a distance of 500 this gives about 0.995 and 50.2. The second number
    // is how far the light's cone spreads sideways over the whole depth of the volume.
    u.uLightCosAngle_tanAngleMulDist.set(
      Math.cos(Math.max(angle, MIN_CONE_ANGLE)),
      Math.min(Math.tan(angle), MAX_TANGENT) * distance,
    );
    this.drawLayer(info, targets, 1);
  }

  /**
   * Has to come before a caster's own uniforms, and `drawLayer` after them, since that draws with
   * whatever program is current. It reads `shadowLayer` before `drawLayer` moves it on.
   */
  private use(type: LightType, info: RenderInfo, targets: SoftShadowTargets): Uniforms<Name> {
    const nearest = this.webGL.samplers.samplerNearestClampNoMips;
    this.defines.ORTHOGRAPHIC = info.orthographic;
    this.defines.LIGHT_TYPE = type;
    const u = this.shader.use(this.defines);
    u.sDepth.bind(targets.depth);
    u.sNormal.bind(targets.normals, nearest);
    u.sShadowMaps.bind(targets.shadowMaps);
    u.sShadowMapsDistance.bind(targets.shadowMaps, nearest); // a sampler object turns the comparison off
    u.uProjectionMatrix.setMatrix(info.projMatrix);
    u.uShadowMapOffset.set(this.shadowLayer);
    return u;
  }

  /** Draws with the current program, blurs the result, and moves on to the next caster. */
  private drawLayer(info: RenderInfo, targets: SoftShadowTargets, shadowLayers: number): void {
    const { webGL, blur } = this;
    const { blurRadius } = info.settings.twoRendererSettings.pcssSettings;
    if (blurRadius > 0) {
      fillTarget(webGL, targets.scratch1);
      // The step is counted in pixels of `info.resolution`: a radius of 2 at a width of 1920 is
      // 2/1920 in UV.
      blur.use(info, targets, targets.scratch1, blurRadius / info.resolution.x, 0);
      fillTarget(webGL, targets.scratch2);
      blur.use(info, targets, targets.scratch2, 0, blurRadius / info.resolution.y);
    }
    // Shared by both paths. With the blur on, this is its vertical pass; with a radius of 0 the
    // shadow program is still current and draws straight into the layer.
    fillTarget(webGL, targets.softShadows, 0, this.softLayer++);
    this.shadowLayer += shadowLayers;
  }
}

/**
 * Cube faces lie along the world's axes, so the shader is given the way back from view space to
 * the world. The factors come in a shared vector that the next call overwrites, so they are
 * uploaded at once. A near of 1 and a far of 101 give -1.02 and -2.02.
 */
function setCube(uniforms: Uniforms<Name>, light: CubeCaster): void {
  uniforms.uInvViewMatrix.setMatrix(inverseView);
  uniforms.uLightPosition.setVector(light.position);
  uniforms.uShadowProjFactors.setVector(calcProjFactors(light.shadowNear, light.shadowFar));
}
