// Baked light, for the colour pass and the shadow catcher.

#include <rgbeCodec>
#include <srgbConversion>

uniform sampler2D sLightmap;
uniform vec3 uLightmapStrength_resolution;

vec3 readRgbe(vec2 uv) {
  return RGBEToLinear(texture2D(sLightmap, uv)).rgb;
}

// The preview of a bake is an image of the screen.
vec3 readLightmap(vec2 uv, vec2 screenUv) {
#if defined(LIGHTMAP_PREVIEW)
  vec3 light = readRgbe(screenUv);
#elif defined(LIGHTMAP_RGBE)
  // RGBE can't be interpolated before it is decoded.
  vec2 size = uLightmapStrength_resolution.yz;
  vec2 f = fract(uv * size);
  vec4 at = (floor(uv * size).xyxy + vec4(0.5, 0.5, 1.5, 1.5)) / size.xyxy;
  vec3 light = mix(mix(readRgbe(at.xy), readRgbe(at.zy), f.x), mix(readRgbe(at.xw), readRgbe(at.zw), f.x), f.y);
#else
  vec3 light = sRGBtoLinear(texture2D(sLightmap, uv).rgb);
#endif
  return uLightmapStrength_resolution.x * light;
}
