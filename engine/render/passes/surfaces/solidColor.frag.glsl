uniform vec4 uColor;
DECL_OUTPUT_COLOR

void main() {
  OUTPUT_COLOR = uColor;
}
