// Hue, saturation and lightness all lie in 0..1.

vec3 convertRGBToHSL(vec3 c) {
  float high = max(c.r, max(c.g, c.b));
  float low = min(c.r, min(c.g, c.b));
  float d = high - low;
  if (d == 0.0) return vec3(0.0, 0.0, high);
  float lightness = (high + low) * 0.5;
  float range = lightness < 0.5 ? high + low : 2.0 - high - low;
  float hue = (c.r == high ? (c.g - c.b) / d : c.g == high ? 2.0 + (c.b - c.r) / d : 4.0 + (c.r - c.g) / d) / 6.0;
  return vec3(hue < 0.0 ? hue + 1.0 : hue, range == 0.0 ? 0.0 : d / range, lightness);
}

vec3 convertHSLToRGB(vec3 hsl) {
  float high = hsl.z < 0.5 ? hsl.z * (1.0 + hsl.y) : hsl.z + hsl.y - hsl.z * hsl.y;
  float low = 2.0 * hsl.z - high;
  vec3 t = fract(hsl.x + vec3(1.0, 0.0, -1.0) / 3.0);
  return low + (high - low) * clamp(min(6.0 * t, 4.0 - 6.0 * t), 0.0, 1.0);
}
