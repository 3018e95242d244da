#if __VERSION__ == 100
ATTRIBUTE(0) vec2 aPosition;
#endif

varying vec2 vUV;

void main() {
#if __VERSION__ == 100
  vUV = aPosition * 0.5 + 0.5;
#else
  vUV = vec2(gl_VertexID & 1, 1 - (gl_VertexID & 2));
#endif
  gl_Position = vec4(vUV * 2.0 - 1.0, CLIP_DEPTH, 1.0);
}
