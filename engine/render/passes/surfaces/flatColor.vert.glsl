#include <depthBias>

ATTRIBUTE(0) vec4 aPosition;

uniform mat4 uWorldViewMatrix, uProjMatrix;

varying vec3 vModelPosition;

void main() {
  vModelPosition = aPosition.xyz;
  gl_Position = projectWithBias(uProjMatrix, uWorldViewMatrix * aPosition, 1.0);
}
