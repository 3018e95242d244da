// Two triangles for each splat, in the order of uOrderTexture. Instances of so few vertices would draw far slower.

#include <srgbConversion>

#define OUTSIDE_VIEW vec4(0.0, 0.0, 2.0, 1.0)

uniform mat4 uViewMatrix, uProjectionMatrix;
uniform vec2 uViewportSize;
uniform float uFocalLength; // in pixels
uniform int uTextureWidth;
uniform sampler2D uPositionTexture; // w: the cloud's row in uWorldMatrices
uniform sampler2D uScaleTexture, uRotationTexture, uColorTexture, uOrderTexture;
uniform sampler2D uWorldMatrices;

varying vec2 vCorner;
varying vec4 vColor;

vec4 fetch(sampler2D image, int index) {
  return texelFetch(image, ivec2(index % uTextureWidth, index / uTextureWidth), 0);
}

mat4 getWorldMatrix(int cloud) {
  mat4 matrix;
  for (int column = 0; column < 4; column++) matrix[column] = texelFetch(uWorldMatrices, ivec2(column, cloud), 0);
  return matrix;
}

mat3 toRotationMatrix(vec4 wxyz) {
  float w = wxyz[0], x = wxyz[1], y = wxyz[2], z = wxyz[3];
  return mat3(1.0) + 2.0 * mat3(
    -y * y - z * z, x * y + w * z, x * z - w * y,
    x * y - w * z, -x * x - z * z, y * z + w * x,
    x * z + w * y, y * z - w * x, -x * x - y * y);
}

// How a small step in view space moves a point on the screen, in pixels.
mat3x2 getJacobian(vec3 center) {
  if (uProjectionMatrix[3][3] != 0.0) return mat3x2(uFocalLength);
  return uFocalLength / center.z * mat3x2(vec2(1.0, 0.0), vec2(0.0, 1.0), -center.xy / center.z);
}

void main() {
  int splat = int(fetch(uOrderTexture, gl_VertexID / 6).r);
  vec4 position = fetch(uPositionTexture, splat);
  mat4 worldView = uViewMatrix * getWorldMatrix(int(position.w));
  vec4 center = worldView * vec4(position.xyz, 1.0);
  vec4 clip = uProjectionMatrix * center;

  vec3 scale = exp(fetch(uScaleTexture, splat).xyz);
  mat3 rotation = toRotationMatrix(fetch(uRotationTexture, splat));
  mat3x2 axes = getJacobian(center.xyz) * mat3(worldView) * matrixCompMult(rotation, outerProduct(vec3(1.0), scale));
  mat2 covariance = axes * transpose(axes) + mat2(0.3); // widened, so that it can't fall between pixels

  // The ellipse of three standard deviations.
  float a = covariance[0][0], b = covariance[0][1], d = covariance[1][1];
  float mid = 0.5 * (a + d);
  float spread = length(vec2(0.5 * (a - d), b));
  vec2 eigenvalues = vec2(mid + spread, max(mid - spread, 0.1));
  vec2 radii = min(3.0 * sqrt(eigenvalues), 0.5 * min(uViewportSize.x, uViewportSize.y));
  vec2 major = vec2(b, eigenvalues.x - a);
  // Where that vector all but vanishes, rounding decides its direction; the ellipse then lies along x.
  major = length(major) < 1e-4 * max(a, 1.0) ? vec2(1.0, 0.0) : normalize(major);

  int corner = gl_VertexID % 3 + gl_VertexID / 3 % 2; // 0, 1, 2 and 1, 2, 3
  vCorner = vec2(corner & 1, corner >> 1) * 2.0 - 1.0;
  vColor = sRGBAlphaToLinear(fetch(uColorTexture, splat));
  vec2 offset = vCorner.x * radii.x * major + vCorner.y * radii.y * vec2(major.y, -major.x);
  bool isDrawn = clip.w > 0.0 && radii.x >= 1.0;
  gl_Position = isDrawn
    ? vec4(clip.xy + offset / uViewportSize * 2.0 * clip.w, clamp(clip.z, -clip.w, clip.w), clip.w)
    : OUTSIDE_VIEW;
}
