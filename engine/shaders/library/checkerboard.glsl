#ifndef CHECKERBOARD
#define CHECKERBOARD

// 0 and 1 in turn from pixel to pixel; oddEven flips the pattern.
float checkerboard(vec2 pixel, float oddEven) {
  return mod(pixel.x + pixel.y + floor(oddEven), 2.0) > 0.5 ? 1.0 : 0.0;
}

#endif
