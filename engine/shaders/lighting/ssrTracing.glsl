// Traces reflection rays through a depth buffer.

#include <depth>
#include <importanceSampling>
#include <random>

#define NO_HIT_DISTANCE 1000000.0

uniform sampler2D sReflectionRefractionDepthTexture;
uniform vec4 uSSR_rayCount_stepCount_maxRoughness_fadeBorder;
uniform vec2 uSSR_thicknessFactor_maxRaySpread;
uniform vec4 uSSRThresholds; // roughness at which reflections begin to fade and are gone: dielectric, metal

struct SsrSurface {
  vec3 position;
  vec3 viewDir;
  mat3 tangentBasis;
  vec3 f0;
  float intensity;
  float roughness;
  float metalness;
};

// Marches in even steps up to the first hit, then bisects. Returns (uv, view depth, 1), or zeros for a miss.
vec4 raymarch(vec3 origin, vec3 direction, float maxLength, float zNear, mat4 P, float random) {
  float steps = uSSR_rayCount_stepCount_maxRoughness_fadeBorder.y;
  float rayLength = origin.z + direction.z * maxLength > -zNear ? (-zNear - origin.z) / direction.z : maxLength;
  vec4 start = P * vec4(origin, 1.0);
  vec4 end = P * vec4(origin + direction * rayLength, 1.0);
  vec4 span = end - start;
  if (max(abs(end.x), abs(end.y)) > abs(end.w)) {
    // Cut at the sides of the view.
    vec2 side = sign(end.xy);
    vec2 t = -(side * start.xy - start.w) / (side * span.xy - span.w);
    span *= min(t.x > 0.0 ? t.x : 1.0, t.y > 0.0 ? t.y : 1.0);
  }

  vec4 stride = span / steps;
  float thickness = length(vec3(stride.x / P[0][0], stride.y / P[1][1], stride.z)) * uSSR_thicknessFactor_maxRaySpread.x;
  vec4 hit = vec4(0.0);
  vec4 Q = start;
  for (float i = 0.0; i < steps; i++) {
    vec4 advance = i == 0.0 ? stride * (random * 0.9 + 0.1) : stride;
    vec4 probe = Q + advance;
    vec2 uv = probe.xy / probe.w * 0.5 + 0.5;
    float z = getViewDepthDynamic(textureLod(sReflectionRefractionDepthTexture, uv, 0.0).r, P);
    float behind = probe.z - (z * P[2][2] + P[3][2]);
    if (behind > 0.0 && behind < thickness) hit = vec4(uv, z, 1.0);
    else Q = probe;
    if (hit.w > 0.0) stride = advance * 0.5;
  }
  return hit;
}

// Returns the reflected colour and the share of rays that hit. `camera` is (near, far, scene radius, frame).
vec4 ssrSample(sampler2D image, SsrSurface surface, mat4 view, mat4 P, vec4 camera, out float hitDistance) {
  float rays = uSSR_rayCount_stepCount_maxRoughness_fadeBorder.x;
  float roughness = surface.roughness * uSSR_rayCount_stepCount_maxRoughness_fadeBorder.z;
  float fadeBorder = max(uSSR_rayCount_stepCount_maxRoughness_fadeBorder.w, 1e-6);
  bool perspective = P[3][3] == 0.0;
  vec3 origin = (view * vec4(surface.position, 1.0)).xyz;
  vec3 wo = surface.viewDir * surface.tangentBasis;
  wo.z = max(wo.z, 0.001);

  vec4 sum = vec4(0.0);
  hitDistance = NO_HIT_DISTANCE;
  for (float i = 0.0; i < rays; i++) {
    vec2 seed = vec2(0.1 * i + surface.position.x * surface.position.y, surface.position.z);
    float r0 = interleavedGradientNoise(gl_FragCoord.xy + seed, camera.w);
    float r1 = interleavedGradientNoise(gl_FragCoord.xx - seed, camera.w);
    float r2 = interleavedGradientNoise(gl_FragCoord.xy + vec2(i, -i), camera.w);

    vec3 wi;
    vec4 weight = ImportanceSampleGgxVdn(wo, surface.f0, roughness, r0 * uSSR_thicknessFactor_maxRaySpread.y, r1, wi);
    vec3 direction = mat3(view) * (surface.tangentBasis * wi);
    vec4 hit = raymarch(origin, direction, 2.0 * camera.z, perspective ? camera.x : 0.0, P, r2);

    vec2 border = min(hit.xy, 1.0 - hit.xy);
    float valid = weight.a * hit.w * sqr(smoothstep(0.0, 1.0, min(border.x, border.y) / fadeBorder));
    sum += vec4(textureLod(image, hit.xy, 0.0).rgb * saturate(weight.rgb * surface.intensity), 1.0) * valid;

    vec2 ndc = hit.xy * 2.0 - 1.0;
    vec2 xy = (perspective ? -(ndc + P[2].xy) * hit.z : ndc - P[3].xy) / vec2(P[0][0], P[1][1]);
    hitDistance = min(hitDistance, distance(vec3(xy, hit.z), origin));
  }

  vec4 result = vec4(sum.rgb / max(sum.a, 1.0), sum.a / rays);
  if (any(isnan(result)) || any(lessThan(result, vec4(0.0))) || any(greaterThan(result, vec4(10000.0)))) {
    hitDistance = 1.0;
    return vec4(0.0);
  }
  return result;
}

// `ssrSample`, faded out between the roughness thresholds. Rougher surfaces aren't traced.
vec4 ssr(sampler2D image, SsrSurface surface, mat4 view, mat4 P, vec4 camera, out float hitDistance) {
  vec2 thresholds = mix(uSSRThresholds.xy, uSSRThresholds.zw, surface.metalness);
  hitDistance = NO_HIT_DISTANCE;
  if (surface.roughness >= thresholds.y) return vec4(0.0);
  vec4 reflection = ssrSample(image, surface, view, P, camera, hitDistance);
  if (surface.roughness > thresholds.x) reflection.a *= (thresholds.y - surface.roughness) / (thresholds.y - thresholds.x);
  return reflection;
}
