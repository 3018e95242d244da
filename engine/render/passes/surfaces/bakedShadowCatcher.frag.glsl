#include <lightmap>
#include <luminance>

uniform sampler2D sOpacity;
uniform vec4 uColor_opacity;
uniform vec4 uInvResolution_conversion; // zw: the black point, and 1 / the way from there to the white point

varying vec4 vUvs;
DECL_OUTPUT_COLOR

void main() {
  vec3 diffuse = readLightmap(vUvs.zw, gl_FragCoord.xy * uInvResolution_conversion.xy);
  float lit = clamp((luminance(diffuse) - uInvResolution_conversion.z) * uInvResolution_conversion.w, 0.0, 1.0);
  float opacity = texture2D(sOpacity, vUvs.xy).a * uColor_opacity.a;
  OUTPUT_COLOR = vec4(diffuse * uColor_opacity.rgb, opacity * (1.0 - lit));
}
