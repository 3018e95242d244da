// Blurs the red channel along one axis without leaving the pixel's surface. Green passes through.

#include <bilateral>
#include <depth>

const float GAUSSIAN[4] = float[](0.153170, 0.144893, 0.122649, 0.092902);

uniform sampler2D sDepth;
uniform sampler2D sNormal;
uniform sampler2D sSource;
uniform mat4 uProjectionMatrix;
uniform vec2 uDir;

varying vec2 vUV;
DECL_OUTPUT_COLOR

vec3 positionAt(vec2 uv) {
  return getViewPositionStatic(vec3(uv, textureLod(sDepth, uv, 0.0).r), uProjectionMatrix);
}

void main() {
  // Pixels without a surface are written too: the upsampling falls back on them along thin silhouettes.
  OUTPUT_COLOR = textureLod(sSource, vUV, 0.0);
  vec4 normalTexel = textureLod(sNormal, vUV, 0.0);
  if (normalTexel.a == 0.0) return;

  vec4 plane = tangentPlane(positionAt(vUV), normalTexel.rgb * 2.0 - 1.0);
  vec2 sum = vec2(OUTPUT_COLOR.r, 1.0) * GAUSSIAN[0];
  for (int i = -3; i <= 3; i++) {
    if (i == 0) continue;
    vec2 uv = vUV + uDir * float(i);
    float agreement = max(dot(textureLod(sNormal, uv, 0.0).rgb * 2.0 - 1.0, plane.xyz), 0.0);
    sum += vec2(textureLod(sSource, uv, 0.0).r, 1.0) * GAUSSIAN[abs(i)] * agreement * planeWeight(plane, positionAt(uv));
  }
  OUTPUT_COLOR.r = sum.x / sum.y;
}
