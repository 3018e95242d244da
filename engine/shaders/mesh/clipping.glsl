#if CLIPPING_PLANE_COUNT
uniform vec4 uClippingPlanes[CLIPPING_PLANE_COUNT];

// Only what lies on the positive side of every plane is cut away.
bool isClipped(vec3 worldPosition) {
  for (int i = 0; i < CLIPPING_PLANE_COUNT; i++) {
    if (dot(uClippingPlanes[i], vec4(worldPosition, 1.0)) <= 0.0) return false;
  }
  return true;
}
#endif
