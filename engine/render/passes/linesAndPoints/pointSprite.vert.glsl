#include <depthBias>

ATTRIBUTE(0) vec4 aPosition;
ATTRIBUTE(1) vec3 aColor;
ATTRIBUTE(2) float aSize;

uniform mat4 uWorldViewMatrix, uProjectionMatrix;
uniform vec2 uScreenSize;
// For buffers without these attributes.
uniform vec3 uColor;
uniform float uSize;

varying vec3 vColor;
varying float vSize;

void main() {
#ifdef COLORS
  vColor = aColor;
#else
  vColor = uColor;
#endif
#ifdef SIZES
  vSize = aSize;
#else
  vSize = uSize;
#endif

  // For crisp borders, odd sizes are centred on a pixel and even ones on a corner.
  vec4 clip = projectWithBias(uProjectionMatrix, uWorldViewMatrix * aPosition, 4.0);
  vec2 halfScreen = 0.5 * uScreenSize;
  vec2 pixel = floor(clip.xy / clip.w * halfScreen) + 0.5 * (mod(vSize, 2.0) - mod(uScreenSize, 2.0));
  gl_Position = vec4(pixel / halfScreen * clip.w, clip.zw);
  gl_PointSize = vSize;
}
