#ifndef ORTHONORMAL_BASIS
#define ORTHONORMAL_BASIS

// Columns: a tangent, a bitangent and the unit vector n. basis * local is a world direction, world * basis a local one.
mat3 getOrthonormalBasis(vec3 n) {
  float s = n.z >= 0.0 ? 1.0 : -1.0;
  float a = -1.0 / (s + n.z);
  float b = n.x * n.y * a;
  return mat3(vec3(1.0 + s * n.x * n.x * a, s * b, -s * n.x), vec3(b, s + n.y * n.y * a, -n.y), n);
}

#endif
