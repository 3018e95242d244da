// Convolves an equirectangular environment for one texel of a cube face: with a cosine lobe or, for REFLECTION, with
// the GGX lobe of a surface that is seen along its normal.

#include <common>
#include <orthonormalBasis>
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
// One texel for each sample.
uniform sampler2D sHdrImportanceSampleDirections;
uniform sampler2D sHalfVectors;
uniform sampler2D sSampleLight;

vec3 readDirection(sampler2D directions, vec2 texel) {
  vec3 direction = texture2D(directions, texel).xyz;
#if __VERSION__ == 100
  direction = normalize(direction * 2.0 - 1.0);
#endif
  return direction;
}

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

// The density with which the lobe's samples fall on a direction, whose z axis is the normal.
float getLobeDensity(vec3 wi, float alpha2) {
  float scaled = alpha2 * sqr(1.0 + wi.z);
  return scaled / (PI * sqr(scaled + dot(wi.xy, wi.xy)));
}

// The lobe times the cosine: Smith's masking of what is reflected.
float reflectLobe(vec3 wi, float alpha2, float density) {
  return 0.9999 * density * 2.0 * wi.z / (wi.z + sqrt(wi.z * wi.z + alpha2 * dot(wi.xy, wi.xy)));
}

// The power heuristic's weight of a sample, divided by the density that it was drawn with.
float weigh(float own, float other) {
  return own / (own * own + other * other);
}

void main() {
  vec3 normal = normalize(uFace * vec3(vUV * 2.0 - 1.0, 1.0));
  mat3 frame = getOrthonormalBasis(normal);
  vec3 sum = vec3(0.0);
#ifdef REFLECTION
  float alpha2 = sqr(sqr(max(uRoughness, ZERO_EPSILON)));
  float lobeAlpha = sqr(max(uRoughness, MIN_ROUGH));
#endif

  for (int i = 0; i < HDR_FILTER_SAMPLES; i++) {
    vec2 texel = vec2((float(i) + 0.5) / float(HDR_FILTER_SAMPLES), 0.5);
    vec3 direction = readDirection(sHdrImportanceSampleDirections, texel);
    vec3 wi = direction * frame;
    if (wi.z > 0.0) {
#if __VERSION__ == 100
      vec4 light = lookUp(direction);
#else
      vec4 light = texture2D(sSampleLight, texel);
#endif
#ifdef REFLECTION
      float density = getLobeDensity(wi, alpha2);
      sum += light.rgb * reflectLobe(wi, alpha2, density) * weigh(light.a, max(density, MIN_PDF));
#else
      if (light.a > 0.0) sum += light.rgb * wi.z / (PI * light.a);
#endif
    }

#ifdef REFLECTION
    vec3 wh = readDirection(sHalfVectors, texel);
    wh = normalize(vec3(lobeAlpha * wh.xy, wh.z));
    vec3 wb = 2.0 * wh.z * wh - vec3(0.0, 0.0, 1.0);
    wb.z = abs(wb.z);
    float density = getLobeDensity(wb, sqr(lobeAlpha));
    float reflected = reflectLobe(wb, sqr(lobeAlpha), density);
    if (uRoughness < MIN_ROUGH) wb = normalize(mix(vec3(0.0, 0.0, 1.0), wb, uRoughness / MIN_ROUGH));
    vec4 light = lookUp(frame * wb);
    sum += light.rgb * reflected * weigh(max(density, MIN_PDF), light.a);
#endif
  }

  vec4 color = vec4(max(sum / float(HDR_FILTER_SAMPLES), 0.0), 1.0);
#if __VERSION__ == 100
  color = LinearToRGBM(color, uMaxIntensity);
#endif
  OUTPUT_COLOR = color;
}
