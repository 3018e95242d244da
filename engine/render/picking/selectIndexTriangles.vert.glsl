#include <meshVertex>

ATTRIBUTE(7) vec3 aSelectIndex;

#include <selectIndex>

void main() {
  projectVertex();
  writeSelectIndex(aSelectIndex);
}
