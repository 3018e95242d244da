varying vec2 vUV;
DECL_OUTPUT_COLOR

uniform sampler2D uTextureR;
uniform sampler2D uTextureG;
uniform sampler2D uTextureB;
uniform sampler2D uTextureA;
// A TextureSource for each channel.
uniform ivec4 uSources;
uniform vec4 uMultipliers;

float pick(sampler2D image, int source) {
  vec4 texel = texture2D(image, vUV);
  if (source == 0) return texel.r;
  if (source == 1) return texel.g;
  if (source == 2) return texel.b;
  if (source == 3) return texel.a;
  if (source == 4) return dot(texel.rgb, vec3(0.299, 0.587, 0.114));
  if (source == 5) return 1.0;
  if (source == 6) return 0.5;
  return 0.0;
}

void main() {
  OUTPUT_COLOR = uMultipliers * vec4(
    pick(uTextureR, uSources.r),
    pick(uTextureG, uSources.g),
    pick(uTextureB, uSources.b),
    pick(uTextureA, uSources.a)
  );
}
