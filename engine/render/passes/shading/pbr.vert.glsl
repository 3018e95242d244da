// For the colour pass and the reflection trace.

#include <meshVertex>
#include <pbrVaryings>

ATTRIBUTE(2) vec4 aTangent;
ATTRIBUTE(4) vec2 aUv1;

uniform float uBitangentTransformDetSign;
uniform vec3 uUvTransformR0, uUvTransformR1;
uniform vec3 uColorUvTransformR0, uColorUvTransformR1, uOpacityUvTransformR0, uOpacityUvTransformR1;
uniform vec3 uNormalUvTransformR0, uNormalUvTransformR1, uReflectivityUvTransformR0, uReflectivityUvTransformR1;
uniform vec3 uRoughnessUvTransformR0, uRoughnessUvTransformR1, uMetalnessUvTransformR0, uMetalnessUvTransformR1;
uniform vec3 uEmissionUvTransformR0, uEmissionUvTransformR1, uThicknessUvTransformR0, uThicknessUvTransformR1;
uniform vec3 uAoUvTransformR0, uAoUvTransformR1, uLightmapUvTransformR0, uLightmapUvTransformR1;

void main() {
  MeshVertex vertex = projectVertex();
  vec3 x = vertex.toWorld[0].xyz, y = vertex.toWorld[1].xyz, z = vertex.toWorld[2].xyz;
#if JOINTS
  mat3 normalMatrix = mat3(x, y, z);
#else
  // The inverse transpose, up to a positive factor. Three cross products cost less than one more upload for each item.
  mat3 normalMatrix = mat3(cross(y, z), cross(z, x), cross(x, y));
  if (dot(normalMatrix[0], x) < 0.0) normalMatrix = -normalMatrix;
#endif
  vPosition = (vertex.toWorld * vertex.position).xyz;
  vNormal = normalize(normalMatrix * vertex.normal);

#ifdef TEXTURED
  // The tangent turns with the normal map. A geometry without UVs has none, and passes on zero.
#ifdef SEPARATE_NORMAL_REFLECTIVITY
  vec2 uAxis = uNormalUvTransformR0.xy;
#else
  vec2 uAxis = uUvTransformR0.xy;
#endif
  vec3 bitangent = cross(vertex.normal, aTangent.xyz) * aTangent.w;
  vec3 tangent = normalMatrix * (aTangent.xyz * uAxis.x + bitangent * uAxis.y);
  vTangent = vec4(tangent * inversesqrt(max(dot(tangent, tangent), 1e-30)), aTangent.w * uBitangentTransformDetSign);
#endif

  vUvs = vec4(transformUv(aUv0, uUvTransformR0, uUvTransformR1), aUv1);
#ifdef SEPARATE_COLOR_OPACITY
  vUV_color_opacity.xy = transformUv(aUv0, uColorUvTransformR0, uColorUvTransformR1);
  vUV_color_opacity.zw = transformUv(aUv0, uOpacityUvTransformR0, uOpacityUvTransformR1);
#endif
#ifdef SEPARATE_NORMAL_REFLECTIVITY
  vUV_normal_reflectivity.xy = transformUv(aUv0, uNormalUvTransformR0, uNormalUvTransformR1);
  vUV_normal_reflectivity.zw = transformUv(aUv0, uReflectivityUvTransformR0, uReflectivityUvTransformR1);
#endif
#ifdef SEPARATE_ROUGHNESS_METALNESS
  vUV_roughness_metalness.xy = transformUv(aUv0, uRoughnessUvTransformR0, uRoughnessUvTransformR1);
  vUV_roughness_metalness.zw = transformUv(aUv0, uMetalnessUvTransformR0, uMetalnessUvTransformR1);
#endif
#ifdef SEPARATE_EMISSION_THICKNESS
  vUV_emission_thickness.xy = transformUv(aUv0, uEmissionUvTransformR0, uEmissionUvTransformR1);
  vUV_emission_thickness.zw = transformUv(aUv0, uThicknessUvTransformR0, uThicknessUvTransformR1);
#endif
#ifdef AO_UV_TRANSFORMATION
  vUVAO = transformUv(aUv1, uAoUvTransformR0, uAoUvTransformR1);
#endif
#ifdef LIGHTMAP_UV_TRANSFORMATION
  vUVLightmap = transformUv(aUv1, uLightmapUvTransformR0, uLightmapUvTransformR1);
#endif
}
