#include <clipping>

varying vec4 vSelectIndex;
#if CLIPPING_PLANE_COUNT
varying vec3 vWorldPosition;
#endif
DECL_OUTPUT_COLOR

void main() {
#if CLIPPING_PLANE_COUNT
  if (isClipped(vWorldPosition)) discard;
#endif
  OUTPUT_COLOR = vSelectIndex;
}
