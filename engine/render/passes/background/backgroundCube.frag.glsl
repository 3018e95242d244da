#include <depth>
#include <rgbmCodec>

#define MAX_HALF_FLOAT 65504.0

uniform samplerCube sSourceTexture;
uniform mat4 uProjectionMatrix, uViewMatrix;
uniform mat3 uRotationMatrix;
uniform float uMaxIntensity, uIntensity;
#ifdef PROJECTED_GROUND
uniform vec3 uCameraPosition;
uniform float uGroundSize; // how far above the origin the environment was photographed
#endif

varying vec2 vUV;
DECL_OUTPUT_COLOR

void main() {
  // The rays of an orthographic view would all show one colour, so it gets those of a 90 degree frustum.
  vec3 viewDirection = uProjectionMatrix[3][3] > 0.0
    ? vec3(vUV * 2.0 - 1.0, -1.0)
    : getViewPositionPerspective(vec3(vUV, 0.5), uProjectionMatrix);
  vec3 direction = normalize((vec4(viewDirection, 0.0) * uViewMatrix).xyz);

#ifdef PROJECTED_GROUND
  vec3 groundPoint = uCameraPosition - direction * (uCameraPosition.z / min(direction.z, -1e-6));
  if (direction.z <= 0.0) direction = normalize(groundPoint - vec3(0.0, 0.0, uGroundSize));
#endif

  vec4 texel = textureCubeLod(sSourceTexture, uRotationMatrix * direction, 0.0);
#if __VERSION__ == 100
  texel = RGBMToLinear(texel, uMaxIntensity);
#endif
  OUTPUT_COLOR = vec4(min(texel.rgb * uIntensity, MAX_HALF_FLOAT), 0.0);
}
