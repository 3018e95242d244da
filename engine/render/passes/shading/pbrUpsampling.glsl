// Reads the half-resolution images of ambient occlusion and soft shadows without bleeding across edges.

#include <bilateral>
#include <depth>

uniform sampler2D sHalfResDepth;
uniform sampler2D sHalfResTriNormal;
uniform vec4 uInvHalfResolution_halfPixel;

vec4 halfResTaps; // the UV of the texel under the pixel, and of its diagonal neighbour on the pixel's side
vec4 halfResWeights; // of the taps xy, xw, zy and zw; they add up to 1

float halfResWeight(vec2 uv, vec4 plane) {
  vec3 position = getViewPositionDynamic(vec3(uv, textureLod(sHalfResDepth, uv, 0.0).r), uProjectionMatrix);
  vec3 normal = textureLod(sHalfResTriNormal, uv, 0.0).rgb * 2.0 - 1.0;
  return planeWeight(plane, position) * max(dot(normal, plane.xyz), 0.0);
}

void prepareUpsampling(vec3 viewPosition) {
  vec4 plane = tangentPlane(viewPosition, mat3(uViewMatrix) * normalize(cross(dFdx(vPosition), dFdy(vPosition))));
  vec2 own = floor(0.5 * gl_FragCoord.xy) * uInvHalfResolution_halfPixel.xy + uInvHalfResolution_halfPixel.zw;
  vec2 side = vec2(ivec2(gl_FragCoord.xy) & 1) * 2.0 - 1.0;
  halfResTaps = vec4(own, own + side * uInvHalfResolution_halfPixel.xy);
  vec4 weights = vec4(3.0 * halfResWeight(halfResTaps.xy, plane), halfResWeight(halfResTaps.xw, plane),
    halfResWeight(halfResTaps.zy, plane), halfResWeight(halfResTaps.zw, plane));
  float sum = dot(weights, vec4(1.0));
  halfResWeights = sum >= 0.01 ? weights / sum : vec4(1.0, 0.0, 0.0, 0.0);
}

float upsample(sampler2D image) {
  return dot(halfResWeights, vec4(textureLod(image, halfResTaps.xy, 0.0).r, textureLod(image, halfResTaps.xw, 0.0).r,
    textureLod(image, halfResTaps.zy, 0.0).r, textureLod(image, halfResTaps.zw, 0.0).r));
}

float upsample(sampler2DArray image, float layer) {
  return dot(halfResWeights, vec4(
    textureLod(image, vec3(halfResTaps.xy, layer), 0.0).r, textureLod(image, vec3(halfResTaps.xw, layer), 0.0).r,
    textureLod(image, vec3(halfResTaps.zy, layer), 0.0).r, textureLod(image, vec3(halfResTaps.zw, layer), 0.0).r));
}
