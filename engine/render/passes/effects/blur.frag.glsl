// One direction of a binomial blur. Each tap of a pair lies between two texels, and so reads both.

uniform sampler2D sSourceTexture;
uniform float uSourceLod;
uniform vec2 uStep;
uniform float uCenterWeight;
uniform vec2 uPairs[PAIR_COUNT]; // weight, offset in texels

varying vec2 vUV;
DECL_OUTPUT_COLOR

#if __VERSION__ == 100
#define READ(uv) texture2D(sSourceTexture, uv)
#else
#define READ(uv) textureLod(sSourceTexture, uv, uSourceLod)
#endif

void main() {
  vec4 sum = READ(vUV) * uCenterWeight;
  for (int i = 0; i < PAIR_COUNT; i++) {
    vec2 offset = uStep * uPairs[i].y;
    sum += (READ(vUV + offset) + READ(vUV - offset)) * uPairs[i].x;
  }
  OUTPUT_COLOR = sum;
}
