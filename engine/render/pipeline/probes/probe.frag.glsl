// What the capability tests draw: nothing at all, or a ramp whose value encodes each pixel's position.

varying vec2 vUV;

#ifdef RAMP
DECL_OUTPUT_COLOR
uniform float multiplier;
#endif

void main() {
#ifdef RAMP
  OUTPUT_COLOR = multiplier * vec4(vUV, 0.0, 1.0);
#else
  // Always true, but not in a way that a compiler can see.
  if (vUV.x > -100.0) discard;
#endif
}
