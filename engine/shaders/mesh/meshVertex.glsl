// Height map, morph targets, skinning and projection of a mesh vertex. Colour passes test their depth for equality
// with the depth pass, so every program that draws meshes has to get its position from `projectVertex`.

#ifndef JOINTS
#define JOINTS 0
#endif
#ifndef MORPH_TARGETS
#define MORPH_TARGETS 0
#endif

#include <decalLift>

invariant gl_Position;

ATTRIBUTE(0) vec4 aPosition;
ATTRIBUTE(1) vec3 aNormal;
ATTRIBUTE(3) vec2 aUv0;

#if JOINTS
ATTRIBUTE(5) vec4 aJoint;
ATTRIBUTE(6) vec4 aWeight;
uniform mat4 uViewProjectionMatrix;

// Joint matrices include the world transform. They come in a texture where they would crowd out the other uniforms.
#define OTHER_UNIFORM_VECTORS 48
#if defined(VERTEX_FLOAT_TEXTURES) && 4 * JOINTS + MORPH_TARGETS + OTHER_UNIFORM_VECTORS > MAX_VERTEX_UNIFORM_VECTORS
uniform highp sampler2D uJointMatrices;
#if __VERSION__ > 100
#define texture2D texture
#endif

mat4 getJointMatrix(float joint) {
  float v = (joint + 0.5) / float(JOINTS);
  return mat4(
    texture2D(uJointMatrices, vec2(0.125, v)),
    texture2D(uJointMatrices, vec2(0.375, v)),
    texture2D(uJointMatrices, vec2(0.625, v)),
    texture2D(uJointMatrices, vec2(0.875, v)));
}
#else
uniform mat4 uJointMatrices[JOINTS];

mat4 getJointMatrix(float joint) {
  return uJointMatrices[int(joint)];
}
#endif
#else
uniform vec4 uWorldRows[3]; // of the world matrix, less uOrigin
uniform vec3 uOrigin; // near the camera
uniform mat4 uOriginViewProjMatrix; // for positions from uOrigin
#endif

#ifdef HEIGHT_MAP
uniform sampler2D sHeightMap;
uniform vec2 uHeightMap; // scale, bias
uniform vec3 uHeightUvTransformR0, uHeightUvTransformR1;
#endif

#if MORPH_TARGETS
uniform highp sampler2DArray sMorphTargets; // MORPH_STRIDE layers per target: position deltas, then normal deltas
uniform float uMorphWeights[MORPH_TARGETS];
uniform ivec2 uMorphTextureSize;
#endif

vec2 transformUv(vec2 uv, vec3 row0, vec3 row1) {
  return vec2(dot(vec3(uv, 1.0), row0), dot(vec3(uv, 1.0), row1));
}

struct MeshVertex {
  vec4 position; // displaced and morphed, in object space
  vec3 normal; // morphed, in object space
  mat4 toWorld; // the world matrix, or the blend of the vertex's joints
};

// Writes gl_Position.
MeshVertex projectVertex() {
  vec4 position = aPosition;
  vec3 normal = aNormal;

#ifdef HEIGHT_MAP
  float height = textureLod(sHeightMap, transformUv(aUv0, uHeightUvTransformR0, uHeightUvTransformR1), 0.0).r;
  position.xyz += aNormal * (height * uHeightMap.x + uHeightMap.y);
#endif

#if MORPH_TARGETS
  ivec2 texel = ivec2(gl_VertexID % uMorphTextureSize.x, gl_VertexID / uMorphTextureSize.x);
  for (int target = 0; target < MORPH_TARGETS; target++) {
    float weight = uMorphWeights[target];
    if (weight == 0.0) continue;
    position.xyz += weight * texelFetch(sMorphTargets, ivec3(texel, target * MORPH_STRIDE), 0).xyz;
#ifdef MORPH_TARGETS_HAS_NORMALS
    normal += weight * texelFetch(sMorphTargets, ivec3(texel, target * MORPH_STRIDE + 1), 0).xyz;
#endif
  }
#ifdef MORPH_TARGETS_HAS_NORMALS
  normal = normalize(normal);
#endif
#endif

#if JOINTS
  mat4 skin = aWeight.x * getJointMatrix(aJoint.x) + aWeight.y * getJointMatrix(aJoint.y)
    + aWeight.z * getJointMatrix(aJoint.z) + aWeight.w * getJointMatrix(aJoint.w);
  gl_Position = liftToDecals(uViewProjectionMatrix * (skin * position));
  return MeshVertex(position, normal, skin);
#else
  vec4 x = uWorldRows[0], y = uWorldRows[1], z = uWorldRows[2];
  vec4 fromOrigin = vec4(dot(x, position), dot(y, position), dot(z, position), 1.0);
  gl_Position = liftToDecals(uOriginViewProjMatrix * fromOrigin);
  mat4 toWorld = mat4(x.x, y.x, z.x, 0.0, x.y, y.y, z.y, 0.0, x.z, y.z, z.z, 0.0, vec3(x.w, y.w, z.w) + uOrigin, 1.0);
  return MeshVertex(position, normal, toWorld);
#endif
}
