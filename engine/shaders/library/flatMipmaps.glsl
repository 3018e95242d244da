#ifndef FLAT_MIPMAPS
#define FLAT_MIPMAPS

// A mip chain in one level, for WebGL 1: level 0 fills the lower half, and each further one lies above the last.
vec2 flatMipmapUV(vec2 uv, float lod, vec2 texelSize) {
  float scale = exp2(-lod);
  uv = clamp(uv * scale, 2.0 * texelSize, scale - vec2(1.0, 2.0) * texelSize);
  return vec2(uv.x, uv.y * 0.5 + 1.0 - scale - texelSize.y);
}

vec4 sampleFlatMipmapsLinearLod(sampler2D atlas, vec2 uv, float lod, vec2 texelSize) {
  vec4 finer = texture2D(atlas, flatMipmapUV(uv, floor(lod), texelSize));
  vec4 coarser = texture2D(atlas, flatMipmapUV(uv, floor(lod) + 1.0, texelSize));
  return mix(finer, coarser, fract(lod));
}

#endif
