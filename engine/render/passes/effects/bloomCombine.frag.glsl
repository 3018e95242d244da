#include <flatMipmaps>

uniform sampler2D uBlurred;
uniform float uBloomRadius;
uniform float uIntensity;
uniform vec2 uInvTextureSize;

varying vec2 vUV;
DECL_OUTPUT_COLOR

// The radius shifts weight from the fine levels to the coarse ones.
vec3 level(float lod, float factor) {
#if __VERSION__ == 100
  vec3 color = texture2D(uBlurred, flatMipmapUV(vUV, lod, uInvTextureSize)).rgb;
#else
  vec3 color = textureLod(uBlurred, vUV, lod).rgb;
#endif
  return color * mix(factor, 1.2 - factor, uBloomRadius);
}

void main() {
  vec3 sum = level(0.0, 1.1) + level(1.0, 0.9) + level(2.0, 0.6) + level(3.0, 0.3) + level(4.0, 0.1);
  OUTPUT_COLOR = vec4(sum * uIntensity, 1.0);
}
