// Projects a view-space point as if it were nearer to the eye by some 1024ths of its distance.
vec4 projectWithBias(mat4 projection, vec4 viewPosition, float bias) {
  return projection * (viewPosition + vec4(0.0, 0.0, 0.0, bias / 1024.0));
}
