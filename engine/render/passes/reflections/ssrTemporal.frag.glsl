// A running mean over the last frames. Alpha counts them.

#include <depth>
#include <reprojection>

#define MAX_FRAMES 8.0

uniform sampler2D sDepth;
uniform sampler2D sColor;
uniform sampler2D sOldColor;
uniform sampler2D sMean;
uniform sampler2D sStdDeviation;
uniform mat4 uProjectionMatrix;
uniform vec2 uResolutionFix; // the statistics cover whole blocks only

varying vec2 vUV;
DECL_OUTPUT_COLOR

void main() {
  ivec2 pixel = ivec2(gl_FragCoord.xy);
  float depth = texelFetch(sDepth, pixel, 0).r;
  if (depth == 1.0) discard;
  vec4 current = texelFetch(sColor, pixel, 0);
  OUTPUT_COLOR = vec4(current.rgb, 1.0);

  vec2 oldUv;
  if (current.a <= 0.0 || !reproject(getViewPositionStatic(vec3(vUV, depth), uProjectionMatrix), oldUv)) return;
  vec4 history = textureLod(sOldColor, oldUv, 0.0);
  vec3 mean = textureLod(sMean, vUV * uResolutionFix, 0.0).rgb;
  vec3 deviation = textureLod(sStdDeviation, vUV * uResolutionFix, 0.0).rgb;
  if (!all(lessThan(abs(history.rgb - mean), deviation))) return;
  float count = min(history.a + 1.0, MAX_FRAMES);
  OUTPUT_COLOR = vec4(mix(history.rgb, current.rgb, 1.0 / count), count);
}
