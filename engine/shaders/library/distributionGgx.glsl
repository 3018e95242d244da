#ifndef DISTRIBUTION_GGX
#define DISTRIBUTION_GGX

#include <localTrigonometry>

// Isotropic GGX with Smith's height-correlated masking. Directions are local: z is the normal.

vec3 spherical_to_direction(float sinTheta, float cosTheta, float phi) {
  return vec3(sinTheta * cos(phi), sinTheta * sin(phi), cosTheta);
}

float ggx_get_alpha(float roughness) {
  return sqr(max(roughness, ZERO_EPSILON));
}

float ggx_D(vec3 wh, float roughness) {
  if (IS_FLOAT_ZERO(wh.z)) return 0.0;
  float alpha2 = sqr(ggx_get_alpha(roughness));
  // sin^2 from x and y: 1 - z^2 has no digits left in the narrow lobes of smooth surfaces.
  return 1.0 / (PI * alpha2 * sqr(COS2THETA(wh) + dot(wh.xy, wh.xy) / alpha2));
}

float ggx_lambda(vec3 w, float roughness) {
  if (IS_FLOAT_ZERO(w.z)) return 0.0;
  return (sqrt(1.0 + sqr(ggx_get_alpha(roughness)) * TAN2THETA(w)) - 1.0) / 2.0;
}

float ggx_G(vec3 wo, vec3 wi, float roughness) {
  return 1.0 / (1.0 + ggx_lambda(wo, roughness) + ggx_lambda(wi, roughness));
}

vec3 ggx_sample_wh(vec3 wo, vec2 xi, float roughness) {
  float tan2Theta = sqr(ggx_get_alpha(roughness)) * xi.x / max(1.0 - xi.x, 1e-7);
  float cosTheta = inversesqrt(1.0 + tan2Theta);
  vec3 wh = spherical_to_direction(sqrt(tan2Theta) * cosTheta, cosTheta, PI2 * xi.y);
  return SAME_HEMISPHERE(wo, wh) ? wh : -wh;
}

float ggx_pdf(vec3 wo, vec3 wh, float roughness) {
  return ggx_D(wh, roughness) * abs(COS_THETA(wh));
}

#endif
