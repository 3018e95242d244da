ATTRIBUTE(0) vec4 aPosition;
ATTRIBUTE(3) vec3 aSelectIndex;

uniform mat4 uWorldViewProjMatrix;

#include <selectIndex>

void main() {
  gl_Position = uWorldViewProjMatrix * aPosition;
  writeSelectIndex(aSelectIndex);
}
