// Blends in the previous frame's occlusion, unless the local average says that something has moved.

#include <depth>
#include <reprojection>

uniform sampler2D sDepth;
uniform sampler2D sAO;
uniform sampler2D sOldAO;
uniform sampler2D sAverage;
uniform mat4 uProjectionMatrix;

varying vec2 vUV;
DECL_OUTPUT_COLOR

#define AVERAGE(x, y) textureLodOffset(sAverage, vUV, 0.0, ivec2(x, y)).r

void main() {
  OUTPUT_COLOR = vec4(1.0);
  ivec2 pixel = ivec2(gl_FragCoord.xy);
  float depth = texelFetch(sDepth, pixel, 0).r;
  if (depth == 1.0) return;

  float average = (AVERAGE(0, 0) + AVERAGE(-1, 0) + AVERAGE(1, 0) + AVERAGE(0, -1) + AVERAGE(0, 1)) / 5.0;
  vec2 result = vec2(texelFetch(sAO, pixel, 0).r, average);
  vec2 oldUv;
  if (reproject(getViewPositionStatic(vec3(vUV, depth), uProjectionMatrix), oldUv)) {
    vec2 history = textureLod(sOldAO, oldUv, 0.0).rg;
    float change = abs(average - history.y) / max(max(average, history.y), 0.1);
    result = mix(result, history, max(0.95 - exp(-15.0 * (0.25 - change)), 0.0));
    result.x = min(result.x + 1.0 / 255.0, 1.0); // with 8 bits, old occlusion would never fade completely
  }
  OUTPUT_COLOR.rg = result;
}
