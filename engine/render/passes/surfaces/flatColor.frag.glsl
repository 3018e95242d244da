uniform vec4 uColor;
uniform bool uFading;
uniform float uDistanceFrom, uDistanceTo;

varying vec3 vModelPosition;
DECL_OUTPUT_COLOR

float getFading(float radius) {
  if (radius < uDistanceFrom) return 1.0;
  if (radius >= uDistanceTo) return 0.0;
  return 1.0 - (radius - uDistanceFrom) / (uDistanceTo - uDistanceFrom);
}

void main() {
  OUTPUT_COLOR = vec4(uColor.rgb, uFading ? getFading(length(vModelPosition)) : uColor.a);
}
