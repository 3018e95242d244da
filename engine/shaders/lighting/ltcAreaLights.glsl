// Rectangle and disk lights by linearly transformed cosines (Heitz et al. 2016, Heitz and Hill 2017).
// LIGHTING_RECTANGLE, LIGHTING_DISK and LIGHTING_DIRECTIONAL select the shapes that are compiled.

#include <common>
#include <orthonormalBasis>

#define LTC_CLAMP(color) clamp(color, 0.0, 50000.0)
#define LTC_UP vec3(0.0, 0.0, 1.0)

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

// One layer's reflection lobe.
struct LtcLobe {
  mat3 toCosine; // from world directions to a space in which the lobe is a cosine around LTC_UP
  vec4 products; // of its rows: x.x, y.y, z.z and x.z; y is perpendicular to both
  float areaXZ; // x.x z.z - x.z x.z
  vec3 fresnel; // how much the layer reflects
};

// What all lights share at one point.
struct LtcSurface {
  vec3 position;
  vec3 normal;
  vec3 tint;
  LtcLobe base;
  LtcLobe coat;
};

// A light's centre relative to the shaded point, and its half extents.
struct LtcShape {
  vec3 center;
  vec3 halfWidth;
  vec3 halfHeight;
};

#ifdef LTC_TABLE
// Two 64 x 64 tables, one above the other: the inverse matrices; Fresnel scale and bias, and horizon clipping.
uniform sampler2D sLtc;
#define LTC_CELL (1.0 / 63.0)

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
LtcLobe ltcLobe(vec3 N, vec3 V, float roughness, vec3 f0, float fresnelIntensity) {
  float NdotV = dot(N, V);
#ifdef LTC_TABLE
  vec2 coords = vec2(saturate(roughness), sqrt(1.0 - saturate(NdotV)));
  vec4 m = ltcFetch(coords, 0.0);
  vec2 fresnel = ltcFetch(coords, 1.0).xy;
#else
  vec4 m = vec4(1.0, 0.0, 0.0, 1.0);
  vec2 fresnel = vec2(1.0, 0.0);
#endif
  // The table's matrix works on the tangent towards the viewer and on the normal, and keeps the bitangent.
  vec3 toward = abs(NdotV) < 0.99999 ? V : abs(V.x) < 0.707 ? vec3(1.0, 0.0, 0.0) : vec3(0.0, 1.0, 0.0);
  vec3 T = normalize(toward - N * dot(toward, N));
  vec3 x = m.x * T + m.z * N;
  vec3 y = cross(N, T);
  vec3 z = m.y * T + m.w * N;
  mat3 toCosine = mat3(x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z);
  vec4 products = vec4(dot(x, x), dot(y, y), dot(z, z), dot(x, z));
  float areaXZ = sqr(m.x * m.w - m.y * m.z) * products.y;
  return LtcLobe(toCosine, products, areaXZ, (f0 * fresnel.x + (1.0 - f0) * fresnel.y) * fresnelIntensity);
}

LtcSurface ltcSurface(LtcLightingParams p) {
  LtcLobe base = ltcLobe(p.normal, p.viewDir, p.roughness, p.f0, p.fresnelIntensity);
#ifdef CLEARCOAT
  LtcLobe coat = ltcLobe(p.normalCC, p.viewDir, p.roughnessCC, p.f0CC, p.fresnelIntensity);
  coat.fresnel = min(coat.fresnel * p.intensityCC, 1.0);
#else
  LtcLobe coat = LtcLobe(mat3(1.0), vec4(1.0, 1.0, 1.0, 0.0), 1.0, vec3(0.0));
#endif
  return LtcSurface(p.position, p.normal, p.baseLayerTint, base, coat);
}

LtcShape ltcTransform(LtcLobe lobe, LtcShape light) {
  return LtcShape(lobe.toCosine * light.center, lobe.toCosine * light.halfWidth, lobe.toCosine * light.halfHeight);
}

// A shape's form factors under the lobes of the base layer and of the coat.
#ifdef CLEARCOAT
#define LTC_SPECULAR(evaluate, s, light) vec2(evaluate(ltcTransform(s.base, light), LTC_UP), evaluate(ltcTransform(s.coat, light), LTC_UP))
#else
#define LTC_SPECULAR(evaluate, s, light) vec2(evaluate(ltcTransform(s.base, light), LTC_UP), 0.0)
#endif

// Light from the clear coat and from the base layer below it. The diffuse term carries no albedo.
void ltcShade(LtcSurface s, vec3 color, float diffuseFactor, vec2 specularFactors, out vec3 diffuse, out vec3 specular) {
  specular = vec3(0.0);
#ifdef CLEARCOAT
  specular += LTC_CLAMP(color * s.coat.fresnel * specularFactors.y);
  color *= sqr(1.0 - s.coat.fresnel); // the light crosses the coat twice
#endif
  specular += LTC_CLAMP(color * s.base.fresnel * specularFactors.x) * s.tint;
  diffuse = LTC_CLAMP(color * (1.0 - s.base.fresnel) * diffuseFactor);
}

// What is left above the horizon of a sphere with a form factor, of which `height` points along the normal.
float LTC_ClippedSphereFormFactor(float formFactor, float height) {
  return saturate((formFactor * formFactor + height) / (formFactor + 1.0));
}

#ifdef LIGHTING_RECTANGLE
vec3 LTC_EdgeVectorFormFactor(vec3 a, vec3 b) {
  float x = dot(a, b);
  float y = abs(x);
  float v = (0.8543985 + (0.4965155 + 0.0145206 * y) * y) / (3.4175940 + (4.1616724 + y) * y);
  return cross(a, b) * (x > 0.0 ? v : 0.5 * inversesqrt(max(1.0 - x * x, 1e-7)) - v);
}

float LTC_Evaluate_Rectangle(LtcShape light, vec3 up) {
  vec3 Q0 = normalize(light.center + light.halfWidth - light.halfHeight);
  vec3 Q1 = normalize(light.center + light.halfWidth + light.halfHeight);
  vec3 Q2 = normalize(light.center - light.halfWidth + light.halfHeight);
  vec3 Q3 = normalize(light.center - light.halfWidth - light.halfHeight);
  vec3 F = LTC_EdgeVectorFormFactor(Q0, Q1) + LTC_EdgeVectorFormFactor(Q1, Q2)
    + LTC_EdgeVectorFormFactor(Q2, Q3) + LTC_EdgeVectorFormFactor(Q3, Q0);
  return LTC_ClippedSphereFormFactor(length(F), dot(F, up));
}

// Shines away from halfWidth x halfHeight.
void ltcRectangleLight(vec3 lightPos, vec3 halfWidth, vec3 halfHeight, vec3 color, LtcSurface s, out vec3 diffuse, out vec3 specular) {
  LtcShape light = LtcShape(lightPos - s.position, halfWidth, halfHeight);
  diffuse = specular = vec3(0.0);
  if (dot(cross(halfWidth, halfHeight), light.center) < 0.0) return;
  ltcShade(s, color, LTC_Evaluate_Rectangle(light, s.normal), LTC_SPECULAR(LTC_Evaluate_Rectangle, s, light), diffuse, specular);
}
#endif

#if defined(LIGHTING_DISK) || defined(LIGHTING_DIRECTIONAL)
// `cosine` is between the normal and the disk's average direction. A degenerate disk, which comes as NaN, gives 0.
float ltcClipDisk(float formFactor, float cosine) {
#ifdef LTC_TABLE
  // Unless the horizon cuts the disk, or passes within a cell of the table, that holds just the cosine.
  float share = cosine;
  if (abs(cosine) < sqrt(formFactor + LTC_CELL) + 2.0 * LTC_CELL) share = ltcFetch(vec2(cosine * 0.5 + 0.5, formFactor), 1.0).w;
  float clipped = formFactor * share;
#else
  float clipped = LTC_ClippedSphereFormFactor(formFactor, formFactor * cosine);
#endif
  return formFactor > 0.0 && clipped > 0.0 ? min(clipped, 1.0) : 0.0;
}

// One step of Laguerre's method towards the largest root of t^3 + k.x t^2 + k.y t + k.z.
float ltcRefineRoot(float t, vec3 k) {
  float value = ((t + k.x) * t + k.y) * t + k.z;
  float slope = (3.0 * t + 2.0 * k.x) * t + k.y;
  return t - 3.0 * value / (slope + 2.0 * sqrt(max(slope * slope - 3.0 * value * (3.0 * t + k.x), 0.0)));
}

// Both `bound` and the root without the cubic term lie above the root. From the nearer, two steps come within 0.03 %.
float ltcLargestRoot(vec3 k, float bound) {
  float spread = sqrt(max(k.y * k.y - 4.0 * k.x * k.z, 0.0)) + abs(k.y);
  float quadraticRoot = k.y > 0.0 ? -2.0 * k.z / spread : 0.5 * spread / k.x;
  return ltcRefineRoot(ltcRefineRoot(k.x > 0.0 ? min(bound, quadraticRoot) : bound, k), k);
}

// An ellipse with the centre c and the half axes w and h spans a cone, given by the matrix w w' + h h' - c c'. Its one
// negative eigenvalue -t yields the form factor, and the eigenvector is the cone's axis. Solving for t alone needs no
// trigonometry, and stays precise for tiny lights.
float LTC_Evaluate_Disk(LtcShape light, vec3 up) {
  vec3 squares = vec3(dot(light.center, light.center), dot(light.halfWidth, light.halfWidth), dot(light.halfHeight, light.halfHeight));
  float scale = inversesqrt(squares.x + squares.y + squares.z); // keeps the powers below within floats
  squares *= scale * scale;
  vec3 c = light.center * scale, w = light.halfWidth * scale, h = light.halfHeight * scale;
  vec3 n = cross(w, h), cw = cross(c, w), ch = cross(c, h);
  float volume = dot(n, c);
  vec3 k = vec3(squares.y + squares.z - squares.x, dot(n, n) - dot(cw, cw) - dot(ch, ch), -volume * volume);

  float t = ltcLargestRoot(k, squares.x);

  vec3 axis = t * (t * c + cross(w, cw) + cross(h, ch)) + volume * n;
  return ltcClipDisk(abs(volume) * inversesqrt(t * ((3.0 * t + 2.0 * k.x) * t + k.y)), dot(normalize(axis), up));
}

// The same for a disk of radius r that faces the point from one unit away, in `direction`. With M for the matrix of the
// lobe and c = M direction, its cone has the matrix r^2 M M' - (1 + r^2) c c', whatever the disk's half axes.
float ltcEvaluateFacingDisk(LtcLobe lobe, vec3 direction, float radius) {
  vec3 c = lobe.toCosine * direction;
  vec3 mm = lobe.products.xyz;
  float xz = lobe.products.w, sum = mm.x + mm.y + mm.z, square = dot(c, c);
  float scale = 1.0 / (square + sqr(radius) * sum);
  float a = sqr(radius) * scale, b = a + scale;
  float minors = mm.y * (mm.x + mm.z) + lobe.areaXZ;
  vec3 k = vec3(a * sum - b * square, a * (a * minors - b * (dot(sum - mm, c * c) - 2.0 * xz * c.x * c.z)),
    -a * a * scale * mm.y * lobe.areaXZ);
  float t = ltcLargestRoot(k, scale * square);

  vec3 d = a * mm + t;
  vec3 axis = vec3(d.y * (d.z * c.x - a * xz * c.z), (t * (t + a * (mm.x + mm.z)) + a * a * lobe.areaXZ) * c.y,
    d.y * (d.x * c.z - a * xz * c.x));
  return ltcClipDisk(sqrt(-k.z / (t * ((3.0 * t + 2.0 * k.x) * t + k.y))), normalize(axis).z);
}

LtcShape ltcDisk(vec3 center, vec3 normal, float radius) {
  mat3 frame = getOrthonormalBasis(normal);
  return LtcShape(center, frame[0] * radius, frame[1] * radius);
}

// A disk that faces the point from one unit away. Its diffuse form factor is known in closed form.
void ltcFacingDisk(vec3 direction, float radius, vec3 color, LtcSurface s, out vec3 diffuse, out vec3 specular) {
  float diffuseFactor = ltcClipDisk(sqr(radius) / (1.0 + sqr(radius)), dot(direction, s.normal));
  vec2 specularFactors = vec2(ltcEvaluateFacingDisk(s.base, direction, radius), 0.0);
#ifdef CLEARCOAT
  specularFactors.y = ltcEvaluateFacingDisk(s.coat, direction, radius);
#endif
  ltcShade(s, color, diffuseFactor, specularFactors, diffuse, specular);
}

// Smaller disks are enlarged to this radius, at the same power. For a sphere it is a share of the distance.
#define LTC_MIN_RADIUS 0.003

void ltcSphereLight(vec3 lightPos, float lightRadius, vec3 color, LtcSurface s, out vec3 diffuse, out vec3 specular) {
  vec3 toLight = lightPos - s.position;
  float nearness = inversesqrt(dot(toLight, toLight));
  float radius = max(lightRadius * nearness, LTC_MIN_RADIUS);
  ltcFacingDisk(toLight * nearness, radius, color * sqr(lightRadius * nearness / radius), s, diffuse, specular);
}

// `lightDir` is the disk's unit normal.
void ltcDiskLight(vec3 lightPos, vec3 lightDir, float lightRadius, vec3 color, LtcSurface s, out vec3 diffuse, out vec3 specular) {
  float radius = max(lightRadius, LTC_MIN_RADIUS);
  LtcShape light = ltcDisk(lightPos - s.position, lightDir, radius);
  ltcShade(s, color * sqr(lightRadius / radius), LTC_Evaluate_Disk(light, s.normal), LTC_SPECULAR(LTC_Evaluate_Disk, s, light), diffuse, specular);
}

void ltcDirectionalLight(vec3 lightDir, float lightAngleSin, vec3 color, LtcSurface s, out vec3 diffuse, out vec3 specular) {
  ltcFacingDisk(-lightDir, lightAngleSin, color, s, diffuse, specular);
}
#endif

float spotLightAttenuation(vec3 lightPos, vec3 lightDir, float innerCos, float outerCos, vec3 position) {
  float t = saturate((dot(normalize(position - lightPos), lightDir) - innerCos) / (outerCos - innerCos));
  return sqr(1.0 - t * t * (3.0 - 2.0 * t));
}
