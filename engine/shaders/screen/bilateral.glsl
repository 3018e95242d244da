// What edge-aware filters share: a tap counts as far as it lies on the surface of the filtered pixel.

#define DEPTH_DISCONTINUITY_MIN 1.0
#define DEPTH_DISCONTINUITY_MAX 3.0

vec4 tangentPlane(vec3 position, vec3 normal) {
  return vec4(normal, -dot(position, normal));
}

float planeWeight(vec4 plane, vec3 position) {
  float offset = abs(dot(plane, vec4(position, 1.0)));
  return clamp(1.0 - (offset - DEPTH_DISCONTINUITY_MIN) / (DEPTH_DISCONTINUITY_MAX - DEPTH_DISCONTINUITY_MIN), 0.0, 1.0);
}
