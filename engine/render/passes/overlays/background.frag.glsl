// Alpha is the share of what lies behind the canvas that still shows: 0 for every real background.

#include <depth>
#include <rgbmCodec>
#include <srgbConversion>

varying vec2 vUV;
DECL_OUTPUT_COLOR

#if defined(ENVIRONMENT)

uniform samplerCube sSourceTexture;
uniform mat4 uProjectionMatrix;
uniform mat4 uViewMatrix;
uniform mat3 uRotationMatrix;
uniform float uMaxIntensity;
uniform float uIntensity;
uniform vec3 uCameraPosition;
// The height above the ground from which the image was taken.
uniform float uGroundSize;

void main() {
  bool isOrthographic = uProjectionMatrix[3][3] > 0.0;
  vec3 view = isOrthographic ? vec3(vUV * 2.0 - 1.0, -1.0) : getViewPositionPerspective(vec3(vUV, 0.5), uProjectionMatrix);
  vec3 direction = (vec4(view, 0.0) * uViewMatrix).xyz;
#ifdef PROJECTED_GROUND
  if (direction.z < 0.0) {
    vec3 ground = uCameraPosition - direction * uCameraPosition.z / direction.z;
    direction = normalize(ground - vec3(0.0, 0.0, uGroundSize));
  }
#endif
  vec4 color = textureCubeLod(sSourceTexture, uRotationMatrix * direction, 0.0);
#if __VERSION__ == 100
  color = RGBMToLinear(color, uMaxIntensity);
#endif
  OUTPUT_COLOR = vec4(color.rgb * uIntensity, 0.0);
}

#elif defined(IMAGE)

uniform sampler2D sSourceTexture;
uniform vec4 uColor;
// The size of the view in units of the fitted image.
uniform vec2 uFit;
uniform vec3 uUvTransformR0;
uniform vec3 uUvTransformR1;

void main() {
  vec3 fitted = vec3((vUV - 0.5) * uFit + 0.5, 1.0);
  vec3 color = texture2D(sSourceTexture, vec2(dot(uUvTransformR0, fitted), dot(uUvTransformR1, fitted))).rgb;
  OUTPUT_COLOR = fitted == clamp(fitted, 0.0, 1.0) ? vec4(sRGBtoLinear(color), 0.0) : uColor;
}

#else

uniform vec4 uColor;

void main() {
  OUTPUT_COLOR = uColor;
}

#endif
