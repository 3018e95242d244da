#include <dofCommon>

uniform sampler2D sBlurred;

void main() {
  OUTPUT_COLOR = mix(readImage(vUV), texture2DLod(sBlurred, vUV, 1.0), smoothstep(0.05, 0.3, abs(readCoc(vUV))));
}
