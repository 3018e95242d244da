// The mean and the standard deviation of each 8 x 8 block.

uniform sampler2D sColor;

layout(location = 0) out vec4 oMean;
layout(location = 1) out vec4 oDeviation;

void main() {
  ivec2 corner = ivec2(gl_FragCoord.xy) * 8;
  ivec2 last = textureSize(sColor, 0) - 1;
  vec3 sum = vec3(0.0);
  vec3 squares = vec3(0.0);
  for (int i = 0; i < 64; i++) {
    vec3 color = texelFetch(sColor, min(corner + ivec2(i & 7, i >> 3), last), 0).rgb;
    sum += color;
    squares += color * color;
  }
  vec3 mean = sum / 64.0;
  oMean = vec4(mean, 0.0);
  oDeviation = vec4(sqrt(max(squares / 64.0 - mean * mean, 0.0001)), 0.0);
}
