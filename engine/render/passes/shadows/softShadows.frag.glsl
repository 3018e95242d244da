// Percentage-closer soft shadows of one light: the farther the blockers are from the receiver, the wider the filter.
//
// Rectangles and spheres work in world axes around the light, spots and directional lights in the camera's view space.

#define RECTANGLE 0
#define SPHERE 1
#define SPOT 2
#define DIRECTIONAL 3
#define CUBIC (LIGHT_TYPE == RECTANGLE || LIGHT_TYPE == SPHERE)

#include <common>
#include <depth>
#include <orthonormalBasis>
#include <random>
#include <shadowsCubeUv>

// A light that falls straight onto a surface gets no slope bias, so the surface would shadow itself wherever its
// reconstruction errs downwards. Samples are lifted by these errors.
#define DEPTH_ERROR 2.5e-7 // four steps of the depth buffer
#define RASTER_ERROR 0.125 // in pixels
#define NORMAL_ERROR 0.008 // the tilt of an 8-bit normal

#define SAMPLE_COUNT 12
const vec2 POISSON_DISK[SAMPLE_COUNT] = vec2[](
  vec2(-0.326212, -0.40581), vec2(-0.840144, -0.07358), vec2(-0.695914, 0.457137), vec2(-0.203345, 0.620716),
  vec2(0.96234, -0.194983), vec2(0.473434, -0.480026), vec2(0.519456, 0.767022), vec2(0.185461, -0.893124),
  vec2(0.507431, 0.064425), vec2(0.89642, 0.412458), vec2(-0.32194, -0.932615), vec2(-0.791559, -0.59771));

uniform sampler2D sDepth;
uniform sampler2D sNormal;
uniform sampler2DArrayShadow sShadowMaps;
uniform sampler2DArray sShadowMapsDistance; // the same maps, without comparison
uniform mat4 uProjectionMatrix;
uniform float uShadowMapOffset;

uniform mat4 uInvViewMatrix;
uniform vec3 uLightPosition;
uniform vec2 uShadowProjFactors;
uniform mat4 uViewToShadowProjMatrix;
uniform mat4 uShadowProjMatrix;

uniform mat3 uLightRotation; // a rectangle's width axis, height axis and direction
uniform vec2 uLightHalfSize;
uniform vec2 uLightRadius_radiusSquared;
uniform vec2 uLightCosAngle_tanAngleMulDist;

varying vec2 vUV;
layout(location = 0) out float oVisibility;

// Returns (u, v, layer, depth).
vec4 mapCoords(vec3 point, out mat3 faceRotation) {
#if CUBIC
  vec4 coords = cubemapCoords(point, uShadowProjFactors, faceRotation);
  return vec4(coords.xy, coords.w + uShadowMapOffset, coords.z);
#else
  faceRotation = mat3(1.0);
  vec4 clip = uViewToShadowProjMatrix * vec4(point, 1.0);
  vec3 coords = clip.xyz / clip.w * 0.5 + 0.5;
  return vec4(coords.xy, uShadowMapOffset, coords.z);
#endif
}

// A point of the map as the light sees it, with its distance along the map's axis in w.
vec4 fromMap(vec3 coords, mat3 faceRotation) {
#if CUBIC
  vec3 ndc = coords * 2.0 - 1.0;
  float dist = uShadowProjFactors.y / (uShadowProjFactors.x + ndc.z);
  return vec4(faceRotation * vec3(ndc.xy, -1.0) * dist, dist);
#elif LIGHT_TYPE == SPOT
  vec3 point = getViewPositionPerspective(coords, uShadowProjMatrix);
  return vec4(point, -point.z);
#else
  return coords.xyzz;
#endif
}

// Whether the line from the receiver through the blocker meets the light's shape.
bool blocksLight(vec3 receiver, vec3 blocker) {
  vec3 ray = blocker - receiver;
#if LIGHT_TYPE == RECTANGLE
  vec3 crossing = receiver - ray * (dot(uLightRotation[2], receiver) / dot(uLightRotation[2], ray));
  return all(lessThanEqual(abs((crossing * uLightRotation).xy), uLightHalfSize));
#elif LIGHT_TYPE == DIRECTIONAL
  return -normalize(ray).z > uLightCosAngle_tanAngleMulDist.x;
#else
  vec3 nearest = receiver - ray * (dot(ray, receiver) / dot(ray, ray));
  return dot(nearest, nearest) <= uLightRadius_radiusSquared.y;
#endif
}

// Scales the filter's axes to the penumbra, by similar triangles.
mat3 penumbra(float receiver, float blocker) {
#if LIGHT_TYPE == RECTANGLE
  vec2 size = uLightHalfSize * (receiver / blocker - 1.0);
  return mat3(uLightRotation[0] * size.x, uLightRotation[1] * size.y, uLightRotation[2]) * transpose(uLightRotation);
#elif LIGHT_TYPE == DIRECTIONAL
  return mat3(uLightCosAngle_tanAngleMulDist.y * (blocker - receiver));
#else
  return mat3(uLightRadius_radiusSquared.x * (receiver / blocker - 1.0));
#endif
}

vec3 lifted(vec3 offset, vec3 normal) {
  return offset + normal * length(offset) * NORMAL_ERROR;
}

void main() {
  oVisibility = 1.0;
  ivec2 pixel = ivec2(gl_FragCoord.xy);
  vec4 normalTexel = texelFetch(sNormal, pixel, 0);
  if (normalTexel.a == 0.0) return;
  vec3 normal = normalTexel.rgb * 2.0 - 1.0;
  vec3 position = getViewPositionStatic(vec3(vUV, texelFetch(sDepth, pixel, 0).r - DEPTH_ERROR), uProjectionMatrix);
  float pixelSize = 2.0 * (uProjectionMatrix * vec4(position, 1.0)).w / (uProjectionMatrix[1][1] * float(textureSize(sDepth, 0).y));
  position += normal * pixelSize * RASTER_ERROR;

  mat3 faceRotation;
#if CUBIC
  position = (uInvViewMatrix * vec4(position, 1.0)).xyz - uLightPosition;
  normal = mat3(uInvViewMatrix) * normal;
  vec4 receiver = vec4(position, -cubemapCoords(position, faceRotation).z);
#else
  vec3 own = mapCoords(position, faceRotation).xyw;
  if (min(own.x, own.y) < 0.0 || max(max(own.x, own.y), own.z) > 1.0) return;
  vec4 receiver = fromMap(own, faceRotation);
#endif

  // All samples lie in the receiver's plane, in a pattern that is turned from pixel to pixel.
  mat3 basis = getOrthonormalBasis(normal);
  float turn = PI2 * ditheringNoise(gl_FragCoord.xy, 0.0);
  mat2x3 axes = mat2x3(basis) * mat2(cos(turn), sin(turn), -sin(turn), cos(turn));

  vec2 blockers = vec2(0.0); // weighted distances, weights
  for (int i = 0; i < BLOCKER_SAMPLE_COUNT; i++) {
    float f = float(i + 1) / float(BLOCKER_SAMPLE_COUNT);
    float angle = f * PI2 * float(BLOCKER_RING_COUNT);
    float radiusFactor = pow(f, float(BLOCKER_POW));
    vec2 offset = vec2(cos(angle), sin(angle)) * radiusFactor * float(BLOCKER_SEARCH_RADIUS);
    vec4 coords = mapCoords(position + lifted(axes * offset, normal), faceRotation);
    float stored = textureLod(sShadowMapsDistance, coords.xyz, 0.0).r;
    if (stored > coords.w) continue;
    vec4 blocker = fromMap(vec3(coords.xy, stored), faceRotation);
    if (blocksLight(receiver.xyz, blocker.xyz)) blockers += vec2(blocker.w, 1.0) * (1.1 - radiusFactor);
  }
  if (blockers.y == 0.0) return;

  axes = penumbra(receiver.w, min(blockers.x / blockers.y, receiver.w)) * axes;
  float lit = 0.0;
  for (int i = 0; i < SAMPLE_COUNT; i++) {
    vec4 coords = mapCoords(position + lifted(axes * POISSON_DISK[i], normal), faceRotation);
    lit += textureGrad(sShadowMaps, coords, vec2(0.0), vec2(0.0));
  }
  oVisibility = lit / float(SAMPLE_COUNT);
}
