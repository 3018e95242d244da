#include <srgbConversion>

uniform sampler2D sSourceTexture;
uniform vec2 uFitScale; // the size of the view in sizes of the fitted image
uniform vec3 uUvTransformR0, uUvTransformR1;
uniform vec4 uColor;

varying vec2 vUV;
DECL_OUTPUT_COLOR

void main() {
  vec3 fitted = vec3((vUV - 0.5) * uFitScale + 0.5, 1.0);
  vec3 image = texture2D(sSourceTexture, vec2(dot(uUvTransformR0, fitted), dot(uUvTransformR1, fitted))).rgb;
  bool isInside = fitted.xy == clamp(fitted.xy, 0.0, 1.0);
  OUTPUT_COLOR = isInside ? vec4(sRGBtoLinear(image), 0.0) : uColor;
}
