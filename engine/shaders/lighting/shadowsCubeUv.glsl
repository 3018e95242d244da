// Finds a direction among six shadow-map layers: +X, -X, +Y, -Y, +Z, -Z. The faces are those of `cubeViewProjMatrix`.

// Returns (u, v, face-view z, face). `rotation` turns face-view coordinates back into world directions.
vec4 cubemapCoords(vec3 v, out mat3 rotation) {
  vec3 size = abs(v);
  float k = 1.0 / max(size.x, max(size.y, size.z));
  float face;
  if (size.x * k >= 0.9999) {
    float s = v.x >= 0.0 ? -1.0 : 1.0;
    rotation = mat3(0.0, s, 0.0, 0.0, 0.0, 1.0, s, 0.0, 0.0);
    face = 0.5 + 0.5 * s;
  } else if (size.y * k >= 0.9999) {
    float s = v.y >= 0.0 ? -1.0 : 1.0;
    rotation = mat3(-s, 0.0, 0.0, 0.0, 0.0, 1.0, 0.0, s, 0.0);
    face = 2.5 + 0.5 * s;
  } else {
    float s = v.z >= 0.0 ? -1.0 : 1.0;
    rotation = mat3(s, 0.0, 0.0, 0.0, 1.0, 0.0, 0.0, 0.0, s);
    face = 4.5 + 0.5 * s;
  }
  vec3 view = v * rotation;
  return vec4(view.xy * k * 0.5 + 0.5, view.z, face);
}

// The same with the window depth in place of z. `projFactors` come from `calcProjFactors`.
vec4 cubemapCoords(vec3 v, vec2 projFactors, out mat3 rotation) {
  vec4 coords = cubemapCoords(v, rotation);
  coords.z = (coords.z * projFactors.x + projFactors.y) / -coords.z * 0.5 + 0.5;
  return coords;
}
