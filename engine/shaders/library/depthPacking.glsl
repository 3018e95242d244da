#ifndef DEPTH_PACKING
#define DEPTH_PACKING

// Depth in three bytes, for WebGL 1, which can't read depth buffers.
vec3 encodeDepth(float depth) {
  vec3 bytes = depth * vec3(1.0, 255.0, 65025.0);
  bytes.yz = fract(bytes.yz);
  bytes.xy -= bytes.yz / 256.0;
  return bytes;
}

float decodeDepth(vec3 bytes) {
  return dot(bytes, vec3(1.0, 1.0 / 255.0, 1.0 / 65025.0));
}

#endif
