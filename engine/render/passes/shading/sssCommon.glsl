#include <checkerboard>
#include <luminance>

uniform vec3 uInvResolution_temporalOffset;

varying vec2 vUV;
DECL_OUTPUT_COLOR

// The material's place in the uniform arrays. Rounding undoes the trip through a half float.
int getSlot(float index) {
  return int(index * 255.0 + 0.5) - 1;
}

vec3 readNeighbor(sampler2D image, float x, float y) {
  return texture2DLod(image, vUV + vec2(x, y) * uInvResolution_temporalOffset.xy, 0.0).rgb;
}

// A pixel holds either diffuse or specular light. The other is estimated along the smoother axis.
void uncheckerboard(sampler2D image, vec3 center, out vec3 diffuse, out vec3 specular) {
  vec3 right = readNeighbor(image, 1.0, 0.0);
  vec3 left = readNeighbor(image, -1.0, 0.0);
  vec3 above = readNeighbor(image, 0.0, 1.0);
  vec3 below = readNeighbor(image, 0.0, -1.0);
  vec3 estimate = 0.5 * (abs(luminance(right - left)) > abs(luminance(above - below)) ? above + below : right + left);
  bool holdsSpecular = checkerboard(gl_FragCoord.xy, uInvResolution_temporalOffset.z) > 0.5;
  diffuse = holdsSpecular ? estimate : center;
  specular = holdsSpecular ? center : estimate;
}
