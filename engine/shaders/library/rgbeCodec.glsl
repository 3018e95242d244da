#ifndef RGBE_CODEC
#define RGBE_CODEC

vec4 RGBEToLinear(vec4 value) {
  return vec4(value.rgb * exp2(value.a * 255.0 - 128.0), 1.0);
}

vec4 LinearToRGBE(vec4 color) {
  float brightest = max(color.r, max(color.g, color.b));
  if (brightest <= 0.0) return vec4(0.0);
  float exponent = clamp(ceil(log2(brightest)), -128.0, 127.0);
  return vec4(color.rgb / exp2(exponent), (exponent + 128.0) / 255.0);
}

#endif
