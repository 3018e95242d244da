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
#ifdef ALPHA_CUTOFF
  if (texture2D(sOpacity, vUVOpacity).a * uAlphaCutoff_opacityValue.y < uAlphaCutoff_opacityValue.x) discard;
#endif
#if CLIPPING_PLANE_COUNT
  if (isClipped(vWorldPosition)) discard;
#endif
#ifdef REF_DEPTH
  if (gl_FragCoord.z - 0.00001 <= texelFetch(sRefDepthTexture, ivec2(gl_FragCoord.xy), 0).r) discard;
#endif
#if __VERSION__ == 100
  OUTPUT_COLOR = vec4(encodeDepth(gl_FragCoord.z), uSSSIndex);
#endif
}
