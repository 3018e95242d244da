#include <luminance>

uniform sampler2D sColor;
uniform float uThreshold;
uniform float uCurve;
uniform float uCurveExp;

varying vec2 vUV;
DECL_OUTPUT_COLOR

void main() {
  vec3 color = max(texture2D(sColor, vUV).rgb - uThreshold, 0.0);
  float brightness = luminance(color);
  // Nearly linear for dim light, logarithmic for bright light.
  if (uCurve > 0.0 && brightness > 0.0) {
    color *= max(log2(brightness + uCurveExp) - uCurve, 0.0) * uCurveExp * 0.7 / brightness;
  }
  OUTPUT_COLOR = vec4(color, 1.0);
}
