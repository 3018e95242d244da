#ifndef LOCAL_TRIGONOMETRY
#define LOCAL_TRIGONOMETRY

#include <common>

// Angles of a direction whose z axis is the normal: theta from z, phi about it.
#define COS2THETA(w) saturate_trig((w).z * (w).z)
#define SIN2THETA(w) (1.0 - abs(COS2THETA(w)))
#define TAN2THETA(w) (SIN2THETA(w) / COS2THETA(w))
#define SIN_THETA(w) sqrt(SIN2THETA(w))
#define COS_THETA(w) saturate_trig((w).z)
#define TAN_THETA(w) (SIN_THETA(w) / COS_THETA(w))
#define COS2PHI(w) sqr(cosPhi(w))
#define SIN2PHI(w) sqr(sinPhi(w))
#define SAME_HEMISPHERE(a, b) ((a).z * (b).z > 0.0)

float cosPhi(vec3 w) {
  float sinTheta = SIN_THETA(w);
  return IS_FLOAT_ZERO(sinTheta) ? 1.0 : saturate_trig(w.x / sinTheta);
}

float sinPhi(vec3 w) {
  float sinTheta = SIN_THETA(w);
  return IS_FLOAT_ZERO(sinTheta) ? 0.0 : saturate_trig(w.y / sinTheta);
}

#endif
