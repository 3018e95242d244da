#ifndef SCHLICK_FRESNEL
#define SCHLICK_FRESNEL

vec3 SchlickFresnel(vec3 f0, float cosTheta) {
  return f0 + (1.0 - f0) * pow(max(1.0 - cosTheta, 0.0001), 5.0);
}

float SchlickFresnel(float f0, float cosTheta) {
  return f0 + (1.0 - f0) * pow(max(1.0 - cosTheta, 0.0001), 5.0);
}

#endif
