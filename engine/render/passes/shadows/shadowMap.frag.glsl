#include <clipping>

#define SLOPE_BIAS 1.8
#define CONSTANT_BIAS (3.0 / 65536.0) // three steps of the 16-bit map

#if CLIPPING_PLANE_COUNT
varying vec3 vWorldPosition;
#endif
#ifdef ALPHA_CUTOFF
uniform sampler2D sOpacity;
uniform vec2 uAlphaCutoff_opacityValue;
varying vec2 vUVOpacity;
#endif

void main() {
  gl_FragDepth = gl_FragCoord.z + fwidth(gl_FragCoord.z) * SLOPE_BIAS + CONSTANT_BIAS;
#ifdef ALPHA_CUTOFF
  if (texture2D(sOpacity, vUVOpacity).a * uAlphaCutoff_opacityValue.y < uAlphaCutoff_opacityValue.x) discard;
#endif
#if CLIPPING_PLANE_COUNT
  if (isClipped(vWorldPosition)) discard;
#endif
}
