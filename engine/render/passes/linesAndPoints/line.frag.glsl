#define DASH_LENGTH 0.015 // in normalised device units

varying vec4 vColor;
#ifdef DASHED
varying float vDistance;
#endif
DECL_OUTPUT_COLOR

void main() {
#ifdef DASHED
  if (mod(vDistance, 2.0 * DASH_LENGTH) > DASH_LENGTH) discard;
#endif
  OUTPUT_COLOR = vColor;
}
