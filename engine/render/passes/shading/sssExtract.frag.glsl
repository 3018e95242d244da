// Writes the diffuse light and the material index.

#include <sssCommon>

uniform sampler2D sSourceTexture;
uniform sampler2D sIndexTexture;

void main() {
#if __VERSION__ == 100
  float index = texture2D(sIndexTexture, vUV).a;
#else
  float index = texelFetch(sIndexTexture, ivec2(gl_FragCoord.xy), 0).r;
#endif
  OUTPUT_COLOR = vec4(0.0);
  if (index == 0.0) return;
  vec3 diffuse, specular;
  uncheckerboard(sSourceTexture, texture2DLod(sSourceTexture, vUV, 0.0).rgb, diffuse, specular);
  OUTPUT_COLOR = vec4(diffuse, index);
}
