// The curve that TONEMAP selects. The numbers are those of `tonemapNumber`.

#define FILMIC 1
#define REINHARD 2
#define ACES 3
#define CINEON 4

#if TONEMAP == FILMIC
vec3 filmicCurve(vec3 x) {
  const float A = 0.20, B = 0.30, C = 0.10, D = 0.20, E = 0.01, F = 0.30;
  return (x * (A * x + C * B) + D * E) / (x * (A * x + B) + D * F) - E / F;
}
#endif

// Without a curve the colour is returned as it is, without the exposure.
vec3 tonemap(vec3 color, float exposure) {
  vec3 x = color * exposure;
#if TONEMAP == FILMIC
  return filmicCurve(2.0 * x) / filmicCurve(vec3(11.2));
#elif TONEMAP == REINHARD
  return x / (1.0 + x);
#elif TONEMAP == ACES
  // The matrices are written by rows, so they multiply from the right.
  vec3 v = x / 0.6 * mat3(0.59719, 0.35458, 0.04823, 0.07600, 0.90834, 0.01566, 0.02840, 0.13383, 0.83777);
  v = (v * (v + 0.0245786) - 0.000090537) / (v * (0.983729 * v + 0.4329510) + 0.238081);
  return v * mat3(1.60475, -0.53108, -0.07367, -0.10208, 1.10813, -0.00605, -0.00327, -0.07276, 1.07602);
#elif TONEMAP == CINEON
  // This fit includes the display gamma, which the composite applies again.
  vec3 y = max(x - 0.004, 0.0);
  return pow(y * (6.2 * y + 0.5) / (y * (6.2 * y + 1.7) + 0.06), vec3(2.2));
#else
  return color;
#endif
}
