// Averages each pixel with neighbours on the same surface, leaving out those whose colour stands out.

#include <common>
#include <bilateral>
#include <depth>

#define SAMPLE_COUNT 7
const vec2 OFFSETS[SAMPLE_COUNT] = vec2[](vec2(0, 1), vec2(-2, 1), vec2(2, -3), vec2(-3, 0), vec2(1, 2), vec2(-1, -2), vec2(3, 0));

uniform sampler2D sColor;
uniform sampler2D sDepth;
uniform sampler2D sNormal;
uniform mat4 uProjectionMatrix;
uniform vec2 uInvResolutionMulRadius;

varying vec2 vUV;
DECL_OUTPUT_COLOR

void main() {
  ivec2 pixel = ivec2(gl_FragCoord.xy);
  float depth = texelFetch(sDepth, pixel, 0).r;
  if (depth == 1.0) discard;
  vec4 center = texelFetch(sColor, pixel, 0);
  OUTPUT_COLOR = center;
  if (center.a <= 0.0) return;

  ivec2 last = textureSize(sColor, 0) - 1;
  vec3 mean = vec3(0.0);
  vec3 squares = vec3(0.0);
  for (int i = 0; i < 9; i++) {
    vec3 color = texelFetch(sColor, clamp(pixel + ivec2(i % 3, i / 3) - 1, ivec2(0), last), 0).rgb;
    mean += color / 9.0;
    squares += color * color / 9.0;
  }
  vec3 deviation = sqrt(max(squares - mean * mean, 0.0001));

  vec4 surface = texelFetch(sNormal, pixel, 0);
  vec4 plane = tangentPlane(getViewPositionStatic(vec3(vUV, depth), uProjectionMatrix), surface.rgb * 2.0 - 1.0);
  vec4 sum = all(lessThan(abs(center.rgb - mean), deviation)) ? vec4(center.rgb, 1.0) : vec4(0.0);
  for (int i = 0; i < SAMPLE_COUNT; i++) {
    vec2 uv = vUV + OFFSETS[i] * uInvResolutionMulRadius * center.a;
    vec3 color = textureLod(sColor, uv, 0.0).rgb;
    if (!all(lessThan(abs(color - mean), deviation))) continue;
    vec4 other = textureLod(sNormal, uv, 0.0);
    vec3 position = getViewPositionStatic(vec3(uv, textureLod(sDepth, uv, 0.0).r), uProjectionMatrix);
    sum += vec4(color, 1.0) * planeWeight(plane, position)
      * pow(max(dot(other.rgb * 2.0 - 1.0, plane.xyz), 0.0001), 64.0)
      * sqr(max(1.0 - abs(other.a - surface.a), 0.0001));
  }
  if (sum.w > 0.01) OUTPUT_COLOR.rgb = sum.rgb / sum.w;
}
