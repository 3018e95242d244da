// The scene's lights with their shadows. In the arrays of a kind, the lights that cast shadows come first.

#define RECTANGLE_LIGHTS (SHADOWS_RECTANGLE_LIGHT_COUNT + RECTANGLE_LIGHT_COUNT)
#define SPHERE_LIGHTS (SHADOWS_SPHERE_LIGHT_COUNT + SPHERE_LIGHT_COUNT)
#define SPOT_LIGHTS (SHADOWS_SPOT_LIGHT_COUNT + SPOT_LIGHT_COUNT)
#define DIRECTIONAL_LIGHTS (SHADOWS_DIRECTIONAL_LIGHT_COUNT + DIRECTIONAL_LIGHT_COUNT)

#if RECTANGLE_LIGHTS
#define LIGHTING_RECTANGLE
uniform vec4 uRectangleLightPosition_ao[RECTANGLE_LIGHTS];
uniform vec4 uRectangleLightHalfWidth_projFactor1[RECTANGLE_LIGHTS];
uniform vec4 uRectangleLightHalfHeight_projFactor2[RECTANGLE_LIGHTS];
uniform vec4 uRectangleLightColor_dynamic[RECTANGLE_LIGHTS];
#endif
#if SPHERE_LIGHTS
uniform vec4 uSphereLightPosition_radius[SPHERE_LIGHTS];
uniform vec4 uSphereLightColor_dynamic[SPHERE_LIGHTS];
uniform float uSphereLightAO[SPHERE_LIGHTS];
#endif
#if SPOT_LIGHTS
uniform vec4 uSpotLightPosition_radius[SPOT_LIGHTS];
uniform vec4 uSpotLightDirection_innerCos[SPOT_LIGHTS];
uniform vec4 uSpotLightColor_outerCos[SPOT_LIGHTS];
uniform vec2 uSpotLightDynamic_ao[SPOT_LIGHTS];
#endif
#if SPHERE_LIGHTS || SPOT_LIGHTS
#define LIGHTING_DISK
#endif
#if DIRECTIONAL_LIGHTS
#define LIGHTING_DIRECTIONAL
uniform vec4 uDirectionalLightDirection_angleSin[DIRECTIONAL_LIGHTS];
uniform vec4 uDirectionalLightColor_dynamic[DIRECTIONAL_LIGHTS];
uniform float uDirectionalLightAO[DIRECTIONAL_LIGHTS];
#endif

#if SHADOWS_SPHERE_LIGHT_COUNT
uniform vec2 uSphereLightProjFactors[SHADOWS_SPHERE_LIGHT_COUNT];
#endif
#if SHADOWS_SPOT_LIGHT_COUNT
uniform mat4 uSpotLightShadowMatrix[SHADOWS_SPOT_LIGHT_COUNT];
#endif
#if SHADOWS_DIRECTIONAL_LIGHT_COUNT
uniform mat4 uDirectionalLightShadowMatrix[SHADOWS_DIRECTIONAL_LIGHT_COUNT];
#endif
#ifdef ENV_SHADOW
uniform mat4 uEnvShadowMatrix;
uniform vec4 uEnvShadowDirection_shadowIntensity;
#endif

#include <ltcAreaLights>
#include <luminance>

struct Lighting {
  vec3 diffuse;
  vec3 specular;
  vec2 shadowCatcher; // the luminance that shadows take away, and that there would be without them
  vec3 shadowPosition;
};

// Each of these reads one shadow, whose layer is the sum of the layers before it.
#ifdef SOFT_SHADOWS
uniform sampler2DArray sSoftShadows;
#define CUBE_LAYERS 1
#define CUBIC_SHADOW(sum, position, projFactors, layer) upsample(sSoftShadows, float(layer))
#define PERSPECTIVE_SHADOW(sum, matrix, layer) upsample(sSoftShadows, float(layer))
#define ORTHOGONAL_SHADOW(sum, matrix, layer) upsample(sSoftShadows, float(layer))
#elif __VERSION__ != 100
#include <shadowsLookup>
uniform sampler2DArrayShadow sShadowMaps;
#define CUBE_LAYERS 6
#define CUBIC_SHADOW(sum, position, projFactors, layer) sampleCubicShadowMapMS(sShadowMaps, position, sum.shadowPosition, projFactors, float(layer))
#define PERSPECTIVE_SHADOW(sum, matrix, layer) samplePlanarPerspectiveShadowMapMS(sShadowMaps, sum.shadowPosition, matrix, float(layer))
#define ORTHOGONAL_SHADOW(sum, matrix, layer) samplePlanarOrthogonalShadowMapMS(sShadowMaps, sum.shadowPosition, matrix, float(layer))
#endif

// Where the layers of each kind start.
#define ENVIRONMENT_LAYER 0
#ifdef ENV_SHADOW
#define RECTANGLE_LAYER 1
#else
#define RECTANGLE_LAYER 0
#endif
#define SPHERE_LAYER (RECTANGLE_LAYER + CUBE_LAYERS * SHADOWS_RECTANGLE_LIGHT_COUNT)
#define SPOT_LAYER (SPHERE_LAYER + CUBE_LAYERS * SHADOWS_SPHERE_LIGHT_COUNT)
#define DIRECTIONAL_LAYER (SPOT_LAYER + SHADOWS_SPOT_LIGHT_COUNT)

// `flags` is (dynamic, uses ambient occlusion).
void addLight(inout Lighting sum, vec3 diffuse, vec3 specular, float shadow, float ao, vec2 flags) {
  float factor = flags.y > 0.5 ? shadow * ao : shadow;
#ifdef LIGHTMAP
  if (flags.x > 0.0) sum.diffuse += diffuse * factor; // that of static lights is in the lightmap
#else
  sum.diffuse += diffuse * factor;
#endif
#ifdef SHADOW_CATCHER
  sum.shadowCatcher += vec2(1.0 - shadow, 1.0) * luminance(diffuse);
#else
  sum.specular += specular * factor;
#endif
}

void addDirectLights(inout Lighting sum, LtcLightingParams params, float ao) {
#if RECTANGLE_LIGHTS || SPHERE_LIGHTS || SPOT_LIGHTS || DIRECTIONAL_LIGHTS
  LtcSurface surface = ltcSurface(params);
  vec3 diffuse, specular;
#endif

#if RECTANGLE_LIGHTS
  for (int i = 0; i < RECTANGLE_LIGHTS; i++) { // unroll
    vec4 position = uRectangleLightPosition_ao[i];
    vec4 halfWidth = uRectangleLightHalfWidth_projFactor1[i];
    vec4 halfHeight = uRectangleLightHalfHeight_projFactor2[i];
    vec4 color = uRectangleLightColor_dynamic[i];
    float shadow = 1.0;
#if SHADOWS_RECTANGLE_LIGHT_COUNT
    if (i < SHADOWS_RECTANGLE_LIGHT_COUNT) shadow = CUBIC_SHADOW(sum, position.xyz, vec2(halfWidth.w, halfHeight.w), RECTANGLE_LAYER + CUBE_LAYERS * i);
#endif
    ltcRectangleLight(position.xyz, halfWidth.xyz, halfHeight.xyz, color.rgb, surface, diffuse, specular);
    addLight(sum, diffuse, specular, shadow, ao, vec2(color.w, position.w));
  }
#endif

#if SPHERE_LIGHTS
  for (int i = 0; i < SPHERE_LIGHTS; i++) { // unroll
    vec4 position = uSphereLightPosition_radius[i];
    vec4 color = uSphereLightColor_dynamic[i];
    float shadow = 1.0;
#if SHADOWS_SPHERE_LIGHT_COUNT
    if (i < SHADOWS_SPHERE_LIGHT_COUNT) shadow = CUBIC_SHADOW(sum, position.xyz, uSphereLightProjFactors[i], SPHERE_LAYER + CUBE_LAYERS * i);
#endif
    ltcSphereLight(position.xyz, position.w, color.rgb, surface, diffuse, specular);
    addLight(sum, diffuse, specular, shadow, ao, vec2(color.w, uSphereLightAO[i]));
  }
#endif

#if SPOT_LIGHTS
  for (int i = 0; i < SPOT_LIGHTS; i++) { // unroll
    vec4 position = uSpotLightPosition_radius[i];
    vec4 direction = uSpotLightDirection_innerCos[i];
    vec4 color = uSpotLightColor_outerCos[i];
    float shadow = 1.0;
#if SHADOWS_SPOT_LIGHT_COUNT
    if (i < SHADOWS_SPOT_LIGHT_COUNT) shadow = PERSPECTIVE_SHADOW(sum, uSpotLightShadowMatrix[i], SPOT_LAYER + i);
#endif
    float cone = spotLightAttenuation(position.xyz, direction.xyz, direction.w, color.w, vPosition);
    ltcDiskLight(position.xyz, direction.xyz, position.w, color.rgb * cone, surface, diffuse, specular);
    addLight(sum, diffuse, specular, shadow, ao, uSpotLightDynamic_ao[i]);
  }
#endif

#if DIRECTIONAL_LIGHTS
  for (int i = 0; i < DIRECTIONAL_LIGHTS; i++) { // unroll
    vec4 direction = uDirectionalLightDirection_angleSin[i];
    vec4 color = uDirectionalLightColor_dynamic[i];
    float shadow = 1.0;
#if SHADOWS_DIRECTIONAL_LIGHT_COUNT
    if (i < SHADOWS_DIRECTIONAL_LIGHT_COUNT) shadow = ORTHOGONAL_SHADOW(sum, uDirectionalLightShadowMatrix[i], DIRECTIONAL_LAYER + i);
#endif
    ltcDirectionalLight(direction.xyz, direction.w, color.rgb, surface, diffuse, specular);
    addLight(sum, diffuse, specular, shadow, ao, vec2(color.w, uDirectionalLightAO[i]));
  }
#endif
}

// How much of the environment's diffuse light is left by its one shadow.
float environmentShadow(Lighting sum, vec3 normal) {
#ifdef ENV_SHADOW
  float shadow = mix(1.0, ORTHOGONAL_SHADOW(sum, uEnvShadowMatrix, ENVIRONMENT_LAYER), uEnvShadowDirection_shadowIntensity.w);
  return mix(1.0, shadow, smoothstep(0.0, 1.0, dot(normal, uEnvShadowDirection_shadowIntensity.xyz)));
#else
  return 1.0;
#endif
}
