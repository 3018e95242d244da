#ifndef SPECULAR_OCCLUSION
#define SPECULAR_OCCLUSION

float computeSpecOcclusion(float NdotV, float ao, float roughness) {
  return clamp(pow(NdotV + ao, exp2(-16.0 * roughness - 1.0)) - 1.0 + ao, 0.0, 1.0);
}

#endif
