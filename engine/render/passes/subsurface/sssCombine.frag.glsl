// Puts the specular light back on top of the scattered diffuse light.

#include <sssCommon>

uniform sampler2D sSourceTexture;
uniform sampler2D uSSSTexture;
uniform vec4 uStrength[(MAX_MATERIALS + 3) / 4]; // four materials each: a float would take a whole vector
uniform float uAlphaMultiplier;

float getStrength(int slot) {
#if __VERSION__ == 100
  for (int i = 0; i < MAX_MATERIALS; i++) {
    if (i == slot) return dot(uStrength[i / 4], vec4(equal(ivec4(i - i / 4 * 4), ivec4(0, 1, 2, 3))));
  }
  return 0.0;
#else
  return uStrength[slot / 4][slot % 4];
#endif
}

// Pixels of other surfaces are black, so they have no weight.
vec4 weighted(float x, float y) {
  vec3 color = readNeighbor(uSSSTexture, vec2(x, y)).rgb;
  return vec4(color, 1.0) * luminance(color);
}

void main() {
  vec4 scattered = texture2DLod(uSSSTexture, vUV, 0.0);
  if (scattered.a == 0.0) discard;

  vec4 sum = weighted(0.0, 0.0) + weighted(-1.0, 0.0) + weighted(1.0, 0.0) + weighted(0.0, -1.0) + weighted(0.0, 1.0);

  vec3 diffuse, specular;
  uncheckerboard(sSourceTexture, uSSSTexture, ALPHA, diffuse, specular);
  diffuse = mix(diffuse, sum.rgb / max(sum.w, 1e-9), getStrength(getSlot(scattered.a)));
  OUTPUT_COLOR = vec4(specular + diffuse, texture2DLod(sSourceTexture, vUV, 0.0).a * uAlphaMultiplier);
}
