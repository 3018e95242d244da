// The circle of confusion runs from -1 (near) over 0 (in focus) to 1 (far), and is stored in an 8-bit channel.

#include <readDepth>

#define BACKGROUND_DEPTH 0.9999

uniform sampler2D sCOC;
uniform sampler2D sDepth;
uniform sampler2D sImage;

varying vec2 vUV;
DECL_OUTPUT_COLOR

float readCoc(vec2 uv) {
  return texture2DLod(sCOC, uv, 0.0).r * 2.0 - 1.0;
}

// A transparent layer is premultiplied, or the empty pixels around it would darken its edges.
vec4 readImage(vec2 uv) {
  vec4 color = texture2DLod(sImage, uv, 0.0);
#ifdef TRANSPARENT
  color.rgb *= color.a;
#endif
  return color;
}

void writeCoc(float coc) {
  OUTPUT_COLOR = vec4(coc * 0.5 + 0.5, 0.0, 0.0, 1.0);
}
