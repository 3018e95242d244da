#include <common>
#include <random>
#include <vogelDiskSample>
#include <dofCommon>

uniform vec2 uMaxSize;

void main() {
  float coc = readCoc(vUV);
  if (abs(coc) <= 0.01) {
    OUTPUT_COLOR = readImage(vUV);
    return;
  }
  float rotation = PI2 * 6.28 * ditheringNoise(gl_FragCoord.xy, 0.0);
  vec4 sum = vec4(0.0);
  float total = 0.0;
  for (int i = 0; i < SAMPLE_COUNT; i++) {
    vec2 uv = vUV + VogelDiskSample(i, SAMPLE_COUNT, rotation) * uMaxSize * coc;
    float weight = sqr(readCoc(uv)); // what is in focus doesn't bleed
    sum += readImage(uv) * weight;
    total += weight;
  }
  OUTPUT_COLOR = sum / max(total, 0.0001);
}
