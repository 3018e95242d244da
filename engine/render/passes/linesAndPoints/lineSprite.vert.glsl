#include <depthBias>

// A cylinder of unit length and diameter. Its axis, x, follows the line; its cross-section lies in the screen.
ATTRIBUTE(0) vec3 aPosition;

uniform mat4 uProjMatrix;
uniform vec3 uStart, uEnd; // in view space
uniform vec2 uWidth; // in normalised device units

void main() {
  gl_Position = projectWithBias(uProjMatrix, vec4(mix(uStart, uEnd, aPosition.x + 0.5), 1.0), 3.0);
  gl_Position.xy += uWidth * aPosition.yz * gl_Position.w;
}
