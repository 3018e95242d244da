#ifndef DISTRIBUTION_LAMBERT
#define DISTRIBUTION_LAMBERT

#include <common>

vec3 cosine_sample(float xi1, float xi2) {
  return vec3(sqrt(xi1) * vec2(cos(PI2 * xi2), sin(PI2 * xi2)), sqrt(max(0.0, 1.0 - xi1)));
}

float cosine_pdf(float cosTheta) {
  return cosTheta / PI;
}

#endif
