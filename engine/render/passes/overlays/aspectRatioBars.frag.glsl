uniform vec2 uClearSize; // the share of the view's width and height that stays clear

varying vec2 vUV;
DECL_OUTPUT_COLOR

void main() {
  if (all(lessThanEqual(abs(vUV * 2.0 - 1.0), uClearSize))) discard;
  OUTPUT_COLOR = vec4(0.0, 0.0, 0.0, 0.2);
}
