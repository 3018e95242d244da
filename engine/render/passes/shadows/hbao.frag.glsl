// Walks outwards from each pixel and takes the highest horizon it finds.

#include <common>
#include <depth>
#include <random>

#define DEPTH_BIAS 0.9999
#define ANGLE_BIAS 0.2
#define TAP_DISTANCE_POW 1.4

uniform sampler2D sDepth;
uniform sampler2D sNormal;
uniform mat4 uProjectionMatrix;
uniform vec4 uScreenSize_invScreenSize;
uniform float uRadius;
uniform float uDepthBias;
uniform float uIntensity;
uniform float uResultPow;
uniform float uTemporalOffset;

varying vec2 vUV;
DECL_OUTPUT_COLOR

float occlusionAt(vec2 offset, vec3 position, vec3 normal) {
  vec4 clip = uProjectionMatrix * vec4(position.xy + offset, position.z, 1.0);
  vec2 uv = (floor((clip.xy / clip.w * 0.5 + 0.5) * uScreenSize_invScreenSize.xy) + 0.5) * uScreenSize_invScreenSize.zw;
  vec3 toTap = getViewPositionStatic(vec3(uv, textureLod(sDepth, uv, 0.0).r), uProjectionMatrix) - position;
  float dist = max(length(toTap), 1e-6);
  vec2 border = min(uv, 1.0 - uv);
  float edge = smoothstep(0.0, 0.01, min(border.x, border.y));
  float falloff = 1.0 - saturate(dist / uRadius - 1.0);
  return (dot(toTap, normal) / dist - ANGLE_BIAS) / (1.0 - ANGLE_BIAS) * edge * falloff;
}

void main() {
  OUTPUT_COLOR = vec4(1.0);
  ivec2 pixel = ivec2(gl_FragCoord.xy);
  float depth = texelFetch(sDepth, pixel, 0).r;
  if (depth == 1.0) return;
  vec3 position = getViewPositionStatic(vec3(vUV, depth * DEPTH_BIAS), uProjectionMatrix);
  position.z += uDepthBias;
  vec3 normal = texelFetch(sNormal, pixel, 0).rgb * 2.0 - 1.0;

  float firstAngle = 6.28 * interleavedGradientNoise(gl_FragCoord.xy, uTemporalOffset);
  float firstTap = interleavedGradientNoise(gl_FragCoord.xy * 1.5 + 51.0, uTemporalOffset * 2.0 + 7.1);
  float visibility = 0.0;
  for (int ray = 0; ray < RAY_COUNT; ray++) {
    float angle = float(ray) / float(RAY_COUNT) * 6.28 + firstAngle;
    vec2 direction = vec2(cos(angle), sin(angle));
    float occlusion = 0.0;
    for (int tap = 0; tap < TAPS_PER_RAY; tap++) {
      float reach = max(uRadius * pow((float(tap) + firstTap) / float(TAPS_PER_RAY), TAP_DISTANCE_POW), 1.0);
      occlusion = max(occlusion, occlusionAt(direction * reach, position, normal));
    }
    visibility += sqrt(1.0 - min(sqr(occlusion), 1.0)) / float(RAY_COUNT);
  }

  float normalFalloff = 0.65 + 0.35 * max(0.0, 1.5 * normal.z);
  float ao = 1.0 - pow(max((1.0 - visibility) * normalFalloff, 0.000001), uResultPow);
  OUTPUT_COLOR.r = pow(max(ao, 1e-9), 10.0 * uIntensity);
}
