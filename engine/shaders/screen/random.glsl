#ifndef RANDOM
#define RANDOM

// A hash of a coordinate, in [0, 1).
highp float rand(highp vec2 co) {
  highp float t = dot(co, vec2(12.9898, 78.233));
  return fract(sin(mod(t, 3.14)) * 43758.5453);
}

// In [0, 1). A different `frame` gives a different pattern.
float interleavedGradientNoise(vec2 pixel, float frame) {
  pixel += frame * vec2(47.0, 17.0) * 0.695;
  return fract(52.9829189 * fract(dot(pixel, vec2(0.06711056, 0.00583715))));
}

// An ordered dither with some noise on top, in [0, 1.2).
float ditheringNoise(vec2 pixel, float frame) {
  float dither = fract((pixel.x + 2.0 * pixel.y - 1.5 + frame) / 5.0);
  float noise = fract(dot(vec2(171.0, 231.0) / 71.0, pixel));
  return (5.0 * dither + noise) * 1.2 / 6.0;
}

#endif
