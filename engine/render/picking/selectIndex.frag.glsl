varying vec4 vSelectIndex;
DECL_OUTPUT_COLOR

void main() {
  OUTPUT_COLOR = vSelectIndex;
}
