// Convolves an equirectangular environment for one texel of a cube face: with a cosine lobe or, for REFLECTION, with
// the GGX lobe of a surface that is seen along its normal.

#include <orthonormalBasis>
#include <bsdfMicrofacet>
#include <rgbeCodec>
#include <rgbmCodec>

#define MIN_ROUGH 0.025
#define MIN_PDF 1e-8

varying vec2 vUV;
DECL_OUTPUT_COLOR

uniform float uRoughness;
uniform float uMaxIntensity;
// From (p, q, 1) on the face to a direction.
uniform mat3 uFace;
uniform sampler2D sEquirectangularHDR;
uniform sampler2D sEquirectangularPDF;
uniform sampler2D sHdrImportanceSampleDirections;
uniform sampler2D sHalton2;

// The colour of a direction, and in alpha the density with which the environment's samples fall there.
vec4 lookUp(vec3 direction) {
  float across = length(direction.xy);
  float azimuth = across < 1e-2 ? 0.0 : atan(direction.y, direction.x);
  vec2 uv = vec2(fract(-azimuth / PI2), 0.5 - atan(direction.z, across) / PI);
  vec4 density = texture2D(sEquirectangularPDF, uv);
#if __VERSION__ == 100
  density = RGBEToLinear(density);
#endif
  return vec4(RGBEToLinear(texture2D(sEquirectangularHDR, uv)).rgb, density.r / (2.0 * PI * PI * max(across, 1e-4)));
}

// The power heuristic's weight of a sample, divided by the density that it was drawn with.
float weigh(float own, float other) {
  return own / (own * own + other * other);
}

void main() {
  vec3 normal = normalize(uFace * vec3(vUV * 2.0 - 1.0, 1.0));
  mat3 frame = getOrthonormalBasis(normal);
  const vec3 wo = vec3(0.0, 0.0, 1.0);
  vec3 sum = vec3(0.0);

  for (int i = 0; i < HDR_FILTER_SAMPLES; i++) {
    vec2 texel = vec2((float(i) + 0.5) / float(HDR_FILTER_SAMPLES), 0.5);
    vec3 direction = texture2D(sHdrImportanceSampleDirections, texel).xyz;
#if __VERSION__ == 100
    direction = direction * 2.0 - 1.0;
#endif
    direction = normalize(direction);
    vec3 wi = direction * frame;
    if (wi.z > 0.0) {
      vec4 light = lookUp(direction);
#ifdef REFLECTION
      float f = 0.9999 * microfacet_f(wo, wi, uRoughness).r;
      sum += light.rgb * f * wi.z * weigh(light.a, max(microfacet_pdf(wo, wi, uRoughness), MIN_PDF));
#else
      if (light.a > 0.0) sum += light.rgb * wi.z / (PI * light.a);
#endif
    }

#ifdef REFLECTION
    vec3 wb;
    float pdf;
    float f = 0.9999 * microfacet_sample_f(wo, texture2D(sHalton2, texel).xy, max(uRoughness, MIN_ROUGH), wb, pdf).r;
    if (uRoughness < MIN_ROUGH) wb = normalize(mix(wo, wb, uRoughness / MIN_ROUGH));
    vec4 light = lookUp(frame * wb);
    sum += light.rgb * f * wb.z * weigh(max(pdf, MIN_PDF), light.a);
#endif
  }

  vec4 color = vec4(max(sum / float(HDR_FILTER_SAMPLES), 0.0), 1.0);
#if __VERSION__ == 100
  color = LinearToRGBM(color, uMaxIntensity);
#endif
  OUTPUT_COLOR = color;
}
