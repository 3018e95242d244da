// Gathers the diffuse light of one material over a disk. Each channel fades with the distance it has travelled.

#include <common>
#include <depth>
#include <random>
#include <readDepth>
#include <vogelDiskSample>
#include <sssCommon>

#define CENTER_DISTANCE 0.01

uniform sampler2D sDiffuseTexture;
uniform sampler2D sDepthTexture;
uniform mat4 uProjectionMatrix;
uniform vec4 uColor_radius[MAX_MATERIALS]; // extinction per channel, radius

vec4 getMaterial(int slot) {
#if __VERSION__ == 100
  for (int i = 0; i < MAX_MATERIALS; i++) if (i == slot) return uColor_radius[i];
  return vec4(0.0);
#else
  return uColor_radius[slot];
#endif
}

vec3 positionAt(vec2 uv) {
  return getViewPositionStatic(vec3(uv, READ_DEPTH(sDepthTexture, uv)), uProjectionMatrix);
}

// `path` is in radii.
vec4 scatter(vec3 light, float path, vec3 extinction) {
  return vec4(light * exp(-path * extinction), 1.0) * exp(-path);
}

void main() {
  vec4 center = texture2DLod(sDiffuseTexture, vUV, 0.0);
  OUTPUT_COLOR = vec4(0.0);
  if (center.a == 0.0) return;

  vec3 position = positionAt(vUV);
  vec4 material = getMaterial(getSlot(center.a));
  float radius = max(material.w, 0.01);
  vec4 projected = uProjectionMatrix * vec4(radius, radius, position.z, 1.0);
  vec2 pixels = 0.5 * projected.xy / projected.w / uInvResolution_temporalOffset.xy;
  vec2 disk = max(pixels.x, pixels.y) * uInvResolution_temporalOffset.xy;

  vec4 sum = scatter(center.rgb, CENTER_DISTANCE * radius, material.rgb);
  float rotation = PI2 * ditheringNoise(gl_FragCoord.xy, uInvResolution_temporalOffset.z);
  for (int i = 0; i < SAMPLE_COUNT; i++) {
    vec2 uv = vUV + VogelDiskSample(i, SAMPLE_COUNT, rotation) * disk;
    vec4 tap = texture2DLod(sDiffuseTexture, uv, 0.0);
    if (tap.a == center.a) sum += scatter(tap.rgb, distance(position, positionAt(uv)) / radius, material.rgb);
  }
  OUTPUT_COLOR = vec4(sum.rgb / max(sum.w, 0.00001), center.a);
}
