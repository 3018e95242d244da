#include <depthBias>

ATTRIBUTE(0) vec4 aPosition;
ATTRIBUTE(1) vec3 aColor; // magenta stands for the colour of the material

uniform mat4 uWorldViewMatrix, uProjectionMatrix;
uniform float uOffset;
uniform vec4 uBaseLineColor;
uniform bool uHasColors;

varying vec4 vColor;

#ifdef DASHED
ATTRIBUTE(2) vec3 aDistance; // from the start of the segment
varying float vDistance;
#endif

void main() {
  gl_Position = projectWithBias(uProjectionMatrix, uWorldViewMatrix * aPosition, uOffset);
  vColor = uHasColors && aColor != vec3(1.0, 0.0, 1.0) ? vec4(aColor, uBaseLineColor.a) : uBaseLineColor;
#ifdef DASHED
  vec4 start = uProjectionMatrix * (uWorldViewMatrix * vec4(aPosition.xyz - aDistance, 1.0));
  vDistance = distance(start.xy / start.w, gl_Position.xy / gl_Position.w);
#endif
}
