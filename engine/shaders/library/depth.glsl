#ifndef DEPTH
#define DEPTH

// From depth-buffer values back to view space, where z is negative in front of the camera.

float getViewDepthPerspective(float depth, mat4 proj) {
  return -proj[3][2] / (proj[2][2] + (depth * 2.0 - 1.0));
}

vec3 getViewPositionPerspective(vec3 uvDepth, mat4 proj) {
  float z = getViewDepthPerspective(uvDepth.z, proj);
  return vec3(-(uvDepth.xy * 2.0 - 1.0 + proj[2].xy) * z / vec2(proj[0][0], proj[1][1]), z);
}

float getViewDepthOrthographic(float depth, mat4 proj) {
  return (depth * 2.0 - 1.0 - proj[3][2]) / proj[2][2];
}

vec3 getViewPositionOrthographic(vec3 uvDepth, mat4 proj) {
  return (uvDepth * 2.0 - 1.0 - proj[3].xyz) / vec3(proj[0][0], proj[1][1], proj[2][2]);
}

float getViewDepthDynamic(float depth, mat4 proj) {
  return proj[3][3] == 0.0 ? getViewDepthPerspective(depth, proj) : getViewDepthOrthographic(depth, proj);
}

vec3 getViewPositionDynamic(vec3 uvDepth, mat4 proj) {
  return proj[3][3] == 0.0 ? getViewPositionPerspective(uvDepth, proj) : getViewPositionOrthographic(uvDepth, proj);
}

#ifdef ORTHOGRAPHIC
#define getViewDepthStatic getViewDepthOrthographic
#define getViewPositionStatic getViewPositionOrthographic
#else
#define getViewDepthStatic getViewDepthPerspective
#define getViewPositionStatic getViewPositionPerspective
#endif

#endif
