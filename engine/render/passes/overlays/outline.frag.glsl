#include <common>

// Samples on a circle of SIZE pixels, about three pixels apart; a cross where that would be fewer than four.
#if SIZE > 2
#define SAMPLE_COUNT (2 * SIZE)
#else
#define SAMPLE_COUNT 4
#endif

uniform sampler2D sSourceTexture;
uniform vec4 uColor;
uniform vec2 uResolution;

varying vec2 vUV;
DECL_OUTPUT_COLOR

bool isCovered(vec2 uv) {
  return texture2DLod(sSourceTexture, uv, 0.0).r != 0.0;
}

bool isNearSilhouette() {
  for (int i = 0; i < SAMPLE_COUNT; i++) {
    float angle = PI2 * float(i) / float(SAMPLE_COUNT);
    if (isCovered(vUV + vec2(sin(angle), cos(angle)) * float(SIZE) / uResolution)) return true;
  }
  return false;
}

void main() {
  if (isCovered(vUV) || !isNearSilhouette()) discard;
  OUTPUT_COLOR = uColor;
}
