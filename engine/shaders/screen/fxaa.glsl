// Fast approximate anti-aliasing (Lottes 2011). The image must be filtered bilinearly. `texels` is the same image, for the
// reads that need no filter if the texels fall on the pixels.

#include <luminance>

#define EDGE_THRESHOLD_MIN 0.0312
#define EDGE_THRESHOLD_MAX 0.125
#define ITERATIONS 12
#define SUBPIXEL_QUALITY 0.75
#define QUALITY(i) (i < 5 ? 1.0 : i == 5 ? 1.5 : i < 10 ? 2.0 : i == 10 ? 4.0 : 8.0)

#if __VERSION__ == 100
#define NEIGHBOR_LUMA(x, y) luminance(texture2D(texels, uv + vec2(x, y) * texel).rgb)
#else
#define NEIGHBOR_LUMA(x, y) luminance(textureLodOffset(texels, uv, 0.0, ivec2(x, y)).rgb)
#endif

vec4 fxaa(sampler2D image, sampler2D texels, vec2 uv, vec2 texel) {
  vec4 color = texture2DLod(texels, uv, 0.0);
  float center = luminance(color.rgb);
  float down = NEIGHBOR_LUMA(0, -1);
  float up = NEIGHBOR_LUMA(0, 1);
  float left = NEIGHBOR_LUMA(-1, 0);
  float right = NEIGHBOR_LUMA(1, 0);
  float brightest = max(center, max(max(down, up), max(left, right)));
  float range = brightest - min(center, min(min(down, up), min(left, right)));
  if (range < max(EDGE_THRESHOLD_MIN, brightest * EDGE_THRESHOLD_MAX)) return color;

  // Which way does the edge run?
  float downLeft = NEIGHBOR_LUMA(-1, -1);
  float downRight = NEIGHBOR_LUMA(1, -1);
  float upLeft = NEIGHBOR_LUMA(-1, 1);
  float upRight = NEIGHBOR_LUMA(1, 1);
  float leftCorners = downLeft + upLeft;
  float rightCorners = downRight + upRight;
  bool horizontal =
    abs(leftCorners - 2.0 * left) + 2.0 * abs(down + up - 2.0 * center) + abs(rightCorners - 2.0 * right) >=
    abs(upLeft + upRight - 2.0 * up) + 2.0 * abs(left + right - 2.0 * center) + abs(downLeft + downRight - 2.0 * down);

  // On which side of the pixel does it lie?
  vec2 sides = horizontal ? vec2(down, up) : vec2(left, right);
  vec2 gradients = abs(sides - center);
  bool firstSide = gradients.x >= gradients.y;
  vec2 along = horizontal ? vec2(texel.x, 0.0) : vec2(0.0, texel.y);
  vec2 across = (texel - along) * (firstSide ? -1.0 : 1.0);
  float localAverage = 0.5 * ((firstSide ? sides.x : sides.y) + center);
  float threshold = 0.25 * max(gradients.x, gradients.y);

  // Walk to both of its ends. Distances are in texels.
  vec2 start = uv + 0.5 * across;
  vec2 distances = vec2(QUALITY(0));
  vec2 deltas = vec2(0.0);
  bvec2 reached = bvec2(false);
  for (int i = 1; i < ITERATIONS; i++) {
    if (!reached.x) deltas.x = luminance(texture2DLod(image, start - along * distances.x, 0.0).rgb) - localAverage;
    if (!reached.y) deltas.y = luminance(texture2DLod(image, start + along * distances.y, 0.0).rgb) - localAverage;
    reached = greaterThanEqual(abs(deltas), vec2(threshold));
    if (all(reached)) break;
    distances += vec2(not(reached)) * QUALITY(i);
  }

  float nearerDelta = distances.x < distances.y ? deltas.x : deltas.y;
  bool correctVariation = (nearerDelta < 0.0) != (center < localAverage);
  float offset = correctVariation ? 0.5 - min(distances.x, distances.y) / (distances.x + distances.y) : 0.0;

  float average = (2.0 * (down + up + left + right) + leftCorners + rightCorners) / 12.0;
  float subpixel = smoothstep(0.0, 1.0, abs(average - center) / range);
  return texture2DLod(image, uv + across * max(offset, subpixel * subpixel * SUBPIXEL_QUALITY), 0.0);
}
