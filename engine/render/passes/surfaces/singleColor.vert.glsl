#include <meshVertex>

#if CLIPPING_PLANE_COUNT
varying vec3 vWorldPosition;
#endif
#ifdef ALPHA_CUTOFF
uniform vec3 uOpacityUvTransformR0, uOpacityUvTransformR1;
varying vec2 vUVOpacity;
#endif

void main() {
  MeshVertex vertex = projectVertex();
#if CLIPPING_PLANE_COUNT
  vWorldPosition = (vertex.toWorld * vertex.position).xyz;
#endif
#ifdef ALPHA_CUTOFF
  vUVOpacity = transformUv(aUv0, uOpacityUvTransformR0, uOpacityUvTransformR1);
#endif
}
