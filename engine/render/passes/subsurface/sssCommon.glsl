#include <checkerboard>
#include <luminance>

#define RED vec4(1.0, 0.0, 0.0, 0.0)
#define ALPHA vec4(0.0, 0.0, 0.0, 1.0)

uniform vec3 uInvResolution_temporalOffset;

varying vec2 vUV;
DECL_OUTPUT_COLOR

// The material's place in the uniform arrays. Rounding undoes the trip through a half float.
int getSlot(float index) {
  return int(index * 255.0 + 0.5) - 1;
}

vec4 readNeighbor(sampler2D image, vec2 offset) {
  return texture2DLod(image, vUV + offset * uInvResolution_temporalOffset.xy, 0.0);
}

// The mean of the two neighbours along an axis, and in w how much they differ. Beyond a silhouette the image holds
// leftovers of other passes, so a neighbour without an index doesn't count. `channel` selects the index.
vec4 estimateAlong(vec2 axis, sampler2D image, sampler2D indices, vec4 channel) {
  bool hasAfter = dot(readNeighbor(indices, axis), channel) > 0.0;
  bool hasBefore = dot(readNeighbor(indices, -axis), channel) > 0.0;
  vec3 after = readNeighbor(image, axis).rgb;
  vec3 before = readNeighbor(image, -axis).rgb;
  if (hasAfter && hasBefore) return vec4(0.5 * (after + before), abs(luminance(after - before)));
  return hasAfter ? vec4(after, 1e6) : hasBefore ? vec4(before, 1e6) : vec4(0.0, 0.0, 0.0, 1e7);
}

// A pixel holds either diffuse or specular light. The other is estimated along the smoother axis.
void uncheckerboard(sampler2D image, sampler2D indices, vec4 channel, out vec3 diffuse, out vec3 specular) {
  vec3 center = texture2DLod(image, vUV, 0.0).rgb;
  vec4 horizontal = estimateAlong(vec2(1.0, 0.0), image, indices, channel);
  vec4 vertical = estimateAlong(vec2(0.0, 1.0), image, indices, channel);
  vec3 estimate = horizontal.w > vertical.w ? vertical.rgb : horizontal.rgb;
  bool holdsSpecular = checkerboard(gl_FragCoord.xy, uInvResolution_temporalOffset.z) > 0.5;
  diffuse = holdsSpecular ? estimate : center;
  specular = holdsSpecular ? center : estimate;
}
