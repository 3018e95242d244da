#include <common>
#include <depth>
#include <srgbConversion>

uniform sampler2D sSourceTexture;
uniform vec2 uFitScale; // the size of the view in sizes of the fitted image
uniform vec3 uUvTransformR0, uUvTransformR1;
uniform vec4 uColor;

varying vec2 vUV;
DECL_OUTPUT_COLOR

#ifdef AROUND_VIEWER
uniform mat4 uProjectionMatrix, uViewMatrix;

// Longitude and latitude, from the middle of the scene's front. Both eyes see a point of the image in one direction.
vec2 getPlace() {
  vec3 viewDirection = getViewPositionPerspective(vec3(vUV, 0.5), uProjectionMatrix);
  vec3 direction = normalize((vec4(viewDirection, 0.0) * uViewMatrix).xyz);
  return vec2(atan(direction.x, direction.y) / PI2, asin(clamp(direction.z, -1.0, 1.0)) / PI) + 0.5;
}
// The longitude jumps behind the viewer, where derivatives would choose the smallest mipmap.
#define sampleImage(uv) texture2DLod(sSourceTexture, uv, 0.0)
#else
#define getPlace() vUV
#define sampleImage(uv) texture2D(sSourceTexture, uv)
#endif

void main() {
  vec3 fitted = vec3((getPlace() - 0.5) * uFitScale + 0.5, 1.0);
  vec3 image = sampleImage(vec2(dot(uUvTransformR0, fitted), dot(uUvTransformR1, fitted))).rgb;
  bool isInside = fitted.xy == clamp(fitted.xy, 0.0, 1.0);
  OUTPUT_COLOR = isInside ? vec4(sRGBtoLinear(image), 0.0) : uColor;
}
