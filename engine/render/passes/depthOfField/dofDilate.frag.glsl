// Spreads the blur of near objects over their neighbourhood along one axis, so that their edges turn soft.

#include <dofCommon>

uniform vec2 uOffset;

float smoothed; // a Gaussian of the magnitudes, for the background
float nearest;

void addPair(float k, float gaussian, float reach) {
  float before = readCoc(vUV - k * uOffset);
  float after = readCoc(vUV + k * uOffset);
  smoothed += gaussian * (abs(before) + abs(after));
  nearest = min(nearest, reach * min(before, after));
}

void main() {
  float own = readCoc(vUV);
  smoothed = 0.095474 * abs(own);
  nearest = min(own, 0.0);
  addPair(1.0, 0.094998, 0.95);
  addPair(2.0, 0.093585, 0.8);
  addPair(3.0, 0.091276, 0.75);
  addPair(4.0, 0.088139, 0.5);
  addPair(5.0, 0.084264, 0.3);
  writeCoc(READ_DEPTH(sDepth, vUV) > BACKGROUND_DEPTH ? smoothed : abs(own) > abs(nearest) ? own : nearest);
}
