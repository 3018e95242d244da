#include <colorConversion>
#include <fxaa>
#include <random>
#include <tonemapOperators>

#define ADDITIVE 1
#define CONTRAST_PIVOT 0.18 // in stops

uniform sampler2D sSourceTexture;
uniform sampler2D sSourceTexels; // the same image, unfiltered if its texels fall on the pixels
uniform sampler2D sBloomTexture;
uniform vec2 uInverseScreenSize;
uniform float uExposure;
uniform bool uIsNeutral; // grading changes nothing
uniform vec3 uColorFilter;
uniform float uSaturation; // 0 changes nothing
uniform float uContrast;
uniform vec3 uLift;
uniform vec3 uGamma;
uniform vec3 uGain;
uniform float uNoiseIntensity;
uniform int uNoiseType;
uniform float uVignetteRadius;
uniform float uVignetteSoftness;

varying vec2 vUV;
DECL_OUTPUT_COLOR

vec3 grade(vec3 c) {
  if (uIsNeutral) return clamp(c, 0.0, 1.0);
  c = max(c * uColorFilter, 0.0); // a tone curve can dip below zero
  c = max(exp2(CONTRAST_PIVOT + (log2(c + 0.00001) - CONTRAST_PIVOT) * uContrast) - 0.00001, 0.0);
  c = mix(uLift, uGain, min(pow(c, 1.0 / uGamma), 1.0));
  if (uSaturation == 0.0) return c;
  vec3 hsl = convertRGBToHSL(c);
  hsl.y += hsl.y * uSaturation * (uSaturation > 0.0 ? 1.0 - hsl.y : 1.0);
  return convertHSLToRGB(hsl);
}

// Grading, then grain and vignette as layers that cover the image.
vec4 finish(vec4 color) {
#ifdef COLORS
  color.rgb = grade(color.rgb);
#endif
#ifdef NOISE
  color = mix(color, vec4(vec3(uNoiseType == ADDITIVE), 1.0), rand(vUV) * uNoiseIntensity);
#endif
#ifdef VIGNETTE
  float width = max(uVignetteRadius * uVignetteSoftness, 1e-6);
  float shade = 0.5 * smoothstep(0.0, 1.0, 1.0 + (distance(vUV, vec2(0.5)) - uVignetteRadius) / width);
  color = mix(color, vec4(0.0, 0.0, 0.0, 1.0), shade);
#endif
  return color;
}

void main() {
#ifdef FXAA
  vec4 color = fxaa(sSourceTexture, sSourceTexels, vUV, uInverseScreenSize);
#else
  vec4 color = texture2D(sSourceTexels, vUV);
#endif
#if defined(BLOOM) && !defined(PREPASS)
  color.rgb += texture2D(sBloomTexture, vUV).rgb;
#endif
#if TONEMAP == 0
  color.rgb *= uExposure;
#endif
  color = finish(color);
  color.rgb = pow(max(color.rgb, 0.0), vec3(1.0 / 2.2));

#ifndef ALPHA
  color.a = 1.0;
#elif defined(PREMULTIPLIED_ALPHA)
  color.rgb *= color.a;
#ifdef BLOOM
  // Premultiplied alpha can add light where nothing covers the page.
  vec3 glow = texture2D(sBloomTexture, vUV).rgb;
  glow = TONEMAP == 0 ? glow * uExposure : tonemap(glow, uExposure);
  color.rgb += finish(vec4(glow, 0.0)).rgb * (1.0 - color.a);
#endif
#endif
  OUTPUT_COLOR = color;
}
