#define RIM_VALUE 0.0183156388 // exp(-4), taken off so that the falloff ends at 0

varying vec2 vCorner;
varying vec4 vColor;
DECL_OUTPUT_COLOR

void main() {
  float alpha = (exp(-4.0 * dot(vCorner, vCorner)) - RIM_VALUE) / (1.0 - RIM_VALUE) * vColor.a;
  if (alpha < 1.0 / 255.0) discard;
  OUTPUT_COLOR = vec4(vColor.rgb * alpha, alpha);
}
