varying vec2 vUV;

#ifdef COLOR
DECL_OUTPUT_COLOR
uniform sampler2D sColor;
#endif
#ifdef DEPTH
uniform sampler2D sDepth;
#endif

void main() {
#ifdef COLOR
  OUTPUT_COLOR = texture2D(sColor, vUV);
#endif
#ifdef DEPTH
  gl_FragDepth = texture2D(sDepth, vUV).r;
#endif
}
