// Samples the visible normals of a GGX surface (Heitz 2018), in tangent space.

#ifndef IMPORTANCE_SAMPLING
#define IMPORTANCE_SAMPLING

#include <common>
#include <schlickFresnel>

vec3 sampleGGXVNDF(vec3 Ve, float alpha, float U1, float U2) {
  vec3 Vh = normalize(vec3(alpha * Ve.xy, Ve.z));
  float lensq = dot(Vh.xy, Vh.xy);
  vec3 T1 = lensq > 0.0 ? vec3(-Vh.y, Vh.x, 0.0) * inversesqrt(lensq) : vec3(1.0, 0.0, 0.0);
  vec3 T2 = cross(Vh, T1);
  vec2 t = sqrt(max(U1, 0.00001)) * vec2(cos(PI2 * U2), sin(PI2 * U2));
  t.y = mix(sqrt(max(1.0 - t.x * t.x, 0.00001)), t.y, 0.5 * (1.0 + Vh.z));
  vec3 Nh = t.x * T1 + t.y * T2 + sqrt(max(1.0 - dot(t, t), 0.00001)) * Vh;
  return normalize(vec3(alpha * Nh.xy, max(Nh.z, 0.0)));
}

float smithTerm(float a2, float cosine) {
  return sqrt(max(a2 + (1.0 - a2) * cosine * cosine, 0.00001));
}

// Returns the weight of the reflected direction `wi`. Its alpha is 0 when that points into the surface.
vec4 ImportanceSampleGgxVdn(vec3 wo, vec3 f0, float roughness, float r0, float r1, out vec3 wi) {
  float alpha = roughness * roughness;
  vec3 wm = sampleGGXVNDF(wo, alpha, r0, r1);
  wi = reflect(-wo, wm);
  if (wi.z <= 0.0) return vec4(0.0);
  float viewTerm = smithTerm(alpha * alpha, wo.z);
  float G1 = 2.0 * wo.z / (viewTerm + wo.z);
  float G2 = 2.0 * wi.z * wo.z / (wo.z * smithTerm(alpha * alpha, wi.z) + wi.z * viewTerm);
  return vec4(SchlickFresnel(f0, dot(wi, wm)) * G2 / G1, 1.0);
}

#endif
