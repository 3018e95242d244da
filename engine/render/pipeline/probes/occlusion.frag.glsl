// Reduces a block of 4 x 4 texels to whether any of them is set or, for COMPARE, lies in front of the reference.

uniform sampler2D sValue;
uniform sampler2D sRefDepth;

out float oValue;

void main() {
  ivec2 last = textureSize(sValue, 0) - 1;
  bool isSet = false;
  for (int i = 0; i < 16; i++) {
    ivec2 texel = min(4 * ivec2(gl_FragCoord.xy) + ivec2(i & 3, i >> 2), last);
    float value = texelFetch(sValue, texel, 0).r;
#ifdef COMPARE
    isSet = isSet || value < texelFetch(sRefDepth, texel, 0).r;
#else
    isSet = isSet || value > 0.5;
#endif
  }
  oValue = float(isSet);
}
