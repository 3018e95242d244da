varying vec2 vUV;

#ifdef COLOR
uniform sampler2D sColor;
DECL_OUTPUT_COLOR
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
