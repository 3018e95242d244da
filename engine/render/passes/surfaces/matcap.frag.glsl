#include <srgbConversion>

uniform sampler2D sMatcapSampler;
uniform float uOpacity;

varying vec3 vNormal, vViewDir;
DECL_OUTPUT_COLOR

// The point of a mirror ball's image that reflects in the same direction.
vec2 getMatcapSamplerCoords(vec3 viewDirection, vec3 normal) {
  vec3 reflected = reflect(viewDirection, normal);
  return reflected.xy / max(2.0 * length(reflected + vec3(0.0, 0.0, 1.0)), 1e-6) + 0.5;
}

void main() {
  vec3 color = texture2D(sMatcapSampler, getMatcapSamplerCoords(vViewDir, normalize(vNormal))).rgb;
  OUTPUT_COLOR = vec4(sRGBtoLinear(color), uOpacity);
}
