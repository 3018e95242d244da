// What has to happen before anti-aliasing: straight alpha, bloom and the tone curve.

#include <luminance>
#include <tonemapOperators>

uniform sampler2D sSourceTexture;
uniform sampler2D sBloomTexture;
uniform float uExposure;

varying vec2 vUV;
DECL_OUTPUT_COLOR

void main() {
  vec4 color = texture2D(sSourceTexture, vUV);
#ifdef ALPHA
  // The frame keeps transmittance in alpha, and its colours are premultiplied.
  float coverage = 1.0 - color.a;
  color = coverage > 0.001 ? vec4(color.rgb / coverage, coverage) : vec4(0.0);
#else
  color.a = 1.0;
#endif
#ifdef BLOOM
  vec3 bloom = texture2D(sBloomTexture, vUV).rgb;
  color.rgb += bloom;
#ifndef PREMULTIPLIED_ALPHA
  color.a = clamp(color.a + luminance(bloom) * uExposure, 0.0, 1.0);
#endif
#endif
  OUTPUT_COLOR = vec4(tonemap(color.rgb, uExposure), color.a);
}
