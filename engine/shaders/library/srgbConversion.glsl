#ifndef SRGB_CONVERSION
#define SRGB_CONVERSION

// The plain power 2.2, not the piecewise sRGB curve.
float sRGBtoLinear(float value) { return pow(value, 2.2); }
vec3 sRGBtoLinear(vec3 color) { return pow(color, vec3(2.2)); }
vec4 sRGBAlphaToLinear(vec4 color) { return vec4(sRGBtoLinear(color.rgb), color.a); }

float linearToSRGB(float value) { return pow(value, 1.0 / 2.2); }
vec3 linearToSRGB(vec3 color) { return pow(color, vec3(1.0 / 2.2)); }
vec4 linearToSRGBAlpha(vec4 color) { return vec4(linearToSRGB(color.rgb), color.a); }

#endif
