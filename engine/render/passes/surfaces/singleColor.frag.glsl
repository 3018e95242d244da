#include <clipping>

uniform vec4 uColor;
#if CLIPPING_PLANE_COUNT
varying vec3 vWorldPosition;
#endif
#ifdef ALPHA_CUTOFF
uniform sampler2D sOpacity;
uniform float uAlphaCutoff;
varying vec2 vUVOpacity;
#endif
DECL_OUTPUT_COLOR

void main() {
#ifdef ALPHA_CUTOFF
  if (texture2D(sOpacity, vUVOpacity).a < uAlphaCutoff) discard;
#endif
#if CLIPPING_PLANE_COUNT
  if (isClipped(vWorldPosition)) discard;
#endif
  OUTPUT_COLOR = uColor;
}
