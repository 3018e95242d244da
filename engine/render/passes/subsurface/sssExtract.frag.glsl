// Writes the diffuse light and the material index.

#include <sssCommon>

uniform sampler2D sSourceTexture;
uniform sampler2D sIndexTexture;

void main() {
  vec4 channel = __VERSION__ == 100 ? ALPHA : RED;
  float index = dot(texture2D(sIndexTexture, vUV), channel);
  OUTPUT_COLOR = vec4(0.0);
  if (index == 0.0) return;
  vec3 diffuse, specular;
  uncheckerboard(sSourceTexture, sIndexTexture, channel, diffuse, specular);
  OUTPUT_COLOR = vec4(diffuse, index);
}
