// The reflection of a surface's outermost layer: what the rays find, and the environment where they find nothing.

#define INTEGRATED_BRDF
#define MAX_BLUR_ROUGHNESS 0.1
#define BLUR_DISTANCE_FACTOR 10.0

#include <pbrSurface>
#include <pbrEnvironment>
#include <ssrTracing>

uniform mat4 uOldViewMatrix;
uniform mat4 uOldProjectionMatrix;

layout(location = 0) out vec4 oSpecular_blur;
layout(location = 1) out vec4 oNormal_roughness;

void main() {
  vec3 V = normalize(uCameraPosition - vPosition);
  Surface s = decodeSurface();
#ifdef CLEARCOAT
  Layer layer = clearcoatLayer(s);
  s.metalness = 0.0;
#else
  Layer layer = baseLayer(s);
#endif

  SsrSurface traced = SsrSurface(vPosition, V, getOrthonormalBasis(layer.normal), layer.f0, layer.intensity, layer.roughness, s.metalness);
  float hitDistance;
  vec4 reflection = ssr(sReflectionRefractionTexture, traced, uOldViewMatrix, uOldProjectionMatrix, uCameraClipPlanes_sceneRadius_temporalOffset, hitDistance);
  vec3 environment = environmentSpecular(layer, V, s.ao) * saturate(calcPrefilteredColorMultiplier(layer, pixelView(V, s), 1.0) * layer.intensity);

  // Reflections are sharp on smooth surfaces and close to what they show.
  float viewDepth = -(uViewMatrix * vec4(vPosition, 1.0)).z;
  float blur = min(saturate(hitDistance * BLUR_DISTANCE_FACTOR / viewDepth) * layer.roughness / MAX_BLUR_ROUGHNESS, 1.0);
  oSpecular_blur = vec4(min(mix(environment, reflection.rgb, reflection.a), HALF_FLOAT_MAX), blur);
  oNormal_roughness = vec4(mat3(uViewMatrix) * layer.normal * 0.5 + 0.5, layer.roughness);
}
