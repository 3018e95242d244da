DECL_OUTPUT_COLOR

void main() {
  OUTPUT_COLOR = vec4(0.0);
  gl_FragDepth = 1.0;
}
