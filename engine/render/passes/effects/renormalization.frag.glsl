varying vec2 vUV;
DECL_OUTPUT_COLOR

uniform sampler2D sSourceTexture;
uniform float uFactor;

void main() {
  OUTPUT_COLOR = texture2D(sSourceTexture, vUV) * uFactor;
}
