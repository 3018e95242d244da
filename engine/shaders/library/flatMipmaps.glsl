#ifndef FLAT_MIPMAPS
#define FLAT_MIPMAPS

#define FLAT_MIPMAP_LEVELS 5 // besides level 0

// A mip chain in one level, for WebGL 1: level 0 fills the lower half, and each further one lies above the last.
// The texel size is that of level 0.
vec2 flatMipmapUV(vec2 uv, float lod, vec2 texelSize) {
  vec2 size = floor(1.0 / texelSize + 0.5);
  float bottom = 0.0;
  for (int level = 0; level < FLAT_MIPMAP_LEVELS; level++) {
    if (float(level) >= lod) break;
    bottom += size.y;
    size = max(floor(0.5 * size), 1.0);
  }
  // Half a texel inside, so that the filter doesn't reach into the neighbouring levels.
  vec2 texel = clamp(uv * size, vec2(0.5), size - 0.5) + vec2(0.0, bottom);
  return texel * texelSize * vec2(1.0, 0.5);
}

vec4 sampleFlatMipmapsLinearLod(sampler2D atlas, vec2 uv, float lod, vec2 texelSize) {
  vec4 finer = texture2D(atlas, flatMipmapUV(uv, floor(lod), texelSize));
  vec4 coarser = texture2D(atlas, flatMipmapUV(uv, floor(lod) + 1.0, texelSize));
  return mix(finer, coarser, fract(lod));
}

#endif
