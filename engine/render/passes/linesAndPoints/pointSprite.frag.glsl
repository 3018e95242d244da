uniform float uOpaqueAlpha;

varying vec3 vColor;
varying float vSize;
DECL_OUTPUT_COLOR

void main() {
  vec2 offset = abs(2.0 * gl_PointCoord - 1.0);
#ifdef ROUND
  // A disc with a white ring and a soft rim.
  float radius = length(offset);
  if (radius > 1.0) discard;
  OUTPUT_COLOR = vec4(mix(vColor, vec3(1.0), smoothstep(0.55, 0.7, radius)), 1.0 - smoothstep(0.85, 1.0, radius));
#else
  // A square with a black border of one pixel.
  bool isInside = max(offset.x, offset.y) < (vSize - 2.0) / vSize;
  OUTPUT_COLOR = vec4(isInside ? vColor : vec3(0.0), uOpaqueAlpha);
#endif
}
