#include <depth>
#include <dofCommon>

#define FOCUS_BAND 20.0 // in scene units, on either side of the focus distance

uniform mat4 uProjectionMatrix;
uniform float uFocalDistance;

void main() {
  float depth = READ_DEPTH(sDepth, vUV);
  float offset = -getViewDepthDynamic(depth, uProjectionMatrix) - uFocalDistance;
  writeCoc(depth > BACKGROUND_DEPTH ? 1.0 : sign(offset) * clamp((abs(offset) - FOCUS_BAND) / uFocalDistance, 0.0, 1.0));
}
