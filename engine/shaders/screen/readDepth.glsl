// WebGL 1 has no depth textures: there the depth pass packs depth into the colour channels.

#if __VERSION__ == 100
#include <depthPacking>
#define READ_DEPTH(depth, uv) decodeDepth(texture2D(depth, uv).rgb)
#else
#define READ_DEPTH(depth, uv) textureLod(depth, uv, 0.0).r
#endif
