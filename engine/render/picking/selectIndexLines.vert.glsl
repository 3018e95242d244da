ATTRIBUTE(0) vec4 aPosition;
ATTRIBUTE(3) vec3 aSelectIndex;

uniform mat4 uWorldViewProjMatrix;
#if CLIPPING_PLANE_COUNT
uniform mat4 uWorldMatrix;
varying vec3 vWorldPosition;
#endif

#include <selectIndex>

void main() {
  gl_Position = uWorldViewProjMatrix * aPosition;
#if CLIPPING_PLANE_COUNT
  vWorldPosition = (uWorldMatrix * aPosition).xyz;
#endif
  writeSelectIndex(aSelectIndex);
}
