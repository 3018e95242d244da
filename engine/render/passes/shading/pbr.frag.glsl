#if defined(SSR) && defined(TRANSPARENT)
#define CALC_SSR
#endif
#if defined(REFRACTION) && __VERSION__ != 100
#define COVERED_IN_PART
#endif
#if defined(SSAO) && !defined(TRANSPARENT)
#define SCREEN_SPACE_AO
#endif

uniform vec2 uInvResolution;
uniform float uFresnelIntensity;
uniform float uExposure;
uniform vec2 uFading_nearPlane_density;
uniform vec4 uHighlightColor;
uniform vec3 uCcTint;
uniform float uSSSIndex;
uniform bool uCalcSSR;
uniform sampler2D sIridescence;
uniform sampler2D sSSAO;
uniform sampler2D sSSR;

#include <checkerboard>
#include <pbrSurface>
#include <pbrEnvironment>
#if defined(SCREEN_SPACE_AO) || defined(SOFT_SHADOWS)
#include <pbrUpsampling>
#endif
#include <pbrLights>
#ifdef CALC_SSR
#include <ssrTracing>
#endif
#ifdef REFRACTION
#include <pbrRefraction>
#endif

DECL_OUTPUT_COLOR
#if defined(SSS) && __VERSION__ != 100
layout(location = 1) out float oSSSIndex;
#endif

#ifdef LIGHTMAP
#include <lightmap>
#endif

// Replaces the environment reflection of the outermost layer by what screen-space reflections have found.
vec3 withScreenSpaceReflection(vec3 environment, Surface s, Layer layer, float metalness, vec3 V) {
#ifdef CALC_SSR
  if (uCalcSSR) {
    SsrSurface traced = SsrSurface(vPosition, V, getOrthonormalBasis(s.normal), layer.f0, layer.intensity, layer.roughness, metalness);
    float hitDistance;
    vec4 reflection = ssr(sReflectionRefractionTexture, traced, uViewMatrix, uProjectionMatrix, uCameraClipPlanes_sceneRadius_temporalOffset, hitDistance);
    return mix(environment, reflection.rgb, reflection.a);
  }
#endif
#ifdef SSR
  return texelFetch(sSSR, ivec2(gl_FragCoord.xy), 0).rgb;
#else
  return environment;
#endif
}

vec3 reflections(Surface s, vec3 V) {
  Layer base = baseLayer(s);
  vec3 fresnelV = pixelView(V, s);
  vec3 reflected = vec3(0.0);
  if (HAS_ENVIRONMENT) reflected = environmentSpecular(base, V, s.ao) * calcPrefilteredColorMultiplier(base, fresnelV, uFresnelIntensity);
#ifdef CLEARCOAT
  Layer coat = clearcoatLayer(s);
  vec3 coatShare = saturate(calcPrefilteredColorMultiplier(coat, fresnelV, uFresnelIntensity) * coat.intensity);
  vec3 total = withScreenSpaceReflection(environmentSpecular(coat, V, s.ao) * coatShare, s, coat, coat.f0.x, V);
#ifndef SHADOW_CATCHER
  total += reflected * sqr(1.0 - coatShare) * uCcTint;
#endif
  return total;
#elif defined(SSR) || !defined(SHADOW_CATCHER)
  return withScreenSpaceReflection(reflected, s, base, s.metalness, V);
#else
  return vec3(0.0);
#endif
}

void main() {
  vec3 viewPosition = (uViewMatrix * vec4(vPosition, 1.0)).xyz;
  vec3 V = uProjectionMatrix[3][3] == 0.0
    ? normalize(uCameraPosition - vPosition)
    : vec3(uViewMatrix[0].z, uViewMatrix[1].z, uViewMatrix[2].z);
#if defined(SCREEN_SPACE_AO) || defined(SOFT_SHADOWS)
  prepareUpsampling(viewPosition); // takes derivatives, so it comes before anything is discarded
#endif
#ifdef COVERED_IN_PART
  vec2 slope = vec2(dFdx(gl_FragCoord.z), dFdy(gl_FragCoord.z));
#endif
  Surface s = decodeSurface();
#ifdef CLEARCOAT
  vec3 tint = uCcTint;
#else
  vec3 tint = vec3(1.0);
#endif

#ifdef SCREEN_SPACE_AO
  s.ao = min(s.ao, upsample(sSSAO));
#else
  s.ao = min(s.ao, 1.0);
#endif
  s.ao *= 0.5 + 0.5 * max(dot(s.normal, s.geometricNormal), 0.0);

  Lighting sum = Lighting(vec3(0.0), vec3(0.0), vec2(0.0), vPosition + s.normal);
  float ambientShare = s.ao * environmentShadow(sum, s.normal);
  Layer coat = clearcoatLayer(s);
  addDirectLights(sum, LtcLightingParams(s.normal, pixelView(V, s), vPosition, pixelRoughness(baseLayer(s)), s.f0, tint,
    coat.normal, coat.intensity, pixelRoughness(coat), coat.f0, uFresnelIntensity), s.ao);

#ifdef LIGHTMAP
  sum.diffuse += readLightmap(vUVLightmap, gl_FragCoord.xy * uInvResolution);
#else
  vec3 ambient = environmentDiffuse(s.normal);
  sum.diffuse += ambient * ambientShare;
  sum.shadowCatcher += vec2(1.0 - ambientShare, 1.0) * luminance(ambient);
#endif

#ifdef REFRACTION
  addRefraction(sum, s, V, viewPosition.z, tint);
#endif

  vec3 reflected = reflections(s, V);
#ifdef COVERED_IN_PART
  reflected = dimBesideCover(reflected, slope);
#endif
  vec3 specular = sum.specular + reflected;
#ifdef IRIDESCENCE
  vec3 iridescence = sRGBtoLinear(texture2D(sIridescence, vec2(0.0, dot(V, s.normal))).rgb);
  specular *= mix(vec3(1.0), iridescence, uIridescenceIntensity_alphaCutoff_alphaMultiplier.x);
#endif
  vec3 diffuse = (sum.diffuse * s.baseColor * (1.0 - s.metalness) + s.emission) * tint;
#if HIGHLIGHT == 2
  diffuse += uHighlightColor.rgb;
#endif

#ifdef SHADOW_CATCHER
  s.opacity *= saturate(sum.shadowCatcher.x / max(sum.shadowCatcher.y, 0.001));
#endif
#ifdef FADING
  s.opacity *= exp(-max(-viewPosition.z - uFading_nearPlane_density.x, 0.0) * uFading_nearPlane_density.y);
#endif

#ifdef SSS
  // The subsurface pass needs the two apart, and takes the missing one from the neighbours.
  vec3 color = checkerboard(gl_FragCoord.xy, uCameraClipPlanes_sceneRadius_temporalOffset.w) > 0.5 ? specular : diffuse;
#if __VERSION__ != 100
  oSSSIndex = uSSSIndex;
#endif
#else
  vec3 color = diffuse + specular;
#endif
#if HIGHLIGHT == 1
  color = mix(color, uHighlightColor.rgb, uHighlightColor.a);
#endif
#if __VERSION__ == 100
  color *= uExposure; // the target has 8 bits
#endif
  OUTPUT_COLOR = vec4(min(color, HALF_FLOAT_MAX), s.opacity);
}
