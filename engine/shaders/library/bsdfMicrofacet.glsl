#ifndef BSDF_MICROFACET
#define BSDF_MICROFACET

#include <distributionGgx>

// A white microfacet mirror without Fresnel term. Directions are local: z is the normal.

vec3 microfacet_f(vec3 wo, vec3 wi, float roughness) {
  float cosO = abs(COS_THETA(wo));
  float cosI = abs(COS_THETA(wi));
  vec3 wh = wi + wo;
  bool isOpposite = IS_FLOAT_ZERO(wh.x) && IS_FLOAT_ZERO(wh.y) && IS_FLOAT_ZERO(wh.z);
  if (IS_FLOAT_ZERO(cosO) || IS_FLOAT_ZERO(cosI) || isOpposite) return vec3(0.0);
  return vec3(ggx_D(normalize(wh), roughness) * ggx_G(wo, wi, roughness) / (4.0 * cosI * cosO));
}

vec3 microfacet_sample_f(vec3 wo, vec2 xi, float roughness, out vec3 wi, out float pdf) {
  wi = wo;
  pdf = 0.0;
  if (IS_FLOAT_ZERO(wo.z)) return vec3(0.0);
  vec3 wh = ggx_sample_wh(wo, xi, roughness);
  wi = reflect(-wo, wh);
  if (!SAME_HEMISPHERE(wo, wi)) {
    wi.z = -wi.z;
    wh = normalize(wi + wo);
  }
  pdf = ggx_pdf(wo, wh, roughness) / (4.0 * dot(wo, wh));
  return microfacet_f(wo, wi, roughness);
}

float microfacet_pdf(vec3 wo, vec3 wi, float roughness) {
  if (!SAME_HEMISPHERE(wo, wi)) return 0.0;
  vec3 wh = normalize(wo + wi);
  return ggx_pdf(wo, wh, roughness) / (4.0 * dot(wo, wh));
}

#endif
