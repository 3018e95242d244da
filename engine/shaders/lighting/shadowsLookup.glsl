// Filtered lookups in the shadow-map array: 1 is lit, 0 is in shadow.

#include <shadowsCubeUv>

// `coords` is (u, v, depth).
float multiSampleShadowMap(sampler2DArrayShadow map, vec3 coords, float layer) {
  vec4 center = vec4(coords.xy, layer, coords.z);
  vec4 up = vec4(1.0, 1.0, 0.0, 0.0) * float(INV_SHADOW_MAP_SIZE);
  vec4 down = vec4(1.0, -1.0, 0.0, 0.0) * float(INV_SHADOW_MAP_SIZE);
  return 0.2 * (texture(map, center) + texture(map, center + up) + texture(map, center - up)
    + texture(map, center + down) + texture(map, center - down));
}

float sampleCubicShadowMapMS(sampler2DArrayShadow map, vec3 lightPosition, vec3 position, vec2 projFactors, float firstLayer) {
  mat3 rotation;
  vec4 coords = cubemapCoords(position - lightPosition, projFactors, rotation);
  return multiSampleShadowMap(map, coords.xyz, firstLayer + coords.w);
}

float samplePlanarPerspectiveShadowMapMS(sampler2DArrayShadow map, vec3 position, mat4 viewProj, float layer) {
  vec4 clip = viewProj * vec4(position, 1.0);
  return multiSampleShadowMap(map, clip.xyz / clip.w * 0.5 + 0.5, layer);
}

float samplePlanarOrthogonalShadowMapMS(sampler2DArrayShadow map, vec3 position, mat4 viewProj, float layer) {
  vec3 ndc = (viewProj * vec4(position, 1.0)).xyz;
  return max(abs(ndc.x), abs(ndc.y)) <= 1.0 ? multiSampleShadowMap(map, ndc * 0.5 + 0.5, layer) : 1.0;
}
