// Image-based light, for the colour pass and the reflection trace. Follows `pbrSurface`.

#include <rgbmCodec>
#include <specularOcclusion>

uniform samplerCube sEnvDiffuse;
uniform samplerCube sEnvSpecular;
uniform sampler2D sEnvIntegratedBDRF;
uniform sampler2D sReflectionRefractionTexture;
uniform vec4 uReflectionRefractionMaxLod_envSpecularMaxLod_envIntensity_envMaxIntensity;
uniform mat3 uEnvRotation;
uniform float uGroundSize;

#define ENV_MAX_LOD uReflectionRefractionMaxLod_envSpecularMaxLod_envIntensity_envMaxIntensity.y
#ifdef NO_ENVIRONMENT
#define HAS_ENVIRONMENT false
#else
// An environment often arrives after the first frames.
#define HAS_ENVIRONMENT (uReflectionRefractionMaxLod_envSpecularMaxLod_envIntensity_envMaxIntensity.z != 0.0)
#endif

vec3 environmentRadiance(vec4 texel) {
  vec4 env = uReflectionRefractionMaxLod_envSpecularMaxLod_envIntensity_envMaxIntensity;
#if __VERSION__ == 100
  texel = RGBMToLinear(texel, env.w);
#endif
  return texel.rgb * env.z;
}

vec3 environmentDiffuse(vec3 normal) {
  if (!HAS_ENVIRONMENT) return vec3(0.0);
#ifdef WEBXR_ENVIRONMENT
  return environmentRadiance(textureCubeLod(sEnvSpecular, uEnvRotation * normal, ENV_MAX_LOD));
#else
  return environmentRadiance(textureCube(sEnvDiffuse, uEnvRotation * normal));
#endif
}

// A pixel in which the surface turns stands for a range of reflections.
float turnedRoughness(Layer layer, float turn) {
  return max(layer.roughness, min(8.0 * sqr(turn), 1.0));
}

float pixelRoughness(Layer layer) {
  return turnedRoughness(layer, layer.turn);
}

// For reflectances, which rise steeply towards the edge: there, a pixel stands for more than what is seen edge-on.
vec3 pixelView(vec3 V, Surface s) {
  float NdotV = dot(s.geometricNormal, V);
  return abs(NdotV) < s.geometricTurn ? V + s.geometricNormal * (s.geometricTurn - NdotV) : V;
}

// The share of a layer's reflection that the surface itself doesn't hide.
float reflectionOcclusion(Layer layer, vec3 V, float ao) {
  // A normal can face away from the viewer, and the power of a negative number is undefined.
  return computeSpecOcclusion(max(dot(layer.normal, V), 1e-6 - ao), ao, layer.roughness);
}

vec3 blurredEnvironment(vec3 direction, float roughness) {
  return environmentRadiance(textureCubeLod(sEnvSpecular, uEnvRotation * direction, roughness * ENV_MAX_LOD));
}

// What a layer sees of the environment, before its reflectance is applied.
vec3 environmentSpecular(Layer layer, vec3 V, float ao) {
  vec3 direction = reflect(-V, layer.normal);
#ifdef PROJECTED_GROUND
  // The lower half of the image lies on the plane z = 0, projected from uGroundSize above the origin.
  if (direction.z < 0.0) {
    direction = normalize(vPosition - direction * (vPosition.z / direction.z) - vec3(0.0, 0.0, uGroundSize));
  }
#endif
  float roughness = pixelRoughness(layer);
  vec3 light = blurredEnvironment(direction, roughness);
  // A lamp that covers a part of the pixel is grey in an accumulated still, and would often be white in a single frame.
  float excess = max(max(light.r, max(light.g, light.b)) - 0.5, 0.0);
  light /= 1.0 + 2.0 * sqr(roughness - layer.roughness) * excess;
  // A crease of a normal map turns far within a pixel, but is narrow. Blurred over that whole range, its reflection would
  // take in the lamps all around, so it is no brighter than one that is blurred little more than the shape asks for.
  float shapeRoughness = turnedRoughness(layer, layer.geometricTurn);
  if (shapeRoughness < roughness) light = min(light, blurredEnvironment(direction, mix(shapeRoughness, roughness, 0.15)));
  return light * reflectionOcclusion(layer, V, ao);
}

// The share of the environment that a layer of full intensity reflects.
vec3 calcPrefilteredColorMultiplier(Layer layer, vec3 V, float fresnelIntensity) {
  float NdotV = dot(layer.normal, V);
#ifdef INTEGRATED_BRDF
  vec2 brdf = texture2D(sEnvIntegratedBDRF, vec2(layer.roughness, max(NdotV, 0.00001))).rg;
  return layer.f0 * brdf.x + brdf.y * fresnelIntensity;
#else
  // The half vector of a mirror reflection is the normal, on the viewer's side.
  return layer.f0 + (1.0 - layer.f0) * pow(max(1.0 - abs(NdotV), 0.0001), 5.0) * fresnelIntensity;
#endif
}
