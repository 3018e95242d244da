#ifndef RGBM_CODEC
#define RGBM_CODEC

vec4 RGBMToLinear(vec4 value, float range) {
  return vec4(value.rgb * value.a * range, 1.0);
}

vec4 LinearToRGBM(vec4 color, float range) {
  float m = ceil(clamp(max(color.r, max(color.g, color.b)) / range, 0.0, 1.0) * 255.0) / 255.0;
  return m > 0.0 ? vec4(color.rgb / (m * range), m) : vec4(0.0);
}

#endif
