#include <clipping>
#include <depthPacking>

#if CLIPPING_PLANE_COUNT
varying vec3 vWorldPosition;
#endif
#ifdef ALPHA_CUTOFF
uniform sampler2D sOpacity;
uniform vec2 uAlphaCutoff_opacityValue;
varying vec2 vUVOpacity;
#endif
#ifdef REF_DEPTH
uniform sampler2D sRefDepthTexture;
uniform float uMaxGap; // of what touches; 0 for decals

#define REFERENCE(x, y) texelFetch(sRefDepthTexture, ivec2(gl_FragCoord.xy) + ivec2(x, y), 0).r
#define DEPTH_STEP (1.0 / 16777216.0) // of 24 bits

// The reference surface itself isn't behind it, and neither is one that touches it, such as a drink its glass. Up to some
// tenths of a millimetre count as touching, at any distance where the buffer can tell so little apart. Vertices are
// snapped to fractions of a pixel, which matters the more, the steeper the surface.
bool isBehindReference() {
  float depth = gl_FragCoord.z;
  // Decals touch each other, and yet each shows through those above.
  if (uMaxGap == 0.0) return depth - REFERENCE(0, 0) > 1.5 * DEPTH_STEP;

  vec2 slope = vec2(dFdx(depth), dFdy(depth));
  float steepness = abs(slope.x) + abs(slope.y);
  float smallGap = max(min(uMaxGap, 0.01 * (1.0 - depth) * (1.0 - depth)), 2.0 * DEPTH_STEP) + steepness / 16.0;
  float reference = REFERENCE(0, 0);
  float gap = depth - reference;
  if (abs(gap) > smallGap) return gap > 0.0;

  // Only surfaces of one slope touch. Others meet here at an edge, where light leaves a body as soon as it has entered.
  vec2 before = reference - vec2(REFERENCE(-1, 0), REFERENCE(0, -1));
  vec2 after = vec2(REFERENCE(1, 0), REFERENCE(0, 1)) - reference;
  vec2 bend = min(abs(slope - before), abs(slope - after));
  if (bend.x + bend.y <= 0.25 * steepness + 2.0 * DEPTH_STEP) return false;
#ifdef EXIT
  return gap > -2.0 * DEPTH_STEP;
#else
  return gap > 2.0 * DEPTH_STEP;
#endif
}
#endif
#ifdef NORMAL
varying vec3 vViewPosition;
DECL_OUTPUT_COLOR
#endif
#if __VERSION__ == 100
uniform float uSSSIndex;
#endif

void main() {
  // Derivatives come first: they are undefined once a neighbour has been discarded.
#ifdef NORMAL
  OUTPUT_COLOR = vec4(normalize(cross(dFdx(vViewPosition), dFdy(vViewPosition))) * 0.5 + 0.5, 1.0);
#endif
#ifdef REF_DEPTH
  bool isVisible = isBehindReference();
#endif
#ifdef ALPHA_CUTOFF
  if (texture2D(sOpacity, vUVOpacity).a * uAlphaCutoff_opacityValue.y < uAlphaCutoff_opacityValue.x) discard;
#endif
#if CLIPPING_PLANE_COUNT
  if (isClipped(vWorldPosition)) discard;
#endif
#ifdef REF_DEPTH
  if (!isVisible) discard;
#endif
#if __VERSION__ == 100
  OUTPUT_COLOR = vec4(encodeDepth(gl_FragCoord.z), uSSSIndex);
#endif
}
