#include <meshVertex>

ATTRIBUTE(4) vec2 aUv1;

uniform vec3 uOpacityUvTransformR0, uOpacityUvTransformR1, uLightmapUvTransformR0, uLightmapUvTransformR1;

varying vec4 vUvs;

void main() {
  projectVertex();
  vUvs.xy = transformUv(aUv0, uOpacityUvTransformR0, uOpacityUvTransformR1);
  vUvs.zw = transformUv(aUv1, uLightmapUvTransformR0, uLightmapUvTransformR1);
}
