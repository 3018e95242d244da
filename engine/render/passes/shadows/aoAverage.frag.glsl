// The mean of each 4 x 4 block.

uniform sampler2D sSource;

DECL_OUTPUT_COLOR

void main() {
  ivec2 corner = ivec2(gl_FragCoord.xy) * 4;
  ivec2 last = textureSize(sSource, 0) - 1;
  float sum = 0.0;
  for (int i = 0; i < 16; i++) sum += texelFetch(sSource, min(corner + ivec2(i & 3, i >> 2), last), 0).r;
  OUTPUT_COLOR = vec4(sum / 16.0);
}
