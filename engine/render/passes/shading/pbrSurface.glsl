// Decodes a PBR material at one fragment, for the colour pass and the reflection trace.

#include <common>
#include <clipping>
#include <orthonormalBasis>
#include <srgbConversion>
#include <pbrVaryings>

// Anything brighter is stored as infinity, which the blurs and tone curves turn into black.
#define HALF_FLOAT_MAX 65504.0

uniform mat4 uViewMatrix;
uniform mat4 uProjectionMatrix;
uniform vec3 uCameraPosition;
uniform vec4 uCameraClipPlanes_sceneRadius_temporalOffset;

uniform vec4 uColor_opacity;
uniform vec4 uNormalScale_reflectivity_roughness_metalness;
uniform vec4 uEmissionColor_aoMultiplier;
uniform vec3 uIridescenceIntensity_alphaCutoff_alphaMultiplier;
uniform vec3 uCcIntensity_reflectivity_roughness;
uniform float uSampleSize;

uniform sampler2D sColor_opacity;
uniform sampler2D sNormal_reflectivity;
uniform sampler2D sAO_roughness_metalness;
uniform sampler2D sEmissionThickness;

// The same textures once more, with the wrap mode of the pair's second slot.
#ifdef SEPARATE_SAMPLERS
uniform sampler2D sSeparateOpacity;
uniform sampler2D sSeparateReflectivity;
uniform sampler2D sSeparateMetalness;
uniform sampler2D sSeparateThickness;
#else
#define sSeparateOpacity sColor_opacity
#define sSeparateReflectivity sNormal_reflectivity
#define sSeparateMetalness sAO_roughness_metalness
#define sSeparateThickness sEmissionThickness
#endif

struct Surface {
  vec3 baseColor;
  float opacity;
  vec3 normal;
  vec3 geometricNormal;
  float turn;
  float geometricTurn;
  float roughness;
  float metalness;
  vec3 f0;
  float ao;
  vec3 emission;
  float thickness;
};

#ifdef TEXTURED
vec3 applyNormalMap(vec2 texel, vec3 geometricNormal, float facing) {
  vec2 xy = vec2(2.0 * texel.r - 1.0, 1.0 - 2.0 * texel.g) * uNormalScale_reflectivity_roughness_metalness.x;
  float q = dot(xy, xy);
  vec3 n = q > 0.99 ? normalize(vec3(xy, 0.01)) : vec3(xy, sqrt(1.0 - q));
  vec3 bitangent = cross(vTangent.xyz, geometricNormal) * vTangent.w * facing;
  if (!(dot(bitangent, bitangent) > 1e-12)) return geometricNormal; // no UVs, so no tangent frame
  return normalize(vTangent.xyz) * n.x + normalize(bitangent) * n.y + geometricNormal * n.z;
}
#endif

// How far a normal turns within a pixel. A bright reflection that is smaller would glitter in motion.
float pixelTurn(vec3 normal) {
  vec3 dx = dFdx(normal), dy = dFdy(normal);
  return sqrt(max(dot(dx, dx), dot(dy, dy))) * uSampleSize;
}

// Discards what is clipped or below the alpha cutoff.
Surface decodeSurface() {
#ifdef TEXTURED
  vec4 color = texture2D(sColor_opacity, vUV_color_opacity.xy);
#ifdef SEPARATE_COLOR_OPACITY
  color.a = texture2D(sSeparateOpacity, vUV_color_opacity.zw).a;
#endif
  vec4 normalTexel = texture2D(sNormal_reflectivity, vUV_normal_reflectivity.xy);
#ifdef SEPARATE_NORMAL_REFLECTIVITY
  normalTexel.a = texture2D(sSeparateReflectivity, vUV_normal_reflectivity.zw).a;
#endif
  vec2 roughnessMetalness = texture2D(sAO_roughness_metalness, vUV_roughness_metalness.xy).gb;
#ifdef SEPARATE_ROUGHNESS_METALNESS
  roughnessMetalness.y = texture2D(sSeparateMetalness, vUV_roughness_metalness.zw).b;
#endif
  float occlusion = texture2D(sAO_roughness_metalness, vUVAO).r;
  color.rgb = sRGBtoLinear(color.rgb);
  float reflectivity = sRGBtoLinear(normalTexel.a);
#else
  vec4 color = vec4(1.0);
  vec2 roughnessMetalness = vec2(1.0);
  float occlusion = 1.0;
  float reflectivity = 1.0;
#endif

  Surface s;
  s.ao = 1.0 - uEmissionColor_aoMultiplier.a * (1.0 - occlusion);
  s.emission = uEmissionColor_aoMultiplier.rgb;
  s.thickness = 1.0;
#ifdef EMISSION_THICKNESS
  vec4 emissionTexel = texture2D(sEmissionThickness, vUV_emission_thickness.xy);
#ifdef SEPARATE_EMISSION_THICKNESS
  emissionTexel.a = texture2D(sSeparateThickness, vUV_emission_thickness.zw).a;
#endif
  s.emission *= sRGBtoLinear(emissionTexel.rgb);
  s.thickness = emissionTexel.a;
#endif

  float facing = gl_FrontFacing ? 1.0 : -1.0;
  s.geometricNormal = normalize(vNormal) * facing;
#ifdef TEXTURED
  s.normal = applyNormalMap(normalTexel.rg, s.geometricNormal, facing);
#else
  s.normal = s.geometricNormal;
#endif
  // Derivatives end where fragments are discarded.
  s.geometricTurn = pixelTurn(s.geometricNormal);
#ifdef TEXTURED
  s.turn = pixelTurn(s.normal);
#else
  s.turn = s.geometricTurn;
#endif

#if CLIPPING_PLANE_COUNT
  if (isClipped(vPosition)) discard;
#endif
#ifdef ALPHA_CUTOFF
  if (color.a * uColor_opacity.a < uIridescenceIntensity_alphaCutoff_alphaMultiplier.y) discard;
#endif
#if !defined(TRANSPARENT) && !defined(SHADOW_CATCHER)
  color.a = 1.0;
#endif
  s.baseColor = color.rgb * uColor_opacity.rgb;
  s.opacity = color.a * uColor_opacity.a * uIridescenceIntensity_alphaCutoff_alphaMultiplier.z;

  s.roughness = roughnessMetalness.x * uNormalScale_reflectivity_roughness_metalness.z;
  s.metalness = roughnessMetalness.y * uNormalScale_reflectivity_roughness_metalness.w;
  s.f0 = mix(vec3(reflectivity * uNormalScale_reflectivity_roughness_metalness.y), s.baseColor, s.metalness);
  return s;
}

// A reflecting layer of the surface.
struct Layer {
  vec3 normal;
  vec3 f0;
  float roughness;
  float intensity;
  float turn;
  float geometricTurn;
};

Layer baseLayer(Surface s) {
  return Layer(s.normal, s.f0, s.roughness, 1.0, s.turn, s.geometricTurn);
}

// The coat lies smoothly over the normal map.
Layer clearcoatLayer(Surface s) {
  vec3 coat = uCcIntensity_reflectivity_roughness;
  return Layer(s.geometricNormal, vec3(coat.y), coat.z, coat.x, s.geometricTurn, s.geometricTurn);
}
