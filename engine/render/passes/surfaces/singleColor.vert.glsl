#include <meshVertex>

#ifdef ALPHA_CUTOFF
uniform vec3 uOpacityUvTransformR0, uOpacityUvTransformR1;
varying vec2 vUVOpacity;
#endif

void main() {
  projectVertex();
#ifdef ALPHA_CUTOFF
  vUVOpacity = transformUv(aUv0, uOpacityUvTransformR0, uOpacityUvTransformR1);
#endif
}
