// Looks through a transparent surface into the blurred image of what lies behind it.

#include <depth>
#include <flatMipmaps>
#include <readDepth>

uniform mat4 uViewProjectionMatrix;
uniform vec3 uRefraction_invIOR_Thickness;
uniform vec4 uRefractionColor_depth;
uniform sampler2D sRefractionBackFaceDepthTexture;
#ifndef CALC_SSR
uniform sampler2D sReflectionRefractionDepthTexture;
#endif

// What a layer reflects is missing from the light behind it. Any other share would draw a line along the edges.
vec3 passedShare(Layer layer, vec3 V, Surface s) {
  vec3 reflected = calcPrefilteredColorMultiplier(layer, pixelView(V, s), uFresnelIntensity) * layer.intensity;
  return 1.0 - saturate(reflected * reflectionOcclusion(layer, V, s.ao));
}

void addRefraction(inout Lighting sum, inout Surface s, vec3 V, float viewDepth, vec3 tint) {
  float amount = uRefraction_invIOR_Thickness.x;
  float thickness = uRefraction_invIOR_Thickness.z * s.thickness;
  vec3 ray = refract(-V, s.normal, uRefraction_invIOR_Thickness.y);
  vec4 exit = uViewProjectionMatrix * vec4(vPosition + ray * thickness / max(dot(-s.normal, ray), 0.4), 1.0);
  vec2 uv = exit.xy / exit.w * 0.5 + 0.5;

#ifdef ABSORPTION_FROM_BACKFACE
  float backFace = READ_DEPTH(sRefractionBackFaceDepthTexture, gl_FragCoord.xy * uInvResolution);
  float end = min(backFace, READ_DEPTH(sReflectionRefractionDepthTexture, uv));
  float path = max(viewDepth - getViewDepthDynamic(end, uProjectionMatrix), 0.0);
#else
  float path = thickness;
#endif
  vec3 passed = amount * pow(max(uRefractionColor_depth.rgb, 0.000001), vec3(path / max(uRefractionColor_depth.w, 0.0001)));
  passed *= passedShare(baseLayer(s), V, s);
#ifdef CLEARCOAT
  passed *= passedShare(clearcoatLayer(s), V, s);
#endif

  float lod = s.roughness * uReflectionRefractionMaxLod_envSpecularMaxLod_envIntensity_envMaxIntensity.x;
#if __VERSION__ == 100
  vec4 behind = sampleFlatMipmapsLinearLod(sReflectionRefractionTexture, uv, lod, uInvResolution);
#else
  vec4 behind = textureLod(sReflectionRefractionTexture, uv, lod);
#endif
#ifdef TRANSPARENT_BACKGROUND
  // Where nothing is behind, the page shows through instead.
  s.opacity *= 1.0 - luminance(passed) * behind.a;
  behind.rgb *= 1.0 - behind.a;
#endif
  sum.diffuse *= 1.0 - amount;
  sum.specular += s.baseColor * behind.rgb * passed * tint;
}

#ifdef COVERED_IN_PART
// Darkens the cover to the colour of a neighbouring pixel where an opaque surface hides this one.
void meetCover(inout vec3 cover, vec2 offset, vec2 slope) {
  vec2 uv = (gl_FragCoord.xy + offset) * uInvResolution;
  float gap = READ_DEPTH(sReflectionRefractionDepthTexture, uv) - gl_FragCoord.z - dot(offset, slope);
  float noise = 3e-7 + 0.1 * (abs(slope.x) + abs(slope.y)); // where the next surface touches this one
  if (gap < -noise) cover = min(cover, textureLod(sReflectionRefractionTexture, uv, 0.0).rgb);
}

// Dims bright reflections beside an opaque surface that hides this one, since it covers a part of this pixel, too. In an
// accumulated still, a lamp in the slit between a drink and its glass is a grey line; a single frame would draw white
// dashes. No pixel gets darker than what covers it, or bright things on a bright table top would have outlines.
vec3 dimBesideCover(vec3 light, vec2 slope) {
  vec3 cover = light;
  meetCover(cover, vec2(1.0, 0.0), slope);
  meetCover(cover, vec2(-1.0, 0.0), slope);
  meetCover(cover, vec2(0.0, 1.0), slope);
  meetCover(cover, vec2(0.0, -1.0), slope);
  float excess = max(max(light.r, max(light.g, light.b)) - 0.2, 0.0);
  return max(light / (1.0 + 5.0 * uSampleSize * excess), cover);
}
#endif
