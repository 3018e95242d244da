#include <meshVertex>

ATTRIBUTE(7) vec3 aSelectIndex;

#if CLIPPING_PLANE_COUNT
varying vec3 vWorldPosition;
#endif

#include <selectIndex>

void main() {
  MeshVertex vertex = projectVertex();
#if CLIPPING_PLANE_COUNT
  vWorldPosition = (vertex.toWorld * vertex.position).xyz;
#endif
  writeSelectIndex(aSelectIndex);
}
