// What the colour pass and the reflection trace share: the vertex program, the `pbrSurface` and `pbrEnvironment`
// chunks, and the uniforms of all three.

import { BackgroundType } from "../../../materials/environment/bgOptions";
import type { MaterialPBR } from "../../../materials/materialPbr";
import type { TextureMapSettings } from "../../../textures/settings/textureMapSettings";
import type { RenderDataPBR } from "../../frame/renderData";
import type { RenderBackgroundHDR, RenderInfo } from "../../frame/renderInfo";
import type { RenderTarget2D } from "../../gl/renderTargets";
import type { Uniforms } from "../../gl/shaderProgram";
import {
  packClippingPlanes,
  setCombinedUvTransformUniform,
  setUvTransformUniform,
} from "../../gl/uniformHelpers";
import type { WebGLContext } from "../../gl/webglContext";
import { type ShadedSlot, SLOT_SHADING } from "../../resources/materialTextures";
import type { RenderTrianglesItemPBR } from "../../scene/renderItems";
import { toLoopCount } from "../defines";
import { bindHeightMap, bindMorphTargets, MESH_UNIFORMS, placeMesh } from "../meshUniforms";
import { getLinearColors } from "./linearColors";
import pbrEnvironment from "./pbrEnvironment.glsl?raw";
import pbrSurface from "./pbrSurface.glsl?raw";
import pbrVaryings from "./pbrVaryings.glsl?raw";

export { default as PBR_VERTEX_SHADER } from "./pbr.vert.glsl?raw";
export const SURFACE_CHUNKS = { pbrVaryings, pbrSurface, pbrEnvironment };

/** The slots that are bound alike, with their uniforms. */
const SLOTS = (Object.keys(SLOT_SHADING) as ShadedSlot[]).flatMap((name) => {
  const [texture, sampler, uvTransform] = SLOT_SHADING[name] ?? [];
  // A slot that lacks a texture, sampler or transform is left out, so the loop in bindSurface
  // passes it over and it needs code of its own to be bound.
  if (!(texture && sampler && uvTransform)) return [];
  // The transform takes two uniforms, named after it with R0 and R1 appended.
  return [{ name, texture, sampler, r0: `${uvTransform}R0`, r1: `${uvTransform}R1` } as const];
});

/**
 * Underscores in a name separate the values packed into one uniform, in the order in which the
 * binders pass them: uColor_opacity takes red, green, blue and then opacity. A change of order has
 * to be made in the shaders too.
 */
export const SURFACE_UNIFORMS = [
  ...MESH_UNIFORMS,
  ...SLOTS.flatMap(({ sampler, r0, r1 }) => [sampler, r0, r1]),
  "uBitangentTransformDetSign",
  "uClippingPlanes",
  "uUvTransformR0",
  "uUvTransformR1",
  "uAoUvTransformR0",
  "uAoUvTransformR1",
  "uColor_opacity",
  "uNormalScale_reflectivity_roughness_metalness",
  "uEmissionColor_aoMultiplier",
  "uIridescenceIntensity_alphaCutoff_alphaMultiplier",
  "uCcIntensity_reflectivity_roughness",
  "uViewMatrix",
  "uProjectionMatrix",
  "uCameraPosition",
  "uCameraClipPlanes_sceneRadius_temporalOffset",
  "sEnvDiffuse",
  "sEnvSpecular",
  "sEnvIntegratedBDRF",
  "uEnvRotation",
  "uGroundSize",
  "uSampleSize",
  "uReflectionRefractionMaxLod_envSpecularMaxLod_envIntensity_envMaxIntensity",
  "sReflectionRefractionTexture",
  "sReflectionRefractionDepthTexture",
  "uSSR_rayCount_stepCount_maxRoughness_fadeBorder",
  "uSSR_thicknessFactor_maxRaySpread",
  "uSSRThresholds",
] as const;
/**
 * A pass that spreads SURFACE_UNIFORMS into its own list can hand its whole set to the functions
 * below, as the colour pass does.
 */
export type SurfaceUniforms = Uniforms<(typeof SURFACE_UNIFORMS)[number]>;

/** The background, when its lower half is projected onto the ground. */
export function getProjectedGround({ background }: RenderInfo): RenderBackgroundHDR | null {
  return background.type === BackgroundType.HDR_ENVIRONMENT && background.projected ? background : null;
}

/** The camera, the environment and the reflection settings. */
export function bindView(
  { samplers }: WebGLContext,
  u: SurfaceUniforms,
  info: RenderInfo,
  maxRefractionLod: number,
): void {
  u.uViewMatrix.setMatrix(info.viewMatrix);
  u.uProjectionMatrix.setMatrix(info.projMatrix);
  u.uViewProjectionMatrix.setMatrix(info.viewProjMatrix);
  u.uCameraPosition.setVector(info.cameraPosition);
  // Reading the scene's radius measures every item.
  const frame = u.uCameraClipPlanes_sceneRadius_temporalOffset;
  if (frame.active) frame.set(info.zNear, info.zFar, info.sceneRadius, info.temporalOffset);

  u.sEnvDiffuse.bind(info.envDiffuseTexture);
  u.sEnvSpecular.bind(info.envSpecularTexture);
  u.sEnvIntegratedBDRF.bind(info.envBRDFTexture, samplers.samplerBilinearClampNoMips);
  u.uEnvRotation.setMatrix(info.envXRRotation ?? info.envRotationMatrix);
  u.uSampleSize.set(info.sampleSize);
  u.uGroundSize.set(getProjectedGround(info)?.groundSize ?? 0);
  // Without a specular texture the intensity goes in as 0, whatever the frame's setting.
  u.uReflectionRefractionMaxLod_envSpecularMaxLod_envIntensity_envMaxIntensity.set(
    maxRefractionLod,
    info.envSpecularMaxLod,
    info.envSpecularTexture ? info.envIntensity : 0,
    info.envMaxIntensity,
  );

  // One uniform speaks for all three of the reflection settings, so a program without it skips
  // them together. Values that other programs need have to be set above this line.
  if (!u.uSSRThresholds.active) return;
  const ssr = info.settings.twoRendererSettings.ssrSettings;
  const rays = toLoopCount(info.staticScene ? ssr.raysOnStatic : ssr.rays, 0);
  const steps = toLoopCount(info.staticScene ? ssr.stepsOnStatic : ssr.steps);
  u.uSSR_rayCount_stepCount_maxRoughness_fadeBorder.set(rays, steps, ssr.roughnessMax, ssr.fadeBorder);
  u.uSSR_thicknessFactor_maxRaySpread.set(ssr.thicknessFactor, ssr.maxRaySpread);
  u.uSSRThresholds.set(
    ssr.lowRoughnessDielectric,
    ssr.highRoughnessDielectric,
    ssr.lowRoughnessMetallic,
    ssr.highRoughnessMetallic,
  );
}

/** The image that surfaces reflect and refract. */
export function bindSurroundings(
  { samplers }: WebGLContext,
  u: SurfaceUniforms,
  color: RenderTarget2D | null | undefined,
  depth: RenderTarget2D | null | undefined,
): void {
  // The trilinear sampler blends neighbouring mip levels, so a fractional level up to
  // maxRefractionLod gives a mix of two.
  u.sReflectionRefractionTexture.bind(color, samplers.samplerTrilinearClamp);
  u.sReflectionRefractionDepthTexture.bind(depth);
}

/** The material of an item, and all others that share its render data. Caps have no baked occlusion. */
export function bindSurface(
  webGL: WebGLContext,
  u: SurfaceUniforms,
  { material, data }: RenderTrianglesItemPBR,
  isCap: boolean,
  alphaMultiplier: number,
): void {
  const { base, emission } = getLinearColors(material);
  u.uColor_opacity.set(base.x, base.y, base.z, material.opacity);
  // The emission already contains the material's multiplier, which getLinearColors has applied.
  u.uEmissionColor_aoMultiplier.set(
    emission.x,
    emission.y,
    emission.z,
    isCap ? 0 : material.ambientOcclusionMultiplier,
  );
  u.uNormalScale_reflectivity_roughness_metalness.set(
    material.normalScale,
    material.reflectivityValue,
    material.roughnessValue,
    material.metalnessValue,
  );
  u.uCcIntensity_reflectivity_roughness.set(
    material.clearcoat,
    material.clearcoatReflectivity,
    material.clearcoatRoughness,
  );
  // The last value comes from the pass, the other two from the material.
  u.uIridescenceIntensity_alphaCutoff_alphaMultiplier.set(
    material.iridescenceIntensity,
    material.alphaCutoff,
    alphaMultiplier,
  );

  const { globalMapping } = material;
  setUvTransformUniform(u.uUvTransformR0, u.uUvTransformR1, globalMapping);
  for (let i = 0; i < SLOTS.length; i++) {
    const { name, texture, sampler, r0, r1 } = SLOTS[i];
    // Sampler and transform are checked apart, so a variant may use one without the other; R0
    // answers for R1 as well. Inactive ones are skipped before a sampler is looked up or a
    // transform combined.
    if (u[sampler].active)
      u[sampler].bind(data.textures[texture], webGL.samplers.getSamplerAnisotropic(material[name].wrapping));
    if (u[r0].active) setCombinedUvTransformUniform(u[r0], u[r1], material[name].mapping, globalMapping);
  }
  // This transform is the occlusion map's own; unlike those of the slots above, it isn't combined
  // with the global mapping.
  if (data.aoUvTransformation) {
    setUvTransformUniform(u.uAoUvTransformR0, u.uAoUvTransformR1, material.ambientOcclusionConfig.mapping);
  }
  bindHeightMap(webGL, u, material, data.heightTexture);
  bindMorphTargets(u, data.morph);
}

/** -1 when the normal map's UV transform mirrors it. */
export function getMappingSign(material: MaterialPBR, data: RenderDataPBR): number {
  // Two mirrorings cancel out: with the global mapping and the normal map's own both mirrored, -1
  // times -1 gives 1. The normal map's own mapping counts only when the render data has
  // separateNormalReflectivity set.
  return (
    signOf(material.globalMapping) *
    (data.separateNormalReflectivity ? signOf(material.normalConfig.mapping) : 1)
  );
}

/**
 * Repeats of -1 and -1 turn the image by half a turn and don't mirror it, so the result is 1; -1
 * and 2 give -1. A repeat of 0 gives -1 as well.
 */
function signOf(mapping: TextureMapSettings): number {
  return mapping.repeatX * mapping.repeatY > 0 ? 1 : -1;
}

/**
 * Draws one item with the program in use. bindView and bindSurface must have filled it before, as
 * only what differs between items of the same render data is set here.
 */
export function drawSurface(
  { gl, state }: WebGLContext,
  u: SurfaceUniforms,
  item: RenderTrianglesItemPBR,
  info: RenderInfo,
  mappingSign: number,
): void {
  // A negative determinant mirrors the mesh and reverses the winding of its triangles; without
  // this, the culling of back faces would remove the front ones.
  state.setWinding(item.worldMatrixDeterminant);
  state.setCull(item.doubleSided ? null : "back");
  // A mirrored mesh and a mirrored mapping cancel out: a determinant of -2 with a sign of -1 gives
  // 1.
  u.uBitangentTransformDetSign.set(item.worldMatrixDeterminant > 0 ? mappingSign : -mappingSign);
  if (u.uClippingPlanes.active) u.uClippingPlanes.setArray(packClippingPlanes(item.clippingPlanes));
  placeMesh(u, item, info.viewProjMatrix, item.data.morph);
  item.geometryBuffer.bindGeometry(item.geometryUV1Buffer);
  gl.drawArrays(gl.TRIANGLES, 0, item.geometryBuffer.getVertexCount());
}
