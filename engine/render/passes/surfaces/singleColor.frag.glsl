uniform vec4 uColor;
#ifdef ALPHA_CUTOFF
uniform sampler2D sOpacity;
uniform float uAlphaCutoff;
varying vec2 vUVOpacity;
#endif
DECL_OUTPUT_COLOR

void main() {
#ifdef ALPHA_CUTOFF
  if (texture2D(sOpacity, vUVOpacity).a < uAlphaCutoff) discard;
#endif
  OUTPUT_COLOR = uColor;
}
