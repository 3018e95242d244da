// The split-sum lookup of image-based lighting: the scale (red) and the bias (green) of F0, for the roughness along u
// and the cosine between normal and view along v.

#include <common>

#define NUM_SAMPLES 192

varying vec2 vUV;
DECL_OUTPUT_COLOR

float radicalInverse(float index) {
  float result = 0.0;
  float weight = 0.5;
  for (int bit = 0; bit < 8; bit++) {
    result += weight * mod(index, 2.0);
    index = floor(index / 2.0);
    weight /= 2.0;
  }
  return result;
}

float smithSchlick(float cosine, float k) {
  return cosine / max(cosine * (1.0 - k) + k, 0.000001);
}

void main() {
  float alpha = sqr(vUV.x);
  float NdotV = vUV.y;
  vec3 view = vec3(sqrt(max(1.0 - sqr(NdotV), 0.0)), 0.0, NdotV);
  vec2 sum = vec2(0.0);

  for (int i = 0; i < NUM_SAMPLES; i++) {
    float phi = PI2 * float(i) / float(NUM_SAMPLES);
    float y = radicalInverse(float(i));
    float cosTheta = sqrt(max((1.0 - y) / max(1.0 + (sqr(alpha) - 1.0) * y, 0.00001), 0.0));
    vec3 halfway = vec3(sqrt(max(1.0 - sqr(cosTheta), 0.0)) * vec2(cos(phi), sin(phi)), cosTheta);
    float NdotL = reflect(-view, halfway).z;
    if (NdotL <= 0.0) continue;
    float VdotH = saturate(dot(view, halfway));
    float masking = smithSchlick(NdotL, alpha / 2.0) * smithSchlick(NdotV, alpha / 2.0);
    float fresnel = pow(1.0 - VdotH, 5.0);
    sum += vec2(1.0 - fresnel, fresnel) * masking * VdotH / (cosTheta * NdotV);
  }
  OUTPUT_COLOR = vec4(sum / float(NUM_SAMPLES), 0.0, 1.0);
}
