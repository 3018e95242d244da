#include <decalLift>

ATTRIBUTE(0) vec3 aPosition;

uniform mat4 uViewProjMatrix;
uniform vec3 uOffset;

void main() {
  gl_Position = liftToDecals(uViewProjMatrix * vec4(aPosition + uOffset, 1.0));
  gl_PointSize = 1.0;
}
