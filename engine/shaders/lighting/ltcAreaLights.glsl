// Rectangle and disk lights by linearly transformed cosines (Heitz et al. 2016, Heitz and Hill 2017).
// LIGHTING_RECTANGLE, LIGHTING_DISK and LIGHTING_DIRECTIONAL select the shapes that are compiled.

#include <common>
#include <orthonormalBasis>

#define LTC_CLAMP(color) clamp(color, 0.0, 50000.0)

struct LtcLightingParams {
  vec3 normal;
  vec3 viewDir;
  vec3 position;
  float roughness;
  vec3 f0;
  vec3 baseLayerTint;
  vec3 normalCC;
  float intensityCC;
  float roughnessCC;
  vec3 f0CC;
  float fresnelIntensity;
};

// One layer's reflection lobe: the inverse transform to a cosine lobe, and how much the layer reflects.
struct LtcLobe {
  mat3 inverse;
  vec3 fresnel;
};

#if __VERSION__ == 100
mat3 transpose(mat3 m) {
  return mat3(m[0].x, m[1].x, m[2].x, m[0].y, m[1].y, m[2].y, m[0].z, m[1].z, m[2].z);
}
#define IS_NAN(x) !((x) <= 0.0 || (x) > 0.0)
#else
#define IS_NAN(x) isnan(x)
#endif

#ifdef LTC_TABLE
// Two 64 x 64 tables, one above the other: the inverse matrices; Fresnel scale and bias, and horizon clipping.
uniform sampler2D sLtc;

vec4 ltcFetch(vec2 coords, float table) {
  vec2 uv = coords * (63.0 / 64.0) + 0.5 / 64.0;
  vec4 texel = texture2DLod(sLtc, vec2(uv.x, (uv.y + table) * 0.5), 0.0);
#if __VERSION__ == 100
  texel = texel * 2.0 - 0.3;
#endif
  return texel;
}
#endif

// Without the table every lobe is a plain cosine: diffuse light is right, highlights are lost.
LtcLobe ltcLobe(float roughness, float NdotV, vec3 f0, float fresnelIntensity) {
#ifdef LTC_TABLE
  vec2 coords = vec2(saturate(roughness), sqrt(1.0 - saturate(NdotV)));
  vec4 t1 = ltcFetch(coords, 0.0);
  vec4 t2 = ltcFetch(coords, 1.0);
  return LtcLobe(mat3(t1.x, 0.0, t1.y, 0.0, 1.0, 0.0, t1.z, 0.0, t1.w), (f0 * t2.x + (1.0 - f0) * t2.y) * fresnelIntensity);
#else
  return LtcLobe(mat3(1.0), f0 * fresnelIntensity);
#endif
}

// Rows: the tangent towards the viewer, the bitangent times `handedness`, the normal.
mat3 ltcFrame(vec3 N, vec3 V, float handedness) {
  float d = dot(V, N);
  vec3 toward = abs(d) < 0.99999 ? V : abs(V.x) < 0.707 ? vec3(1.0, 0.0, 0.0) : vec3(0.0, 1.0, 0.0);
  vec3 T1 = normalize(toward - N * dot(toward, N));
  return transpose(mat3(T1, handedness * cross(N, T1), N));
}

// A light's centre relative to the shaded point, and its half extents.
struct LtcShape {
  vec3 center;
  vec3 halfWidth;
  vec3 halfHeight;
};

float LTC_ClippedSphereFormFactor(vec3 F) {
  float l = length(F);
  return max((l * l + F.z) / (l + 1.0), 0.0);
}

#ifdef LIGHTING_RECTANGLE
vec3 LTC_EdgeVectorFormFactor(vec3 a, vec3 b) {
  float x = dot(a, b);
  float y = abs(x);
  float v = (0.8543985 + (0.4965155 + 0.0145206 * y) * y) / (3.4175940 + (4.1616724 + y) * y);
  return cross(a, b) * (x > 0.0 ? v : 0.5 * inversesqrt(max(1.0 - x * x, 1e-7)) - v);
}

float LTC_Evaluate_Rectangle(vec3 N, vec3 V, mat3 M, LtcShape light) {
  if (dot(cross(light.halfWidth, light.halfHeight), light.center) < 0.0) return 0.0; // behind the light
  mat3 B = M * ltcFrame(N, V, -1.0);
  vec3 c = B * light.center;
  vec3 w = B * light.halfWidth;
  vec3 h = B * light.halfHeight;
  vec3 Q0 = normalize(c + w - h);
  vec3 Q1 = normalize(c - w - h);
  vec3 Q2 = normalize(c - w + h);
  vec3 Q3 = normalize(c + w + h);
  vec3 F = LTC_EdgeVectorFormFactor(Q0, Q1) + LTC_EdgeVectorFormFactor(Q1, Q2)
    + LTC_EdgeVectorFormFactor(Q2, Q3) + LTC_EdgeVectorFormFactor(Q3, Q0);
  return saturate(LTC_ClippedSphereFormFactor(F));
}
#endif

#if defined(LIGHTING_DISK) || defined(LIGHTING_DIRECTIONAL)
// The roots of D + c1 x + c2 x^2 + x^3, the smallest one second (Blinn 2007).
vec3 solveCubic(float D, float c1, float c2) {
  float B = c2 / 3.0;
  float C = c1 / 3.0;
  vec3 h = vec3(C - B * B, D - B * C, B * D - C * C);
  float root = sqrt(max(4.0 * h.x * h.z - h.y * h.y, 0.0));
  vec2 phases = vec2(0.0, 2.0 * PI / 3.0);

  vec2 r = 2.0 * sqrt(-h.x) * cos(atan(root, 2.0 * B * h.x - h.y) / 3.0 + phases);
  float largest = (r.x + r.y > 2.0 * B ? r.x : r.y) - B;

  vec2 s = 2.0 * sqrt(-h.z) * cos(atan(D * root, D * h.y - 2.0 * C * h.z) / 3.0 + phases);
  vec2 smallest = vec2(-D, (s.x + s.y < 2.0 * C ? s.x : s.y) + C); // as a fraction

  float F = -largest * smallest.y - smallest.x;
  float middle = (C * F - B * largest * smallest.x) / (C * smallest.y - B * F);

  vec3 roots = vec3(smallest.x / smallest.y, middle, largest);
  if (roots.x < roots.y && roots.x < roots.z) return roots.yxz;
  if (roots.z < roots.x && roots.z < roots.y) return roots.xzy;
  return roots;
}

float LTC_Evaluate_Disk(vec3 N, vec3 V, mat3 M, LtcShape light) {
  // The disk becomes an ellipse around C. Its principal axes are the eigenvectors of the Gram matrix.
  mat3 B = M * ltcFrame(N, V, 1.0);
  vec3 C = B * light.center;
  vec3 A1 = -(B * light.halfHeight);
  vec3 A2 = -(B * light.halfWidth);
  float d11 = dot(A1, A1);
  float d22 = dot(A2, A2);
  float d12 = dot(A1, A2);
  vec2 squaredAxes = vec2(d11, d22);
  if (abs(d12) / sqrt(d11 * d22) > 0.0005) {
    float det = sqrt(max(d11 * d22 - d12 * d12, 0.0));
    float u = 0.5 * sqrt(max(d11 + d22 - 2.0 * det, 0.0));
    float w = 0.5 * sqrt(d11 + d22 + 2.0 * det);
    squaredAxes = sqr(vec2(u + w, u - w));
    vec3 longer = d11 > d22 ? A1 : A2;
    vec3 shorter = d11 > d22 ? A2 : A1;
    A1 = d12 * longer + (squaredAxes.x - max(d11, d22)) * shorter;
    A2 = d12 * longer + (squaredAxes.y - max(d11, d22)) * shorter;
  }
  A1 = normalize(A1);
  A2 = normalize(A2);
  vec3 A3 = cross(A1, A2);
  if (dot(C, A3) < 0.0) A3 = -A3;

  // The same solid angle as an ellipse that faces the point.
  float L = dot(A3, C);
  float x0 = dot(A1, C) / L;
  float y0 = dot(A2, C) / L;
  float a = L * L / squaredAxes.x;
  float b = L * L / squaredAxes.y;
  vec3 e = solveCubic(a * b, a * b * (1.0 + x0 * x0 + y0 * y0) - a - b, 1.0 - a * (1.0 + x0 * x0) - b * (1.0 + y0 * y0));
  if (IS_NAN(e.x) || IS_NAN(e.y)) return 0.0;

  vec3 direction = normalize(A1 * (a * x0 / (a - e.y)) + A2 * (b * y0 / (b - e.y)) + A3);
  vec2 l = sqrt(-e.y / e.zx);
  float formFactor = l.x * l.y * inversesqrt((1.0 + l.x * l.x) * (1.0 + l.y * l.y));
#ifdef LTC_TABLE
  float clipped = formFactor * ltcFetch(vec2(direction.z * 0.5 + 0.5, formFactor), 1.0).w;
#else
  float clipped = LTC_ClippedSphereFormFactor(direction * formFactor);
#endif
  return clipped > 0.0 ? min(clipped, 1.0) : 0.0;
}
#endif

// `disk` is a constant at every call.
float ltcEvaluate(bool disk, vec3 N, vec3 V, mat3 M, LtcShape light) {
#ifdef LIGHTING_RECTANGLE
  if (!disk) return LTC_Evaluate_Rectangle(N, V, M, light);
#endif
#if defined(LIGHTING_DISK) || defined(LIGHTING_DIRECTIONAL)
  if (disk) return LTC_Evaluate_Disk(N, V, M, light);
#endif
  return 0.0;
}

// Light from the clear coat and from the base layer below it. The diffuse term carries no albedo.
void ltcLight(bool disk, LtcShape light, vec3 color, LtcLightingParams p, out vec3 diffuse, out vec3 specular) {
  specular = vec3(0.0);
#ifdef CLEARCOAT
  LtcLobe coat = ltcLobe(p.roughnessCC, dot(p.normalCC, p.viewDir), p.f0CC, p.fresnelIntensity);
  vec3 reflected = min(coat.fresnel * p.intensityCC, 1.0);
  specular += LTC_CLAMP(color * reflected * ltcEvaluate(disk, p.normalCC, p.viewDir, coat.inverse, light));
  color *= sqr(1.0 - reflected); // the light crosses the coat twice
#endif
  LtcLobe base = ltcLobe(p.roughness, dot(p.normal, p.viewDir), p.f0, p.fresnelIntensity);
  specular += LTC_CLAMP(color * base.fresnel * ltcEvaluate(disk, p.normal, p.viewDir, base.inverse, light)) * p.baseLayerTint;
  diffuse = LTC_CLAMP(color * (1.0 - base.fresnel) * ltcEvaluate(disk, p.normal, p.viewDir, mat3(1.0), light));
}

// Shines away from halfWidth x halfHeight.
void ltcRectangleLight(vec3 lightPos, vec3 halfWidth, vec3 halfHeight, vec3 color, LtcLightingParams p, out vec3 diffuse, out vec3 specular) {
  ltcLight(false, LtcShape(lightPos - p.position, halfWidth, halfHeight), color, p, diffuse, specular);
}

// `lightDir` is the disk's normal. A disk that is tiny for its length is enlarged, at the same power.
void ltcDiskLight(vec3 lightPos, vec3 lightDir, float lightRadius, vec3 color, LtcLightingParams p, out vec3 diffuse, out vec3 specular) {
  float dist = length(lightDir);
  float radius = max(lightRadius, 0.003 * dist);
  mat3 frame = getOrthonormalBasis(lightDir / dist) * radius;
  ltcLight(true, LtcShape(lightPos - p.position, frame[0], frame[1]), color * sqr(lightRadius / radius), p, diffuse, specular);
}

void ltcDirectionalLight(vec3 lightDir, float lightAngleSin, vec3 color, LtcLightingParams p, out vec3 diffuse, out vec3 specular) {
  mat3 frame = getOrthonormalBasis(lightDir) * lightAngleSin;
  ltcLight(true, LtcShape(-lightDir, frame[0], frame[1]), color, p, diffuse, specular);
}

float spotLightAttenuation(vec3 lightPos, vec3 lightDir, float innerCos, float outerCos, vec3 position) {
  float t = saturate((dot(normalize(position - lightPos), lightDir) - innerCos) / (outerCos - innerCos));
  return sqr(1.0 - t * t * (3.0 - 2.0 * t));
}
